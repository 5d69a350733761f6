// What every window and offscreen page stands on: one browser behind one border, started once and early.
import type { SchemePrivileges, SchemeRequest, UrlSchemes } from '../platform.ts'
import { type AddressTranslation, translateAddresses } from '../schemes/addresses.ts'
import { type Border, type BorderClient, openBorder } from '../schemes/border.ts'
import { type Certificate, createCertificate } from '../schemes/certificate.ts'
import { Parcels } from '../window/parcels.ts'
import { type Browser, openAnotherWindow, openBrowser } from './browser.ts'
import type { DevToolsSession } from './devtools.ts'
import { findBrowser } from './find-browser.ts'
import { profilePlace } from './profile-place.ts'
import { followTabs, handOnFrom } from './stray-tabs.ts'

export interface EngineSettings {
  headless: boolean
  debugPort: string | undefined
  userData(): string
  /** The first window's place, remembered from the last run. */
  size(): { width: number; height: number; x?: number; y?: number; maximized?: boolean } | undefined
  /** Ground colours until the page paints. */
  ground: { light: string; dark: string }
  /** Outside of the window. */
  openLink(url: string): void
}

/** What every browser of ours needs to reach the main process. */
export interface Passage {
  border: Border
  certificate: Certificate
  addresses: AddressTranslation
}

export interface RunningEngine extends Passage {
  browser: Browser
  /** The window's own way through the border. */
  client: BorderClient
  /** The browser's own folder. */
  profile: string
}

export interface PageTarget {
  targetId: string
  devtools: DevToolsSession
}

export class Engine implements UrlSchemes {
  readonly parcels = new Parcels()
  readonly #settings: EngineSettings
  readonly #handlers = new Map<string, (request: SchemeRequest) => Promise<Response>>()
  #schemes: string[] = []
  #passage: Promise<Passage> | undefined
  #running: Promise<RunningEngine> | undefined
  #firstPage: Promise<PageTarget> | undefined
  #prepared: Promise<unknown> = Promise.resolve()

  constructor(settings: EngineSettings) {
    this.#settings = settings
  }

  get schemes(): string[] {
    return this.#schemes
  }

  registerPrivileged(schemes: SchemePrivileges[]): void {
    if (this.#passage) throw new Error('URL schemes are registered before the application is ready.')
    this.#schemes = schemes.map(({ scheme }) => scheme)
  }

  async handle(scheme: string, handler: (request: SchemeRequest) => Promise<Response>): Promise<void> {
    if (!this.#schemes.includes(scheme)) throw new Error(`The scheme ${scheme} is not registered.`)
    this.#handlers.set(scheme, handler)
  }

  passage(): Promise<Passage> {
    this.#passage ??= this.#openPassage()
    return this.#passage
  }

  /** Starts the browser with its first window; again when the last one took the browser with it. */
  start(): Promise<RunningEngine> {
    if (this.#running) return this.#running
    const starting = this.#start()
    this.#running = starting
    const forget = () => {
      if (this.#running === starting) this.#running = undefined
    }
    starting.then(({ browser }) => browser.onClosed(forget)).catch(() => {})
    return starting
  }

  async close(): Promise<void> {
    const [running, passage] = await Promise.all([
      this.#running?.catch(() => undefined),
      this.#passage?.catch(() => undefined),
    ])
    await running?.browser.close()
    passage?.border.close()
  }

  /** Pages get no answer before the window that will show them is prepared. */
  answerAfter(prepared: Promise<unknown>): void {
    this.#prepared = prepared.catch(() => {})
  }

  /** The page of a new application window: the one that the browser started with, then further ones. */
  async windowPage(): Promise<RunningEngine & PageTarget> {
    for (;;) {
      const running = await this.start()
      const page = this.#firstPage ?? nextWindowPage(running.browser)
      if (!this.#firstPage) await openAnotherWindow(running.browser)
      this.#firstPage = undefined
      const closed = new Promise<undefined>(done => running.browser.onClosed(() => done(undefined)))
      const target = await Promise.race([page, closed])
      if (target) return { ...running, ...target }
      // It was just leaving with its last window.
    }
  }

  /** A second browser without a window, behind the same border. */
  async openOffscreenBrowser(): Promise<Browser> {
    const { addresses, border, certificate } = await this.passage()
    const program = findBrowser()
    const browser = await openBrowser({
      program,
      profile: profilePlace(program, this.#settings.userData(), 'offscreen'),
      headless: true,
      proxyPort: border.port,
      pin: certificate.pin,
      firstPage: 'about:blank',
      size: { width: 800, height: 600 },
    })
    const handOn = handOnFrom(program)
    if (handOn) await followTabs(browser.devtools, addresses, handOn)
    return browser
  }

  async #openPassage(): Promise<Passage> {
    const addresses = translateAddresses(this.#schemes)
    const certificate = createCertificate()
    return { addresses, certificate, border: await openBorder(addresses, certificate) }
  }

  async #start(): Promise<RunningEngine> {
    const { headless, debugPort, ground, size, userData, openLink } = this.#settings
    const passage = await this.passage()
    const { border, certificate } = passage
    const client = border.admit(request => this.#answer(request))
    const style = `:root{color-scheme:light dark;background:light-dark(${ground.light},${ground.dark})}`
    const page = encodeURIComponent(`<title>Quorvane</title><style>${style}</style>`)
    const program = findBrowser()
    const profile = profilePlace(program, userData(), 'browser')
    const browser = await openBrowser({
      program,
      profile,
      headless,
      proxyPort: border.port,
      pin: certificate.pin,
      // Wayland desktops call the window what stands before the question mark.
      firstPage: `data:text/html;Quorvane?,${page}`,
      size: size() ?? { width: 1440, height: 900 },
      debugPort,
    })
    browser.onClosed(() => client.close())
    this.#firstPage = nextWindowPage(browser)
    await followTabs(browser.devtools, passage.addresses, handOnFrom(program, openLink))
    return { ...passage, browser, client, profile }
  }

  async #answer(request: SchemeRequest): Promise<Response> {
    await this.#prepared
    const parcel = this.parcels.answer(request.url)
    if (parcel) return parcel
    const handler = this.#handlers.get(request.url.slice(0, request.url.indexOf(':')))
    return handler ? handler(request) : new Response('Not found', { status: 404 })
  }
}

/** Windows of ours begin with the ground page, whose address no page can open. */
function nextWindowPage({ pipe, devtools }: Browser): Promise<PageTarget> {
  return new Promise(done => {
    const stop = devtools.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      if (!targetInfo.url.startsWith('data:') || targetInfo.openerId) return
      stop()
      done({ targetId: targetInfo.targetId, devtools: pipe.session(sessionId) })
    })
  })
}
