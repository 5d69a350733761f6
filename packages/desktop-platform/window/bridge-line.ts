// The line between one window's isolated context and the main process.
import crypto from 'node:crypto'
import type { DevToolsSession } from '../browser/devtools.ts'
import { pageError } from '../browser/page-error.ts'
import { startBridgeRuntime } from '../pages/bridge-runtime.ts'
import { exposeObjects, receiveExposedObjects } from '../pages/exposed-object.ts'
import { createWindowFace } from '../pages/window-face.ts'
import { reportNewWindows, startWindowManners, stayOnPage, watchKeys } from '../pages/window-manners.ts'
import type { AddressTranslation } from '../schemes/addresses.ts'
import type { BridgeChannels } from './bridge-host.ts'
import type { FrameTree } from './frames.ts'
import type { Parcels } from './parcels.ts'
import type { Area } from './window-place.ts'

const WORLD = 'quorvane-bridge'
const SEND = 'quorvaneSend'
const RECEIVE = 'quorvaneReceive'
const WINDOW = 'quorvaneWindow'
const UNDEFINED = '\u0000undefined'
/** A message of 100 MB over the debugging pipe ends the whole browser. */
const MAX_TEXT = 64 * 1024 * 1024
/** What the page says may be longer, and comes in pieces: a dozen photos and a few documents go with one request. */
const MAX_FROM_PAGE = 384 * 1024 * 1024
const MAX_PIECE = 16 * 1024 * 1024
/** Beyond it a message is fetched: this much compiles in a few milliseconds. */
const LARGE_TEXT = 32 * 1024

export interface BridgeLineSettings {
  script: string
  args: string[]
  schemes: string[]
  keys: KeySettings
}

export interface KeySettings {
  accelerators: Record<string, number>
  /** Shortcuts of the browser that mean nothing in an application. */
  swallowed: string[]
}

/** What the window itself reports, beside the calls of the bridge script. */
export type WindowNews =
  | { kind: 'menu' }
  | { kind: 'command'; id: number }
  | { kind: 'open'; url: string }
  | { kind: 'moved'; room: Area; hidden?: boolean }

type BridgeCall =
  | { kind: 'invoke'; id: number; channel: string; args: unknown[] }
  | { kind: 'send'; channel: string; args: unknown[] }

type ToldToPage =
  | { kind: 'answer'; id: number; value?: unknown; message?: string }
  | { kind: 'push'; channel: string; payload: unknown }

export class BridgeLine {
  readonly #devtools: DevToolsSession
  readonly #addresses: AddressTranslation
  readonly #parcels: Parcels
  #context: number | undefined

