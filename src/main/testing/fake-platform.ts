// A desktop in memory: everything the main process asks of the platform, with every event in the test's hands.
import type {
  BridgeEvent,
  DesktopPlatform,
  DesktopWindow,
  MenuItem,
  NavigationAttempt,
  SchemeRequest,
  WindowOptions,
} from '@quorvane/desktop-platform'

/** Listeners that a test can call; a platform event. */
function event<Args extends unknown[] = []>() {
  const listeners = new Set<(...args: Args) => void>()
  const subscribe = (listener: (...args: Args) => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }
  return {
    subscribe,
    emit(...args: Args) {
      for (const listener of [...listeners]) listener(...args)
    },
  }
}

export const RENDERER_FRAME: BridgeEvent = {
  senderFrame: { url: 'quorvane-app://app/index.html', parent: null },
}

export type FakeWindow = ReturnType<typeof fakeWindow>
export type FakePlatform = ReturnType<typeof fakePlatform>

export function fakeWindow(options: WindowOptions, log: string[], loadPage: () => Promise<void>) {
  const events = {
    readyToShow: event(),
    finishedLoading: event(),
    closed: event(),
    pageGone: event(),
    newWindow: event<[string]>(),
    mainFrame: event<[NavigationAttempt]>(),
    subFrame: event<[NavigationAttempt]>(),
  }
  const state = { destroyed: false, minimized: false, background: options.background, overlay: '' }
  const pushed: { channel: string; payload: unknown }[] = []
  const window: DesktopWindow = {
    load(url) {
      log.push(`load ${url}`)
      return loadPage()
    },
    show: shown => void log.push(shown?.focus === false ? 'show unfocused' : 'show'),
    restore() {
      state.minimized = false
      log.push('restore')
    },
    focus: () => void log.push('focus'),
    close() {
      state.destroyed = true
      events.closed.emit()
    },
    isDestroyed: () => state.destroyed,
    isMinimized: () => state.minimized,
    isLoading: () => false,
    setBackground(color) {
      state.background = color
    },
    setTitleBarOverlay(overlay) {
      state.overlay = overlay.symbolColor
    },
    runScript: async () => undefined as never,
    push: (channel, payload) => void pushed.push({ channel, payload }),
    onReadyToShow: events.readyToShow.subscribe,
    onFinishedLoading: events.finishedLoading.subscribe,
    onClosed: events.closed.subscribe,
    onPageGone: events.pageGone.subscribe,
    onNewWindow: events.newWindow.subscribe,
    onMainFrameNavigation: events.mainFrame.subscribe,
    onSubFrameNavigation: events.subFrame.subscribe,
  }
  return { ...window, events, state, pushed, log, options }
}

export function fakePlatform({
  userData,
  packaged = false,
  switches = {},
  loadPage = async () => {},
}: {
  userData: string
  packaged?: boolean
  switches?: Record<string, string>
  /** What happens while the window loads its page. */
  loadPage?: (platform: DesktopPlatform) => Promise<void>
}) {
  /** What the application did to its surroundings, in order. */
  const log: string[] = []
  const events = {
    secondInstance: event(),
    activate: event(),
    allWindowsClosed: event(),
    quitRequest: event<[{ hold(): void }]>(),
    suspend: event(),
    resume: event(),
  }
  const handlers = new Map<string, (event: BridgeEvent, ...args: unknown[]) => unknown>()
  const messages = new Map<string, (event: BridgeEvent, ...args: unknown[]) => void>()
  const schemes = new Map<string, (request: SchemeRequest) => Promise<Response>>()
  const windows: FakeWindow[] = []
  const blockers = new Set<symbol>()
  const menu: { items: MenuItem[] } = { items: [] }
  const keychain = { unlocked: true }
  const clipboard = { text: '' }
  const lock = { free: true }
  const banners: { title: string; body: string; clicked(): void; failed(message: string): void }[] = []

  const platform: DesktopPlatform = {
    app: {
      packaged,
      version: '1.2.3',
      name: '',
      paths: { userData, appData: `${userData}/app-data`, logs: `${userData}/logs` },
      switchValue: name => switches[name] ?? '',
      tryInstanceLock: () => lock.free,
      whenReady: async () => void log.push('ready'),
      quit() {
        let held = false
        events.quitRequest.emit({
          hold() {
            held = true
          },
        })
        log.push(held ? 'quit held' : 'quit')
      },
      exit: code => void log.push(`exit ${code}`),
      onSecondInstance: events.secondInstance.subscribe,
      onActivate: events.activate.subscribe,
      onAllWindowsClosed: events.allWindowsClosed.subscribe,
      onQuitRequest: events.quitRequest.subscribe,
    },
    schemes: {
      registerPrivileged: registered => void log.push(`schemes ${registered.map(s => s.scheme).join()}`),
      async handle(scheme, handler) {
        schemes.set(scheme, handler)
      },
    },
    bridge: {
      handle: (channel, handler) => void handlers.set(channel, handler),
      onMessage(channel, listener) {
        messages.set(channel, listener)
        return () => void messages.delete(channel)
      },
    },
    windows: {
      create(options) {
        const window = fakeWindow(options, log, () => loadPage(platform))
        log.push('window')
        windows.push(window)
        return window
      },
    },
    offscreen: {
      open: async () => {
        throw new Error('There are no offscreen pages here.')
      },
    },
    strings: {
      available: async () => keychain.unlocked,
      encrypt: async text => Buffer.from(text).reverse(),
      decrypt: async bytes => Buffer.from(bytes).reverse().toString(),
    },
    power: {
      blockSuspension() {
        const blocker = Symbol('blocker')
        blockers.add(blocker)
        return () => void blockers.delete(blocker)
      },
      onSuspend: events.suspend.subscribe,
      onResume: events.resume.subscribe,
    },
    updates: {
      supported: false,
      check: async () => ({ available: false }),
      download: async () => {},
      quitAndInstall: () => void log.push('install'),
    },
    menu: {
      setAbout: () => {},
      install(items) {
        menu.items = items
        log.push('menu')
      },
    },
    dialogs: { message: async () => 0, save: async () => null, open: async () => [] },
    banners: {
      supported: () => true,
      show: ({ title, body }, on) => void banners.push({ title, body, ...on }),
      setBadge: text => void log.push(`badge ${text}`),
      openSettings: async () => void log.push('notification settings'),
    },
    system: {
      colorMode: () => 'light',
      openExternal: async url => void log.push(`open ${url}`),
      openFolder: async folder => void log.push(`folder ${folder}`),
      async copyText(text) {
        clipboard.text = text
      },
      setDockIcon: () => true,
    },
  }

  async function invokeFrom<T = unknown>(sender: BridgeEvent, channel: string, ...args: unknown[]) {
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`No handler for ${channel}`)
    return (await handler(sender, ...args)) as T
  }

  return {
    platform,
    log,
    events,
    windows,
    banners,
    blockers,
    clipboard,
    keychain,
    lock,
    menu,
    schemes,
    handlers,
    messages,
    invokeFrom,
    /** A call through the bridge by the renderer's own page. */
    invoke: <T = unknown>(channel: string, ...args: unknown[]) =>
      invokeFrom<T>(RENDERER_FRAME, channel, ...args),
    send: (channel: string, value: unknown, sender = RENDERER_FRAME) =>
      messages.get(channel)?.(sender, value),
  }
}
