import { existsSync, readFileSync } from 'node:fs'
import type { Engine, PageTarget, RunningEngine } from '../browser/engine.ts'
import { evaluate } from '../browser/evaluate.ts'
import { followFrames } from '../browser/follow-frames.ts'
import type { DesktopWindow, NavigationAttempt, WindowOptions } from '../platform.ts'
import { Signal } from '../signals.ts'
import type { ApplicationMenu } from './application-menu.ts'
import type { BridgeChannels } from './bridge-host.ts'
import { BridgeLine, readFrameKeys, type WindowNews, watchFrameKeys } from './bridge-line.ts'
import { followDownloads } from './downloads.ts'
import { FrameTree } from './frames.ts'
import { guardNavigation } from './navigation-guard.ts'
import { runWindowCommand } from './standard-commands.ts'
import { stuckScriptsGuard } from './stuck-frames.ts'
import { type Area, keepWindowPlace } from './window-place.ts'

export interface WindowSurroundings {
  engine: Engine
  channels: BridgeChannels
  menu: ApplicationMenu
  swallowedKeys: string[]
  userData(): string
  quit(): void
}

interface OpenPage extends PageTarget, RunningEngine {
  bridge: BridgeLine
}

/** The application's window. It can be used at once: whatever it is asked waits until its page exists. */
export class ApplicationWindow implements DesktopWindow {
  readonly #readyToShow = new Signal()
  readonly #finishedLoading = new Signal()
  readonly #closed = new Signal()
  readonly #pageGone = new Signal()
  readonly #newWindow = new Signal<[string]>()
  readonly #mainNavigation = new Signal<[NavigationAttempt]>()
  readonly #subNavigation = new Signal<[NavigationAttempt]>()
  readonly onReadyToShow = this.#readyToShow.on
  readonly onFinishedLoading = this.#finishedLoading.on
  readonly onClosed = this.#closed.on
  readonly onPageGone = this.#pageGone.on
  readonly onNewWindow = this.#newWindow.on
  readonly onMainFrameNavigation = this.#mainNavigation.on
  readonly onSubFrameNavigation = this.#subNavigation.on

  readonly #around: WindowSurroundings
  readonly #page: Promise<OpenPage>
  readonly #placeChanged = new Signal<[Area]>()
  #loading = false
  #destroyed = false
  #hidden = false
  /** The address that the application itself loads; every other navigation is an attempt. */
  #own = ''

