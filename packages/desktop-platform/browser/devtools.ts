import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts'
import { Signal } from '../signals.ts'
import { type CutMessage, MessageReader } from './message-reader.ts'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Params<M extends keyof Commands> = Commands[M]['paramsType']
type Listener = (params: unknown) => void

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

/** One target of the browser (or the browser itself) over the debugging pipe. */
export class DevToolsSession {
  readonly #listeners = new Map<string, Set<Listener>>()
  readonly #pipe: DevToolsPipe
  readonly id: string | undefined
  readonly #ended = new Signal()
  /** Its page is gone, and no event will come any more. */
  readonly onEnd = this.#ended.on
  #gone = false

  constructor(pipe: DevToolsPipe, id?: string) {
    this.#pipe = pipe
    this.id = id
  }

  send<M extends keyof Commands>(method: M, ...params: Params<M>): Promise<Commands[M]['returnType']> {
    if (this.#gone) return Promise.reject(new Error('The page is closed.'))
    return this.#pipe.send(method, params[0], this.id) as Promise<Commands[M]['returnType']>
  }

  /** For steps whose failure can only mean that the page went away meanwhile. */
  tell<M extends keyof Commands>(method: M, ...params: Params<M>): void {
    this.send(method, ...params).catch(() => {})
  }

  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): () => void {
    const listeners = this.#listeners.get(event) ?? new Set()
    this.#listeners.set(event, listeners)
    listeners.add(listener as Listener)
    return () => listeners.delete(listener as Listener)
  }

  /** What a page says can't be trusted to be sound: a listener that stumbles over it fails alone. */
  emit(event: string, params: unknown): void {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) {
      try {
        listener(params)
      } catch (error) {
        console.warn(`[desktop] ${event} could not be read.`, error)
      }
    }
  }

  end(): void {
    this.#gone = true
    this.#ended.emit()
  }
}

const SPOKEN = ['Runtime.consoleAPICalled', 'Runtime.exceptionThrown', 'Log.entryAdded']

/** What takes the place of a message that was too long to keep: a failed call, or a sentence on the console. */
function standIn({ start, end }: CutMessage): Message {
  const found = (text: string, part: RegExp) => part.exec(text)?.[1]
  const sessionId = found(end, /"sessionId":"(\w+)"\}$/)
  const id = found(start, /^\{"id":(\d+)/)
  if (id) return { id: Number(id), error: { message: 'The page answered more than can be read.' } }
  if (!sessionId || !SPOKEN.includes(found(start, /^\{"method":"([\w.]+)"/) ?? '')) return {}
  const type = found(start, /"type":"(\w+)"/) ?? 'error'
  const args = [{ type: 'string', value: 'A text too long to show.' }]
  return { sessionId, method: 'Runtime.consoleAPICalled', params: { type, args } }
}

/** The browser's debugging pipe: JSON messages, each ended by a zero byte. */
export class DevToolsPipe {
  readonly browser = new DevToolsSession(this)
  readonly #sessions = new Map<string, DevToolsSession>()
  readonly #waiting = new Map<
    number,
    { sessionId: string | undefined; done(result: unknown): void; failed(error: Error): void }
  >()
  readonly #writer: Writable
  #lastId = 0
  #closed = false

  constructor(writer: Writable, reader: Readable, onClosed: () => void) {
    this.#writer = writer
    const messages = new MessageReader(
      text => this.#receive(JSON.parse(text)),
      cut => this.#receive(standIn(cut)),
    )
    reader.on('data', (chunk: Buffer) => messages.read(chunk))
    const close = () => {
      if (this.#closed) return
      this.#closed = true
      for (const session of this.#sessions.values()) session.end()
      for (const call of this.#waiting.values()) call.failed(new Error('The browser is closed.'))
      this.#waiting.clear()
      onClosed()
    }
    reader.on('close', close).on('error', close)
    writer.on('error', close)
  }

  send(method: string, params: unknown, sessionId?: string): Promise<unknown> {
    if (this.#closed) return Promise.reject(new Error('The browser is closed.'))
    const id = ++this.#lastId
    return new Promise((done, failed) => {
      this.#waiting.set(id, { sessionId, done, failed })
      this.#writer.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  /** The session of a target that was attached to; the same object for the same id. */
  session(id: string): DevToolsSession {
    const known = this.#sessions.get(id) ?? new DevToolsSession(this, id)
    this.#sessions.set(id, known)
    return known
  }

  #receive(message: Message): void {
    if (message.id !== undefined) {
      const call = this.#waiting.get(message.id)
      this.#waiting.delete(message.id)
      if (message.error) call?.failed(new Error(message.error.message))
      else call?.done(message.result)
      return
    }
    if (message.method === 'Target.detachedFromTarget') {
      this.#forget((message.params as { sessionId: string }).sessionId)
    }
    const target = message.sessionId ? this.#sessions.get(message.sessionId) : this.browser
    if (message.method) target?.emit(message.method, message.params)
  }

  /** The browser never answers calls to a target that is gone, so they fail here. */
  #forget(sessionId: string): void {
    this.#sessions.get(sessionId)?.end()
    this.#sessions.delete(sessionId)
    for (const [id, call] of this.#waiting) {
      if (call.sessionId !== sessionId) continue
      this.#waiting.delete(id)
      call.failed(new Error('The page is closed.'))
    }
  }
}
