import { type ChildProcess, spawn } from 'node:child_process'
import { type AddressInfo, createServer } from 'node:net'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type Page } from 'playwright-core'
import { PAGE_PATIENCE_MS } from './plain-browser.ts'

/** The built application as a process of its own, with its data in the given home. */
export function spawnApplication(home: string, apiUrl: string, environment: Record<string, string> = {}) {
  const { XDG_CONFIG_HOME: _, ...inherited } = process.env
  return spawn(process.execPath, ['dist/main/main.js'], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...inherited, HOME: home, QUORVANE_HEADLESS: '1', QUORVANE_API_URL: apiUrl, ...environment },
  })
}

/** `npm start` on a machine without a display, with all its data in the given home, and what it says. */
export function startWithoutDisplay(home: string, port: number, environment: Record<string, string> = {}) {
  const { DISPLAY, WAYLAND_DISPLAY, QUORVANE_HEADLESS, XDG_CONFIG_HOME, ...inherited } = process.env
  const own = { HOME: home, QUORVANE_DATA: path.join(home, 'server'), QUORVANE_PORT: String(port) }
  const launcher = spawn(process.execPath, ['scripts/start.mjs'], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...inherited, ...own, ...environment },
  })
  const says = { text: '' }
  for (const stream of [launcher.stdout, launcher.stderr])
    stream.on('data', piece => {
      says.text += piece
    })
  return { launcher, says }
}

export const ended = (application: ChildProcess) =>
  new Promise<number | null>(done => {
    if (application.exitCode !== null || application.signalCode !== null) done(application.exitCode)
    else application.once('exit', done)
  })

export const freePort = () =>
  new Promise<number>(done => {
    const probe = createServer().listen(0, '127.0.0.1', () => {
      const { port } = probe.address() as AddressInfo
      probe.close(() => done(port))
    })
  })

/** Starts the application and finds the page in its window. */
export async function openApplication(
  home: string,
  apiUrl: string,
  environment: Record<string, string> = {},
) {
  const port = await freePort()
  const application = spawnApplication(home, apiUrl, { ...environment, QUORVANE_DEBUG_PORT: String(port) })
  return { application, page: await findPage(application, port) }
}

/** The page in the window of an application that a tool may drive at this port. */
export async function findPage(application: ChildProcess, port: number): Promise<Page> {
  while (application.exitCode === null) {
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => null)
    for (; browser?.isConnected(); await wait(20)) {
      const page = browser
        .contexts()[0]
        ?.pages()
        .find((one: Page) => one.url().includes('quorvane-app'))
      page?.setDefaultTimeout(PAGE_PATIENCE_MS)
      if (page) return page
    }
    await wait(20)
  }
  throw new Error('The application ended before its window opened.')
}
