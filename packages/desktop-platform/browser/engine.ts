// What every window and offscreen page stands on: one browser behind one border, started once and early.
import path from 'node:path'
import type { SchemePrivileges, SchemeRequest, UrlSchemes } from '../platform.ts'
import { type AddressTranslation, translateAddresses } from '../schemes/addresses.ts'
import { type Border, type BorderClient, openBorder } from '../schemes/border.ts'
import { type Certificate, createCertificate } from '../schemes/certificate.ts'
import { type Browser, openBrowser } from './browser.ts'
import type { DevToolsSession } from './devtools.ts'
import { findBrowser } from './find-browser.ts'

export interface EngineSettings {
  headless: boolean
  debugPort: string | undefined
  userData(): string
  /** The first window's place, remembered from the last run. */
  size(): { width: number; height: number; x?: number; y?: number; maximized?: boolean } | undefined
  /** Ground colours until the page paints. */
  ground: { light: string; dark: string }
}

export interface RunningEngine {
  browser: Browser
  border: Border
  certificate: Certificate
  /** The window's own way through the border. */
  client: BorderClient
  addresses: AddressTranslation
  /** The browser's own folder. */
  profile: string
}

export interface PageTarget {
  targetId: string
  devtools: DevToolsSession
}

export class Engine implements UrlSchemes {
  readonly #settings: EngineSettings
  readonly #handlers = new Map<string, (request: SchemeRequest) => Promise<Response>>()
  readonly #windowPages: PageTarget[] = []
  readonly #windowWaiting: ((page: PageTarget) => void)[] = []
  #schemes: string[] = []
  #running: Promise<RunningEngine> | undefined
  #prepared: Promise<unknown> = Promise.resolve()

  constructor(settings: EngineSettings) {
    this.#settings = settings
  }

  get schemes(): string[] {
    return this.#schemes
  }

  registerPrivileged(schemes: SchemePrivileges[]): void {
    if (this.#running) throw new Error('URL schemes are registered before the application is ready.')
    this.#schemes = schemes.map(({ scheme }) => scheme)
  }

  async handle(scheme: string, handler: (request: SchemeRequest) => Promise<Response>): Promise<void> {
    if (!this.#schemes.includes(scheme)) throw new Error(`The scheme ${scheme} is not registered.`)
    this.#handlers.set(scheme, handler)
  }

  start(): Promise<RunningEngine> {
    this.#running ??= this.#start()
    return this.#running
  }

  async close(): Promise<void> {
    const running = await this.#running?.catch(() => undefined)
    await running?.browser.close()
    running?.border.close()
  }

  /** Ends the browser at once, for an exit that waits for nothing. */
  kill(): void {
    this.#running?.then(({ browser }) => browser.process.kill('SIGKILL')).catch(() => {})
  }

  /** Pages get no answer before the window that will show them is prepared. */
  answerAfter(prepared: Promise<unknown>): void {
    this.#prepared = prepared.catch(() => {})
  }

  /** The page of a new application window. */
  async windowPage(): Promise<PageTarget> {
    await this.start()
    const ready = this.#windowPages.shift()
    return ready ?? new Promise(done => this.#windowWaiting.push(done))
  }

  /** A second browser without a window, behind the same border. */
  async openOffscreenBrowser(): Promise<Browser> {
    const { border, certificate } = await this.start()
    return openBrowser({
      program: findBrowser(),
      profile: path.join(this.#settings.userData(), 'offscreen'),
      headless: true,
      proxyPort: border.port,
      pin: certificate.pin,
      firstPage: 'about:blank',
      size: { width: 800, height: 600 },
    })
  }

  async #start(): Promise<RunningEngine> {
    const { headless, debugPort, ground, size, userData } = this.#settings
    const addresses = translateAddresses(this.#schemes)
    const certificate = createCertificate()
    const border = await openBorder(addresses, certificate)
    const client = border.admit(request => this.#answer(request))
    const style = `:root{color-scheme:light dark;background:light-dark(${ground.light},${ground.dark})}`
    const profile = path.join(userData(), 'browser')
    const browser = await openBrowser({
      program: findBrowser(),
      profile,
      headless,
      proxyPort: border.port,
      pin: certificate.pin,
      firstPage: `data:text/html,${encodeURIComponent(`<title>Quorvane</title><style>${style}</style>`)}`,
      size: size() ?? { width: 1440, height: 900 },
      debugPort,
    })
    browser.devtools.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const devtools = browser.pipe.session(sessionId)
      if (targetInfo.url.startsWith('data:') && !targetInfo.openerId) {
        const page = { targetId: targetInfo.targetId, devtools }
        const waiting = this.#windowWaiting.shift()
        if (waiting) waiting(page)
        else this.#windowPages.push(page)
      }
    })
    await browser.devtools.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'page' }],
    })
    return { browser, border, certificate, client, addresses, profile }
  }

  async #answer(request: SchemeRequest): Promise<Response> {
    await this.#prepared
    const handler = this.#handlers.get(request.url.slice(0, request.url.indexOf(':')))
    return handler ? handler(request) : new Response('Not found', { status: 404 })
  }
}