  constructor(around: WindowSurroundings, options: WindowOptions) {
    this.#around = around
    this.#page = this.#open(options)
    this.#page.catch(error => {
      console.error(`[desktop] The window could not be opened: ${error.message}`)
      this.#end()
    })
  }

  async #open(options: WindowOptions): Promise<OpenPage> {
    const { engine, channels, menu, swallowedKeys, userData } = this.#around
    const page = await engine.windowPage()
    const { addresses, browser, client, devtools, targetId } = page
    const news = (event: WindowNews) => this.#hear(event)
    const frames = new FrameTree(addresses, targetId)
    const bridge = new BridgeLine(devtools, addresses, engine.parcels, frames, channels, news)
    const guard = {
      isOwn: (url: string) => url === this.#own,
      attempted: (where: 'main' | 'sub', attempt: NavigationAttempt) =>
        (where === 'main' ? this.#mainNavigation : this.#subNavigation).emit(attempt),
    }
    frames.follow(devtools)
    this.#followPage(page, frames)
    followDownloads(browser, text => this.#then(({ bridge }) => bridge.ask('showNote', { text })))
    keepWindowPlace(userData(), browser.devtools, targetId, options, this.#placeChanged)

    const script = existsSync(options.bridgeScript) ? readFileSync(options.bridgeScript, 'utf8') : ''
    const keys = { accelerators: menu.face.accelerators, swallowed: swallowedKeys }
    const endStuckScripts = stuckScriptsGuard()
    const prepared = Promise.all([
      devtools.send('Page.enable'),
      devtools.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      devtools.send('Runtime.enable'),
      // Frames of other sites are followed and guarded, never given a channel.
      followFrames(browser.pipe, devtools, frame => {
        frames.follow(frame)
        readFrameKeys(frame, news)
        frame.tell('Page.enable')
        frame.tell('Runtime.enable')
        watchFrameKeys(frame, keys).catch(() => {})
        guardNavigation(frame, frames, addresses, client, guard).catch(() => {})
        void endStuckScripts(frame)
      }),
      bridge.install({ script, args: options.arguments, schemes: engine.schemes, keys }),
    ])
    // The first page is asked for while the browser still makes ready for it, and answered when it is.
    engine.answerAfter(prepared)
    await guardNavigation(devtools, frames, addresses, client, guard)
    return { ...page, bridge }
  }

  #followPage({ devtools, browser, addresses }: PageTarget & RunningEngine, frames: FrameTree): void {
    let shown = false
    devtools.on('Page.lifecycleEvent', ({ name, frameId }) => {
      // The ground page paints and loads too, perhaps only after the application's page was asked for.
      const url = frames.isMain(frameId) ? frames.sender(frameId)?.url : undefined
      if (!url || url.startsWith('data:')) return
      if (name === 'load') {
        this.#loading = false
        this.#finishedLoading.emit()
      }
      if (shown || (name !== 'firstPaint' && name !== 'load')) return
      shown = true
      this.#readyToShow.emit()
    })
    // Nobody sees a question of a page without a window, and the page would wait for ever.
    devtools.on('Page.javascriptDialogOpening', ({ type }) => {
      if (browser.settings.headless)
        devtools.tell('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' })
    })
    devtools.on('Page.windowOpen', ({ url }) => this.#newWindow.emit(addresses.fromPage(url)))
    devtools.on('Inspector.targetCrashed', () => this.#pageGone.emit())
    browser.devtools.on('Target.detachedFromTarget', ({ sessionId }) => {
      if (sessionId === devtools.id) this.#end()
    })
    browser.onClosed(() => this.#end())
  }

  #hear(news: WindowNews): void {
    switch (news.kind) {
      case 'menu':
        this.#showMenu()
        break
      case 'command':
        this.#run(news.id)
        break
      case 'open':
        this.#newWindow.emit(news.url)
        break
      case 'moved':
        this.#hidden = news.hidden ?? this.#hidden
        this.#placeChanged.emit(news.room)
        break
      default:
        news satisfies never
    }
  }

  #showMenu(): void {
    this.#then(async ({ bridge }) => {
      const chosen = await bridge.ask<number | null>('showMenu', this.#around.menu.face)
      if (chosen !== null) this.#run(chosen)
    })
  }

  #run(id: number): void {
    const { menu, quit } = this.#around
    const command = menu.command(id)
    if (command?.kind === 'click') command.click()
    else if (command?.role === 'quit') quit()
    else if (command?.role === 'about') this.ask(menu.about, ['OK']).catch(() => {})
    else if (command) this.#then(page => runWindowCommand(command.role, page))
  }

  #end(): void {
    if (this.#destroyed) return
    this.#destroyed = true
    this.#closed.emit()
  }

  /** As if the page had asked for a window that shows it. */
  openElsewhere(url: string): void {
    this.#newWindow.emit(url)
  }

  /** Runs a step once the page exists; a window that closed meanwhile needs it no more. */
  #then(step: (page: OpenPage) => unknown): void {
    this.#page.then(step).catch((error: Error) => {
      if (!this.#destroyed) console.warn(`[desktop] The window could not follow: ${error.message}`)
    })
  }

  async load(url: string): Promise<void> {
    this.#loading = true
    const { devtools, addresses, browser } = await this.#page
    this.#own = url.replace(/#.*/, '')
    const pageUrl = addresses.toPage(url)
    const loaded = new Promise<void>(done => {
      const finish = () => {
        for (const stop of stops) stop()
        done()
      }
      const stops = [this.onFinishedLoading(finish), this.onClosed(finish)]
    })
    browser.devtools.tell('Browser.grantPermissions', {
      origin: new URL(pageUrl).origin,
      permissions: ['notifications', 'clipboardReadWrite', 'clipboardSanitizedWrite'],
    })
    const { errorText } = await devtools.send('Page.navigate', { url: pageUrl })
    if (errorText) {
      this.#loading = false
      throw new Error(`The page ${url} could not be loaded: ${errorText}`)
    }
    await loaded
  }

  show(options?: { focus?: boolean }): void {
    this.restore()
    if (options?.focus !== false) this.focus()
  }

  restore(): void {
    this.#then(async ({ browser, targetId }) => {
      const { windowId, bounds } = await browser.devtools.send('Browser.getWindowForTarget', { targetId })
      if (bounds.windowState !== 'minimized') return
      await browser.devtools.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    })
  }

  focus(): void {
    this.#then(({ devtools }) => devtools.send('Page.bringToFront'))
  }

  close(): void {
    this.#then(({ browser, targetId }) => browser.devtools.send('Target.closeTarget', { targetId }))
  }

  isDestroyed(): boolean {
    return this.#destroyed
  }

  isMinimized(): boolean {
    return this.#hidden
  }

  isLoading(): boolean {
    return this.#loading
  }

  /** What shows between two pages; the title bar itself belongs to the system. */
  setBackground(color: string): void {
    const [r = 255, g = 255, b = 255] = (color.match(/[\da-f]{2}/gi) ?? []).map(part =>
      Number.parseInt(part, 16),
    )
    this.#then(({ devtools }) =>
      devtools.send('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b, a: 1 } }),
    )
  }

  setTitleBarOverlay(): void {}

  async runScript<T>(source: string): Promise<T> {
    const { devtools, addresses } = await this.#page
    return evaluate<T>(devtools, addresses, source)
  }

  push(channel: string, payload: unknown): void {
    this.#then(({ bridge }) => bridge.push(channel, payload))
  }

  /** Asks the founder in the window itself; gives the index of the pressed button. */
  async ask(message: string, buttons: string[]): Promise<number> {
    const { bridge } = await this.#page
    return bridge.ask<number>('showMessage', { message, buttons })
  }

  async copyText(text: string): Promise<boolean> {
    const { bridge } = await this.#page
    return bridge.ask<boolean>('copyText', { text })
  }

  /** Gives "clicked", "closed" or why the system refused it. */
  async showBanner(banner: { title: string; body: string; icon?: string }): Promise<string> {
    const { bridge } = await this.#page
    return bridge.ask('showBanner', banner)
  }
}
