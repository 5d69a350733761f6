import { format } from 'node:util'
import type { DevToolsSession } from '../browser/devtools.ts'
import { evaluate } from '../browser/evaluate.ts'
import { stayOnPage } from '../pages/window-manners.ts'
import type { ColorMode, OffscreenOptions, OffscreenPage } from '../platform.ts'
import type { AddressTranslation } from '../schemes/addresses.ts'
import { Signal } from '../signals.ts'
import type { OffscreenRequests } from './requests.ts'

type Level = 'log' | 'info' | 'warning' | 'error'
const LEVELS: Record<string, Level> = { error: 'error', assert: 'error', warning: 'warning', info: 'info' }

/** A reader of findings needs no more, and a page may say a hundred things. */
const LONGEST_MESSAGE = 10_000

/** Consoles fill in what a first text leaves open: "%s failed", "It". */
const spoken = ([first = '', ...more]: string[]) => format(first.replace(/%[oOj]/g, '%s'), ...more)

export class ChromiumOffscreenPage implements OffscreenPage {
  readonly #devtools: DevToolsSession
  readonly #addresses: AddressTranslation
  readonly #requests: OffscreenRequests
  readonly #end: () => Promise<void>
  readonly #console = new Signal<[{ level: Level; message: string }]>()
  readonly #loaded = new Signal()
  #metrics = { width: 0, height: 0, deviceScaleFactor: 1, mobile: false }
  readonly onConsole = this.#console.on
  readonly onRequestFailed: OffscreenPage['onRequestFailed']

  constructor(
    devtools: DevToolsSession,
    addresses: AddressTranslation,
    requests: OffscreenRequests,
    end: () => Promise<void>,
  ) {
    this.#devtools = devtools
    this.#addresses = addresses
    this.#requests = requests
    this.#end = end
    this.onRequestFailed = requests.failed.on
    devtools.on('Page.loadEventFired', () => this.#loaded.emit())
    this.listen(devtools)
  }

  /** Also called for each frame that has a session of its own. */
  listen(devtools: DevToolsSession): void {
    const say = (level: Level, message: string) =>
      this.#console.emit({ level, message: this.#addresses.fromPage(message.slice(0, LONGEST_MESSAGE)) })
    devtools.on('Runtime.consoleAPICalled', ({ type, args }) =>
      say(
        LEVELS[type] ?? 'log',
        spoken(args.map(arg => String(arg.value ?? arg.description ?? arg.type).slice(0, LONGEST_MESSAGE))),
      ),
    )
    devtools.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text } }) =>
      say('error', `${text} ${exception?.description ?? exception?.value ?? ''}`.trim()),
    )
    devtools.on('Log.entryAdded', ({ entry }) => say(LEVELS[entry.level] ?? 'log', entry.text))
    // A page that asks the founder something would wait for ever.
    devtools.on('Page.javascriptDialogOpening', () =>
      devtools.tell('Page.handleJavaScriptDialog', { accept: false }),
    )
  }

  async start({ width, height, scale }: OffscreenOptions): Promise<void> {
    this.#metrics = { width, height, deviceScaleFactor: scale, mobile: false }
    await Promise.all([
      this.#devtools.send('Page.enable'),
      this.#devtools.send('Runtime.enable'),
      this.#devtools.send('Log.enable'),
      this.#devtools.send('Page.addScriptToEvaluateOnNewDocument', { source: 'open = () => null' }),
      this.#devtools.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
      this.#devtools.send('Page.addScriptToEvaluateOnNewDocument', {
        worldName: 'quorvane',
        source: `if (self === top) (${stayOnPage})({ guarded: false })`,
      }),
      this.#devtools.send('Emulation.setDeviceMetricsOverride', this.#metrics),
    ])
  }

  async load(html: string, { url, timeoutMs }: { url: string; timeoutMs: number }): Promise<void> {
    this.#requests.expect({ url, html })
    const loaded = new Promise<void>((done, failed) => {
      const end = (settle: () => void) => () => {
        for (const stop of stops) stop()
        this.#requests.expect(undefined)
        settle()
      }
      const closed = new Error('The page is closed.')
      const stops = [this.#loaded.on(end(done)), this.#devtools.onEnd(end(() => failed(closed)))]
    })
    const navigated = this.#devtools
      .send('Page.navigate', { url: this.#addresses.toPage(url) })
      .then(({ errorText }) => {
        if (errorText) throw new Error(`The page could not be loaded: ${errorText}`)
      })
    await within(timeoutMs, Promise.all([navigated, loaded]), 'The page took too long to load.')
  }

  evaluate<T>(source: string, { timeoutMs }: { timeoutMs: number }): Promise<T> {
    const evaluation = evaluate<T>(this.#devtools, this.#addresses, source)
    return within(timeoutMs, evaluation, 'The page took too long to answer.')
  }

  async setColorMode(mode: ColorMode): Promise<void> {
    const features = [{ name: 'prefers-color-scheme', value: mode }]
    await this.#devtools.send('Emulation.setEmulatedMedia', { features })
  }

  async capture({ timeoutMs, fullPage, clip }: Parameters<OffscreenPage['capture']>[0]): Promise<Uint8Array> {
    const picture = (options: object) =>
      this.#devtools.send('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true, ...options })
    const shot = async () => {
      const whole =
        fullPage && !clip ? (await this.#devtools.send('Page.getLayoutMetrics')).cssContentSize : clip
      if (!whole) return picture({})
      return this.#inHeldWindow(() => picture({ captureBeyondViewport: true, clip: { scale: 1, ...whole } }))
    }
    const { data } = await within(timeoutMs, shot(), 'The page took too long to draw.')
    return Buffer.from(data, 'base64')
  }

  /**
   * To draw beyond a page's window, Chromium makes the window tiny for a moment. Pages would take on their layout for
   * telephones, and be pictured on their way back from it. A telephone's page can say how large its window is, and
   * then nothing changes that.
   */
  async #inHeldWindow<T>(work: () => Promise<T>): Promise<T> {
    const { width, height } = this.#metrics
    const hold = { name: 'viewport', id: 'quorvane-window', content: `width=${width},height=${height}` }
    await this.#devtools.send('Runtime.evaluate', {
      expression: `document.head.append(Object.assign(document.createElement('meta'), ${JSON.stringify(hold)}))`,
    })
    this.#devtools.tell('Emulation.setDeviceMetricsOverride', { ...this.#metrics, mobile: true })
    try {
      return await work()
    } finally {
      await this.#devtools.send('Emulation.setDeviceMetricsOverride', this.#metrics)
      this.#devtools.tell('Runtime.evaluate', {
        expression: `document.getElementById('${hold.id}').remove()`,
      })
    }
  }

  close(): Promise<void> {
    return this.#end()
  }
}

async function within<T>(timeoutMs: number, work: Promise<T>, late: string): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  try {
    return await Promise.race([
      work,
      new Promise<never>((_, failed) => {
        timer = setTimeout(() => failed(new Error(late)), timeoutMs)
      }),
    ])
  } finally {
    clearTimeout(timer)
    work.catch(() => {})
  }
}
