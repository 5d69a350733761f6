// Offscreen pages have a browser of their own, without a window: a Chromium that shows windows shows one for every
// page, or does not draw it. It starts with the first page and leaves when none was needed for a while.
import type { Browser } from '../browser/browser.ts'
import type { Engine } from '../browser/engine.ts'
import { followFrames } from '../browser/follow-frames.ts'
import type { Offscreen, OffscreenOptions, OffscreenPage } from '../platform.ts'
import { ChromiumOffscreenPage } from './offscreen-page.ts'
import { OffscreenRequests } from './requests.ts'

const IDLE = 60_000

export class ChromiumOffscreen implements Offscreen {
  readonly #engine: Engine
  #browser: Promise<Browser> | undefined
  #pages = 0
  #idle: NodeJS.Timeout | undefined

  constructor(engine: Engine) {
    this.#engine = engine
  }

  async open(options: OffscreenOptions): Promise<OffscreenPage> {
    options.signal?.throwIfAborted()
    this.#pages++
    clearTimeout(this.#idle)
    try {
      return await this.#open(options)
    } catch (error) {
      this.#leave()
      throw error
    }
  }

  #leave(): void {
    if (--this.#pages > 0) return
    this.#idle = setTimeout(() => void this.close(), IDLE).unref()
  }

  async close(): Promise<void> {
    const browser = this.#browser
    this.#browser = undefined
    await browser?.then(running => running.close()).catch(() => {})
  }

  #start(): Promise<Browser> {
    const starting = this.#engine.openOffscreenBrowser()
    const forget = () => {
      if (this.#browser === starting) this.#browser = undefined
    }
    starting.then(browser => browser.onClosed(forget), forget)
    return starting
  }

  async #open(options: OffscreenOptions): Promise<OffscreenPage> {
    this.#browser ??= this.#start()
    const [{ border, addresses }, { pipe, devtools: browser }] = await Promise.all([
      this.#engine.passage(),
      this.#browser,
    ])
    const requests = new OffscreenRequests(border, addresses, options.onRequest)
    const { browserContextId } = await browser.send('Target.createBrowserContext', { disposeOnDetach: true })
    let ended: Promise<void> | undefined
    const end = () => {
      ended ??= browser.send('Target.disposeBrowserContext', { browserContextId }).then(
        () => {},
        () => {},
      )
      return ended
    }
    try {
      const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', browserContextId })
      const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
      const devtools = pipe.session(sessionId)
      const close = async () => {
        if (ended) return ended
        requests.client.close()
        this.#leave()
        await end()
      }
      const page = new ChromiumOffscreenPage(devtools, addresses, requests, close)
      await Promise.all([
        page.start(options),
        requests.follow(devtools, targetId),
        followFrames(pipe, devtools, frame => {
          page.listen(frame)
          frame.tell('Page.enable')
          frame.tell('Runtime.enable')
          requests.follow(frame).catch(() => {})
        }),
      ])
      options.signal?.throwIfAborted()
      options.signal?.addEventListener('abort', () => void close(), { once: true })
      return page
    } catch (error) {
      requests.client.close()
      await end()
      throw error
    }
  }
}
