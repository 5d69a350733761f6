// From the first line of the main script to a ready platform: the configuration is checked, the data folder
// chosen and the single-instance lock taken before any service exists.
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { AppLifecycle } from '@quorvane/desktop-platform'
import { installFileLog } from '../diagnostics/file-log.ts'
import { createDesktopGate } from '../security/gate.ts'
import { APP_PROTOCOL_REGISTRATION, WORKSPACE_PROTOCOL_REGISTRATION } from '../security/privileged-schemes.ts'
import { keptFor } from '../storage/kept-for.ts'
import { ApplicationWindow } from '../window/application-window.ts'
import type { Settings, Surroundings } from './application.ts'
import { acquireInstanceLock } from './instance-lock.ts'
import {
  chooseApiOrigin,
  chooseSmokeDirectory,
  chooseUserData,
  resolveDesktopAssetPaths,
} from './launch-settings.ts'

/** How long a relaunch waits for a process that is still draining, which takes five seconds at most. */
const RELAUNCH_WAIT_MS = 8000

export async function launch(surroundings: Surroundings): Promise<void> {
  const { app, schemes } = surroundings.platform
  const settings = prepare(surroundings)
  const window = new ApplicationWindow()
  const registerSchemes = () =>
    schemes.registerPrivileged([WORKSPACE_PROTOCOL_REGISTRATION, APP_PROTOCOL_REGISTRATION])

  if (settings.isDev) registerSchemes()
  if (!settings.hasWindow && !app.tryInstanceLock())
    console.info(
      '[desktop] Quorvane is already running: agents work for this start as soon as that one ends.',
    )
  const patience = settings.isDev ? RELAUNCH_WAIT_MS : 0
  const owned = await acquireInstanceLock(() => app.tryInstanceLock(), {
    waitMs: settings.hasWindow ? patience : Number.POSITIVE_INFINITY,
  })
  if (!owned) {
    console.info('[desktop] Quorvane is already running.')
    app.quit()
    return
  }
  if (!settings.isDev) registerSchemes()
  answerSecondLaunches(surroundings, window)

  let isQuitting = false
  app.onQuitRequest(() => {
    isQuitting = true
  })
  try {
    await app.whenReady()
    // The platform is starting its browser now: time enough to load everything else.
    const [{ startServices }, connections] = await Promise.all([
      import('./services.ts'),
      surroundings.loadConnections(),
    ])
    await startServices({ ...settings, ...connections }, window)
    if (settings.hasWindow) quitWithLastWindow(app, window)
  } catch (error) {
    // Whatever a start still wanted when it was called off is no failure.
    if (isQuitting) return
    console.error('[desktop] Startup failed.', error)
    if (settings.smokeDirectory) recordFailedSmoke(settings.smokeDirectory, error)
    app.exit(1)
  }
}

/** On macOS an application outlives its windows. */
function quitWithLastWindow(app: AppLifecycle, window: ApplicationWindow) {
  if (process.platform === 'darwin') return
  app.onAllWindowsClosed(() => app.quit())
  if (!window.current) app.quit()
}

function recordFailedSmoke(folder: string, error: unknown) {
  const startupFailed = error instanceof Error ? error.message : 'Unknown failure'
  mkdirSync(folder, { recursive: true })
  writeFileSync(path.join(folder, 'smoke-result.json'), JSON.stringify({ startupFailed }))
}

/** A relaunch that waits for the lock asks again and again; the window comes forward once for all of it. */
function answerSecondLaunches({ platform, now }: Surroundings, window: ApplicationWindow) {
  let lastAskedAt = Number.NEGATIVE_INFINITY
  platform.app.onSecondInstance(() => {
    const isNewLaunch = now() - lastAskedAt > 1000
    lastAskedAt = now()
    if (isNewLaunch) window.present()
  })
}

/** Fails before anything exists when this build is set up in a way that must not start. */
function prepare(surroundings: Surroundings): Settings {
  const { platform, loadConnections: _, ...others } = surroundings
  const { environment, mainScript } = others
  const { bridge, ...desktop } = platform
  const { app } = desktop
  const isDev = !app.packaged
  const assets = resolveDesktopAssetPaths(mainScript)
  const apiOrigin = chooseApiOrigin(isDev, environment.QUORVANE_API_URL)
  const smokeDirectory = chooseSmokeDirectory(app.switchValue('quorvane-smoke-test'))
  app.paths.userData = chooseUserData(app.paths, smokeDirectory)
  app.name = 'Quorvane'
  return {
    ...others,
    desktop,
    gate: createDesktopGate(bridge),
    isDev,
    apiOrigin,
    // The launcher names the key of the server that it started itself.
    keptFor: keptFor(apiOrigin, isDev && Boolean(environment.QUORVANE_SERVER_KEY)),
    request: { apiOrigin, appVersion: app.version },
    assets,
    smokeDirectory,
    fileLog: openFileLog(app.paths.logs, surroundings.console),
    developmentRenderer: (isDev && environment.QUORVANE_RENDERER_URL) || null,
  }
}

function openFileLog(folder: string, output: Console) {
  try {
    return installFileLog(folder, output)
  } catch {
    return null
  }
}