  constructor(
    devtools: DevToolsSession,
    addresses: AddressTranslation,
    parcels: Parcels,
    frames: FrameTree,
    channels: BridgeChannels,
    news: (news: WindowNews) => void,
  ) {
    this.#devtools = devtools
    this.#addresses = addresses
    this.#parcels = parcels
    const frameOf = new Map<number, string>()
    const pieces = new Map<number, string[]>()
    devtools.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name !== WORLD) return
      frameOf.set(context.id, context.auxData?.frameId)
      if (frames.isMain(context.auxData?.frameId)) this.#context = context.id
    })
    devtools.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      frameOf.delete(executionContextId)
      pieces.delete(executionContextId)
      parcels.forget(executionContextId)
      if (this.#context === executionContextId) this.#context = undefined
    })
    devtools.on('Runtime.executionContextsCleared', () => {
      for (const context of frameOf.keys()) parcels.forget(context)
      frameOf.clear()
      pieces.clear()
      this.#context = undefined
    })
    devtools.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const frameId = frameOf.get(executionContextId)
      if (name !== SEND || frameId === undefined) return
      const before = pieces.get(executionContextId) ?? []
      if (payload.startsWith('+')) return void pieces.set(executionContextId, [...before, payload.slice(1)])
      pieces.delete(executionContextId)
      const text = payload.startsWith('.') ? before.join('') + payload.slice(1) : payload
      const message = parse(addresses.fromPage(text))
      if (message.kind !== 'invoke' && message.kind !== 'send') return news(message)
      // Only the main frame is given the bridge; this holds even if a browser should ever mix them up.
      if (!frames.isMain(frameId)) return
      const event = { senderFrame: frames.sender(frameId) }
      if (message.kind === 'send') return channels.receive(message.channel, event, message.args)
      channels.invoke(message.channel, event, message.args).then(
        value => this.#answer(executionContextId, { kind: 'answer', id: message.id, value }),
        (error: Error) =>
          this.#tell(executionContextId, { kind: 'answer', id: message.id, message: error.message }),
      )
    })
  }

  /** The scripts run before any script of the page, in this order; the bridge in the main frame alone. */
  async install({ script, args, schemes, keys }: BridgeLineSettings): Promise<void> {
    const channel = JSON.stringify(crypto.randomUUID())
    const settings = JSON.stringify({
      send: SEND,
      receive: RECEIVE,
      platform: process.platform,
      args,
      schemes,
      undefinedMark: UNDEFINED,
      maxText: MAX_FROM_PAGE,
      maxPiece: MAX_PIECE,
    })
    await Promise.all([
      this.#devtools.send('Page.addScriptToEvaluateOnNewDocument', {
        source: `if (self === top) {
(${receiveExposedObjects})(${channel});
(${reportNewWindows})(${channel});
}`,
      }),
      watchFrameKeys(this.#devtools, keys),
      this.#devtools.send('Page.addScriptToEvaluateOnNewDocument', {
        worldName: WORLD,
        source: `if (self === top && /\\.localhost$/.test(location.hostname)) {
(${stayOnPage})({ guarded: true });
const line = (${startBridgeRuntime})(${settings}, (${exposeObjects})(${channel}));
globalThis.${WINDOW} = { ...(${startWindowManners})(line, ${channel}), ...(${createWindowFace})() };
try {
${script}
} finally { delete globalThis.quorvaneBridgeRuntime }
}`,
      }),
    ])
  }

  /** Asks the window for something that only a page can do. */
  async ask<T>(
    question: 'showMenu' | 'showMessage' | 'showNote' | 'showBanner' | 'copyText',
    details: object,
  ): Promise<T> {
    if (this.#context === undefined) throw new Error('The window shows no page.')
    const { result, exceptionDetails } = await this.#devtools.send('Runtime.callFunctionOn', {
      functionDeclaration: `(question, details) => ${WINDOW}[question](details)`,
      arguments: [{ value: question }, { value: details }],
      executionContextId: this.#context,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) throw pageError(exceptionDetails)
    return result.value
  }

  push(channel: string, payload: unknown): void {
    if (this.#context !== undefined) this.#tell(this.#context, { kind: 'push', channel, payload })
  }

  #answer(context: number, message: Extract<ToldToPage, { kind: 'answer' }>): void {
    try {
      this.#tell(context, message)
    } catch (error) {
      this.#tell(context, { kind: 'answer', id: message.id, message: (error as Error).message })
    }
  }

  #tell(context: number, message: ToldToPage): void {
    const text = this.#addresses.toPage(
      JSON.stringify(message, (_, value) => (value === undefined ? UNDEFINED : value)),
    )
    if (text.length > MAX_TEXT) throw new Error('The answer is too large to show.')
    if (text.length > LARGE_TEXT) {
      const path = this.#parcels.leave(context, text)
      const id = message.kind === 'answer' ? message.id : undefined
      this.#say(context, JSON.stringify({ kind: 'parcel', path, id }))
    } else this.#say(context, text)
  }

  #say(context: number, text: string): void {
    this.#devtools.tell('Runtime.callFunctionOn', {
      functionDeclaration: `text => ${RECEIVE}(text)`,
      arguments: [{ value: text }],
      executionContextId: context,
    })
  }
}

function parse(text: string): BridgeCall | WindowNews {
  const marked = text.includes(JSON.stringify(UNDEFINED))
  return JSON.parse(text, marked ? (_, value) => (value === UNDEFINED ? undefined : value) : undefined)
}

/** Menu shortcuts work wherever the focus is, also in frames that have a session of their own. */
export async function watchFrameKeys(devtools: DevToolsSession, keys: KeySettings): Promise<void> {
  await Promise.all([
    devtools.send('Runtime.addBinding', { name: SEND, executionContextName: WORLD }),
    devtools.send('Page.addScriptToEvaluateOnNewDocument', {
      worldName: WORLD,
      source: `(${watchKeys})(${JSON.stringify({ send: SEND, ...keys })})`,
    }),
  ])
}

/** From a frame of another site nothing but key presses is taken. */
export function readFrameKeys(devtools: DevToolsSession, news: (news: WindowNews) => void): void {
  devtools.on('Runtime.bindingCalled', ({ name, payload }) => {
    const message = name === SEND ? parse(payload) : undefined
    if (message?.kind === 'menu' || message?.kind === 'command') news(message)
  })
}
