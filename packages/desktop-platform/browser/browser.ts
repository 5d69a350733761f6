// The installed Chromium as one child process: it shows the window and draws all offscreen pages. It lives and dies
// with this process: it ends itself when the debugging pipe closes, whatever closed it.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readlinkSync, rmSync } from 'node:fs'
import path from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { DevToolsPipe, type DevToolsSession } from './devtools.ts'
import { quietProfile } from './quiet-profile.ts'

export interface BrowserSettings {
  program: string
  profile: string
  headless: boolean
  /** Port of our proxy and the digest of the key that it shows. */
  proxyPort: number
  pin: string
  /** What the window shows until the application's page is there. */
  firstPage: string
  size: { width: number; height: number; x?: number; y?: number; maximized?: boolean }
  debugPort?: string
}

export interface Browser {
  readonly pipe: DevToolsPipe
  readonly devtools: DevToolsSession
  readonly settings: BrowserSettings
  onClosed(listener: () => void): void
  close(): Promise<void>
}

const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--noerrdialogs',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-component-extensions-with-background-pages',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-breakpad',
  '--disable-sync',
  '--disable-search-engine-choice-screen',
  `--disable-features=${[
    'Translate',
    'MediaRouter',
    'OptimizationHints',
    'AutofillServerCommunication',
    'GlobalMediaControls',
    // Every browser context is a window of its own to Chromium, which would load these parts of its address bar, and
    // a process in reserve, for each offscreen page: half of the page's cost.
    'WebUIOmniboxPopup',
    'WebUIOmniboxAimPopup',
    'WebUIOmniboxFullPopup',
    'PreloadTopChromeWebUI',
    'SpareRendererForSitePerProcess',
  ]}`,
  '--metrics-recording-only',
  '--no-service-autorun',
  // Linux desktops put windows of one class under one icon: this one would stand under that of the founder's browser.
  '--class=Quorvane',
  // Without it a bar across the window warns of the flags that this file needs.
  '--test-type',
  // Nothing of ours is kept in the browser's own password store, so it need not ask for the keychain.
  '--password-store=basic',
  '--use-mock-keychain',
]

/** Offscreen pages and covered windows keep drawing at full speed. */
const AWAKE = [
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
]

function argumentsOf(settings: BrowserSettings): string[] {
  const { width, height, x, y, maximized } = settings.size
  return [
    ...QUIET,
    ...AWAKE,
    `--user-data-dir=${settings.profile}`,
    '--remote-debugging-pipe',
    ...(settings.debugPort ? [`--remote-debugging-port=${settings.debugPort}`] : []),
    `--proxy-server=http://127.0.0.1:${settings.proxyPort}`,
    '--proxy-bypass-list=<-loopback>',
    `--ignore-certificate-errors-spki-list=${settings.pin}`,
    // Name look-ups and calls between browsers would go around the proxy.
    '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1',
    '--webrtc-ip-handling-policy=disable_non_proxied_udp',
    `--window-size=${width},${height}`,
    ...(x === undefined || y === undefined ? [] : [`--window-position=${x},${y}`]),
    ...(maximized ? ['--start-maximized'] : []),
    // Chromium refuses its own sandbox to the superuser.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...(settings.headless
      ? // Otherwise its screen is smaller than the window, which is then cut to it.
        ['--headless', `--screen-info={${width}x${height}}`, '--hide-scrollbars', settings.firstPage]
      : [`--app=${settings.firstPage}`]),
  ]
}

const TRIES = 40

export async function openBrowser(settings: BrowserSettings): Promise<Browser> {
  mkdirSync(settings.profile, { recursive: true, mode: 0o700 })
  quietProfile(settings.profile)
  for (let attempt = 1; ; attempt++) {
    forgetDeadOwner(settings.profile)
    const browser = await start(settings)
    if (browser) return browser
    // A browser that a killed run left behind still holds the profile for a moment.
    if (attempt === TRIES)
      throw new Error('The browser could not be started. Close it everywhere and try again.')
    await sleep(150)
  }
}

/** The profile lock names machine and process; a lock of a dead process under an old machine name never expires. */
function forgetDeadOwner(profile: string): void {
  const lock = path.join(profile, 'SingletonLock')
  try {
    process.kill(Number(/\d+$/.exec(readlinkSync(lock))?.[0]), 0)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ESRCH') rmSync(lock, { force: true })
  }
}

/** Chromium's own: the profile belongs to another process. One that shows windows hands over to that, and ends well. */
const HELD_PROFILE = [0, 21]
/** A display may take the call and say nothing. */
const WINDOW_PATIENCE_MS = 30_000

/** None while another browser holds the profile. */
async function start(settings: BrowserSettings): Promise<Browser | null> {
  const child = spawn(settings.program, argumentsOf(settings), {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  })
  const exited = new Promise<number | null>((done, failed) => {
    child.once('exit', done)
    child.once('error', failed)
  })
  const tooLate = settings.headless ? undefined : setTimeout(() => child.kill('SIGKILL'), WINDOW_PATIENCE_MS)
  const closed = new Set<() => void>()
  const pipe = new DevToolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable, () => {
    for (const listener of closed) listener()
  })
  const started = await Promise.race([
    pipe.browser.send('Browser.getVersion').then(
      () => true,
      () => false,
    ),
    exited.then(() => false),
  ]).finally(() => clearTimeout(tooLate))
  if (!started) {
    if (HELD_PROFILE.includes((await exited) ?? 1)) return null
    throw notStarted(settings)
  }
  return {
    pipe,
    devtools: pipe.browser,
    settings,
    onClosed: listener => closed.add(listener),
    async close() {
      pipe.browser.tell('Browser.close')
      const late = setTimeout(() => child.kill('SIGKILL'), 2000)
      await exited
      clearTimeout(late)
    },
  }
}

function notStarted({ headless, program }: BrowserSettings): Error {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  const display = process.platform === 'linux' && !headless && (DISPLAY || WAYLAND_DISPLAY)
  const error = new Error(
    display
      ? `No window can open on the display ${display}. Start ${program} in a terminal to see why.`
      : // The design studio hides paths, and would hide what this is about.
        `${path.basename(program)} ends as soon as it is started. Start it in a terminal to see why.`,
  )
  // Founders read it in their terminal, and nothing here is at fault.
  delete error.stack
  return error
}

/** A browser that runs already opens the window for a second launch with its profile. */
export async function openAnotherWindow({ devtools, settings, onClosed }: Browser): Promise<void> {
  if (settings.headless) {
    await devtools.send('Target.createTarget', { url: settings.firstPage, newWindow: true })
    return
  }
  const args = argumentsOf(settings).filter(argument => !argument.startsWith('--remote-debugging'))
  const launch = spawn(settings.program, args, { stdio: 'ignore' })
  await once(launch, 'spawn')
  // Had the running one just left, this launch would become a browser of its own.
  onClosed(() => launch.kill())
}
