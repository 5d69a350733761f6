// What the main process asks of a desktop. Plain terms on purpose: another implementation can stand beside
// the Chromium one without a change in the main process.

export type Unsubscribe = () => void
export type ColorMode = 'light' | 'dark'

export interface DesktopPlatform {
  app: AppLifecycle
  schemes: UrlSchemes
  bridge: BridgeHost
  windows: { create(options: WindowOptions): DesktopWindow }
  offscreen: Offscreen
  strings: StringProtection
  power: Power
  updates: UpdateClient
  menu: MenuHost
  dialogs: Dialogs
  banners: Banners
  system: SystemShell
}

export interface AppLifecycle {
  readonly packaged: boolean
  readonly version: string
  name: string
  readonly paths: {
    /** Settable until the application is ready. */
    userData: string
    readonly appData: string
    readonly logs: string
  }
  /** The value of a command-line switch `--name=value`; empty when absent. */
  switchValue(name: string): string
  /** False at once when another process holds the lock; that process then hears `onSecondInstance`. */
  tryInstanceLock(): boolean
  whenReady(): Promise<void>
  /** Asks to quit: every `onQuitRequest` listener may hold it. */
  quit(): void
  /** Ends now, with nothing held. */
  exit(code: number): void
  onSecondInstance(listener: () => void): Unsubscribe
  onActivate(listener: () => void): Unsubscribe
  onAllWindowsClosed(listener: () => void): Unsubscribe
  onQuitRequest(listener: (request: { hold(): void }) => void): Unsubscribe
}

export interface SchemePrivileges {
  scheme: string
  standard: boolean
  secure: boolean
  fetch: boolean
  cors: boolean
  stream: boolean
}

export interface SchemeRequest {
  url: string
  method: string
  headers: Headers
  body: ReadableStream<Uint8Array> | null
  signal: AbortSignal
  /**
   * Origin of the document that asked, the window's own included; the text 'null' for one without an origin (a
   * sandboxed frame), and null for a navigation by the application.
   */
  initiator: string | null
}

export interface UrlSchemes {
  /** Once, before ready. */
  registerPrivileged(schemes: SchemePrivileges[]): void
  handle(scheme: string, handler: (request: SchemeRequest) => Promise<Response>): Promise<void>
}

export interface SenderFrame {
  readonly url: string
  readonly parent: SenderFrame | null
}

export interface BridgeEvent {
  readonly senderFrame: SenderFrame | null
}

export interface BridgeHost {
  handle(channel: string, handler: (event: BridgeEvent, ...args: unknown[]) => unknown): void
  onMessage(channel: string, listener: (event: BridgeEvent, ...args: unknown[]) => void): Unsubscribe
}

export interface WindowOptions {
  width: number
  height: number
  minWidth: number
  minHeight: number
  background: string
  titleBar:
    | { kind: 'inset'; controls: { x: number; y: number } }
    | { kind: 'overlay'; overlay: TitleBarOverlay }
  /** Path of the bundled bridge script; it runs before the page in the main frame alone. */
  bridgeScript: string
  /** Handed to the bridge script as process arguments. */
  arguments: string[]
}

export interface TitleBarOverlay {
  color: string
  symbolColor: string
  height: number
}

export interface NavigationAttempt {
  readonly url: string
  /** Address of the frame that asked for it, where known. */
  readonly initiator: string | null
  cancel(): void
}

export interface DesktopWindow {
  /** Resolves once the page has loaded, or the window was closed and needs none; fails when it can't be loaded. */
  load(url: string): Promise<void>
  show(options?: { focus?: boolean }): void
  restore(): void
  focus(): void
  close(): void
  isDestroyed(): boolean
  isMinimized(): boolean
  isLoading(): boolean
  setBackground(color: string): void
  setTitleBarOverlay(overlay: TitleBarOverlay): void
  /** Runs a script in the page and gives its (awaited) value. */
  runScript<T>(source: string): Promise<T>
  push(channel: string, payload: unknown): void
  onReadyToShow(listener: () => void): Unsubscribe
  onFinishedLoading(listener: () => void): Unsubscribe
  onClosed(listener: () => void): Unsubscribe
  onPageGone(listener: () => void): Unsubscribe
  /** New windows never open; the listener may do something else with the address. */
  onNewWindow(listener: (url: string) => void): Unsubscribe
  onMainFrameNavigation(listener: (attempt: NavigationAttempt) => void): Unsubscribe
  onSubFrameNavigation(listener: (attempt: NavigationAttempt) => void): Unsubscribe
}

/** Private pages for renders: no window, no shared storage, every request asked for first. */
export interface Offscreen {
  open(options: OffscreenOptions): Promise<OffscreenPage>
}

export interface OffscreenRequest {
  url: string
  /** What the page wants it for, in the browser's own word: image, font, script, document… */
  kind: string
}

export interface OffscreenOptions {
  width: number
  height: number
  scale: number
  /** Answers each request of the page; 'block' refuses it. Data and blob addresses never ask. */
  onRequest(request: OffscreenRequest): Promise<Response | 'block'>
  /** Closes the page at once. */
  signal?: AbortSignal
}

export interface OffscreenPage {
  /** Loads HTML as a document at the given address; afterwards the page can't leave it. */
  load(html: string, options: { url: string; timeoutMs: number }): Promise<void>
  /** Runs as if the founder had clicked, and awaits a promise. */
  evaluate<T>(source: string, options: { timeoutMs: number }): Promise<T>
  setColorMode(mode: ColorMode): Promise<void>
  /** PNG bytes of the view, the whole page, or a clip of it. */
  capture(options: {
    timeoutMs: number
    fullPage?: boolean
    /** Its `scale` multiplies the page's own. */
    clip?: { x: number; y: number; width: number; height: number; scale?: number }
  }): Promise<Uint8Array>
  onConsole(
    listener: (entry: { level: 'log' | 'info' | 'warning' | 'error'; message: string }) => void,
  ): Unsubscribe
  /** `blocked`: refused by `onRequest` or by the page's own policy, so it never left. */
  onRequestFailed(listener: (request: OffscreenRequest & { blocked: boolean }) => void): Unsubscribe
  /** Ends the page whatever its scripts are doing. */
  close(): Promise<void>
}

/** Encryption backed by the system's keychain; there is no plain fallback. */
export interface StringProtection {
  available(): Promise<boolean>
  encrypt(text: string): Promise<Uint8Array>
  decrypt(bytes: Uint8Array): Promise<string>
}

export interface Power {
  /** Keeps the application from being suspended until the returned function is called. */
  blockSuspension(reason: string): () => void
  onSuspend(listener: () => void): Unsubscribe
  onResume(listener: () => void): Unsubscribe
}

export interface UpdateClient {
  /** A build that carries update settings; others never ask the feed. */
  readonly supported: boolean
  check(feedUrl: string): Promise<{ available: boolean; version?: string }>
  download(): Promise<void>
  quitAndInstall(): void
}

export interface MenuItem {
  label?: string
  accelerator?: string
  role?: MenuRole
  separator?: true
  submenu?: MenuItem[]
  click?: () => void
}
export type MenuRole =
  | 'about'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'showAll'
  | 'quit'
  | 'close'
  | 'editMenu'
  | 'windowMenu'
  | 'help'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'toggleFullScreen'

/** Installed before the first window is created. */
export interface MenuHost {
  setAbout(about: { name: string; version: string; website: string }): void
  install(menu: MenuItem[]): void
}

export interface FileFilter {
  name: string
  extensions: string[]
}

export interface Dialogs {
  message(options: {
    kind: 'info' | 'warning'
    message: string
    buttons: string[]
    window?: DesktopWindow
  }): Promise<number>
  save(options: { title: string; defaultName: string; filters: FileFilter[] }): Promise<string | null>
  open(options: {
    title: string
    button?: string
    kind: 'files' | 'folders'
    many?: boolean
    /** The folder that is open at first; the system's own choice when absent. */
    startAt?: string
    filters?: FileFilter[]
  }): Promise<string[]>
}

export interface Banners {
  supported(): boolean
  show(
    banner: { title: string; body: string; icon?: Uint8Array },
    on: { clicked(): void; failed(message: string): void },
  ): void
  /** Text on the dock icon; empty clears it. Does nothing where there is no dock. */
  setBadge(text: string): void
  openSettings(): Promise<void>
}

export interface SystemShell {
  colorMode(): ColorMode
  openExternal(url: string): Promise<void>
  openFolder(path: string): Promise<void>
  copyText(text: string): Promise<void>
  /** PNG bytes; false when they can't be read as a picture. */
  setDockIcon(png: Uint8Array): boolean
}
