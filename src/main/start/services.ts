// The composition root: every service of the main process is made here, in the order in which they rely on
// each other, and the window comes last.
import os from 'node:os'
import path from 'node:path'
import { createDeepSeekCredentials, modelKeyFile, registerModelKeyIpc } from '../auth/model-keys.ts'
import { createDesktopAuthService } from '../auth/sign-in.ts'
import { registerDesktopAuthIpc } from '../auth/sign-in-channels.ts'
import { UPDATE_URL } from '../build-settings.ts'
import { registerCompanyIpc } from '../company-channels.ts'
import { registerDiagnosticsIpc } from '../diagnostics/diagnostics-channels.ts'
import { readRecentRuns } from '../diagnostics/recent-runs.ts'
import { installApplicationMenu } from '../menu/application-menu.ts'
import { registerNotificationsIpc } from '../notifications/notifications.ts'
import { createVisualLanguageUpload } from '../runner/visual-language.ts'
import { createDesktopGate } from '../security/gate.ts'
import { createWorkspaceCatalog } from '../security/workspace-catalog.ts'
import { runPackagedSmoke } from '../smoke/smoke-test.ts'
import { createProtectedTokenStore } from '../storage/protected-token-store.ts'
import { DesktopStorageScope } from '../storage/storage-scope.ts'
import { createScopedStudioServices } from '../storage/studio-services.ts'
import { buildWorkspaceStudio } from '../storage/workspace-studio.ts'
import {
  desktopStudioHost,
  guardWorkspaceFrameNavigation,
  registerWorkspaceProtocol,
} from '../studio/index.ts'
import { createDesktopStudioJobs, registerStudioIpc } from '../studio-seams.ts'
import { createAppProtocolHandler } from '../transport/app-scheme.ts'
import { registerDesktopUpdates } from '../updates/updates.ts'
import type { ApplicationWindow } from '../window/application-window.ts'
import { createWindow, followTheme } from '../window/create-window.ts'
import { initializeDesktopIcon } from '../window/icon.ts'
import type { Launch } from './application.ts'
import { restoreLoginShellPath } from './login-shell-path.ts'
import { installQuitDrain } from './quit-drain.ts'
import { startRunner } from './runner.ts'
import { createSessionRule } from './session-rule.ts'
import { publishWorkspaceThemes } from './workspace-themes.ts'

export async function startServices(launch: Launch, window: ApplicationWindow): Promise<void> {
  const { apiFetch, apiOrigin, assets, developmentRenderer, now, runtime, smokeDirectory } = launch
  // Only the gate ever holds the raw bridge.
  const { bridge, ...desktop } = launch.platform
  const { userData } = desktop.app.paths
  const appVersion = desktop.app.version
  const request = { apiOrigin, appVersion }

  if (!smokeDirectory) await restoreLoginShellPath(launch.environment)
  const icon = await initializeDesktopIcon(assets.resources, desktop.system)
  const gate = createDesktopGate(bridge)
  gate.configureIpcBoundary(developmentRenderer)

  // Whose folders are whose.
  const scope = new DesktopStorageScope(userData, apiOrigin)
  const host = desktopStudioHost(desktop, launch.isDev)
  let publishVisualLanguage = (_workspaceSlug: string) => {}
  const studioServices = createScopedStudioServices(scope, workspace =>
    buildWorkspaceStudio(workspace, { host, onThemeWritten: slug => publishVisualLanguage(slug) }),
  )

  // Who is signed in.
  const tokenStore = (file: string, identity: string) =>
    createProtectedTokenStore(desktop.strings, file, identity)
  const auth = createDesktopAuthService({
    apiOrigin,
    store: tokenStore(path.join(userData, 'desktop-auth.bin'), apiOrigin),
    fetch: apiFetch,
  })
  await auth.initialize().catch(() => {
    console.warn('[desktop] Saved sign-in is unavailable; sign in again.')
  })
  const accountId = () => auth.snapshot()?.user.id ?? null

  const modelKeys = createDeepSeekCredentials({
    accountId,
    store(account) {
      const { file, identity } = modelKeyFile(userData, apiOrigin, account)
      return tokenStore(file, identity)
    },
    request: launch.fetch,
  })
  runtime.setDeepSeekKeyReader(modelKeys.read)
  registerModelKeyIpc(gate, modelKeys)

  const catalog = createWorkspaceCatalog({
    request,
    session: auth.snapshot,
    token: auth.getToken,
    fetch: apiFetch,
    scope,
    now,
  })
  gate.configureIpcAuthorization(catalog.refreshCatalog, accountId)
  const forgetAccount = () => {
    scope.clear()
    studioServices.clear()
    catalog.forget()
  }

  // The studio and the company's codebases.
  await registerWorkspaceProtocol(
    desktop.schemes,
    projectId => studioServices.resolve({ projectId }).workspaceStore,
  )
  publishVisualLanguage = publishWorkspaceThemes({
    servicesFor: studioServices.forWorkspace,
    upload: createVisualLanguageUpload({ request, token: auth.getToken, fetch: apiFetch }),
  })
  const studio = registerStudioIpc(gate, studioServices.resolve)
  registerCompanyIpc(gate, desktop.dialogs, scope)

  // What the window talks to.
  registerDesktopAuthIpc(gate, auth, window)
  const appScheme = createAppProtocolHandler({
    rendererFolder: path.dirname(assets.rendererPage),
    apiOrigin,
    appVersion,
    developmentOrigin: developmentRenderer && new URL(developmentRenderer).origin,
    getToken: auth.getToken,
    fetch: apiFetch,
    onMutation: catalog.markStale,
  })
  await desktop.schemes.handle('quorvane-app', appScheme)
  registerNotificationsIpc(gate, desktop.banners, window, process.platform === 'darwin' ? undefined : icon)
  followTheme(gate, window)

  const runner = await startRunner({
    launch,
    gate,
    window,
    auth,
    catalog,
    scope,
    forgetAccount,
    studio,
    studioJobs: createDesktopStudioJobs({ sessionToken: auth.getToken }),
    publishVisualLanguage,
  })
  auth.subscribe(
    createSessionRule({
      token: auth.getToken,
      abortSessionRequests: appScheme.abortSessionRequests,
      forgetAccount,
      connectRunner: runner.connection.connectRunner,
    }),
  )

  const updates = registerDesktopUpdates({
    gate,
    client: desktop.updates,
    feedUrl: UPDATE_URL,
    appVersion,
    window,
    mayInstall: () => !runner.connection.isBusy(),
    now,
  })
  const stopUpdates = updates.start()

  registerDiagnosticsIpc({
    gate,
    system: desktop.system,
    fileLog: launch.fileLog,
    probe: runtime.probeNativeRuntime,
    recentRuns: slug => readRecentRuns({ request, token: auth.getToken, fetch: apiFetch }, slug),
    device: () => ({
      appVersion,
      platform: process.platform,
      osVersion: os.release(),
      arch: process.arch,
      apiOrigin,
      deviceId: runner.deviceId,
      runnerStatus: runner.connection.status(),
      runnerBusy: runner.connection.isBusy(),
      keepAwake: runner.settings.read().keepAwake,
      updateState: updates.state(),
      homeDir: os.homedir(),
    }),
  })
  installApplicationMenu({
    isDev: launch.isDev,
    appVersion,
    desktop,
    window,
    checkForUpdates: updates.check,
  })

  installQuitDrain(desktop.app, () => {
    runner.keepAwake.stop()
    stopUpdates()
    appScheme.abortSessionRequests()
    return runner.connection.shutDown()
  })

  const openWindow = () => {
    window.current = createWindow({
      desktop,
      bridgeScript: assets.bridgeScript,
      apiOrigin,
      developmentRenderer,
      shown: smokeDirectory ? 'never' : launch.isDev ? 'unfocused' : 'focused',
      guardSubFrame: guardWorkspaceFrameNavigation,
    })
    return window.current
  }
  const first = openWindow()
  if (smokeDirectory) {
    await runPackagedSmoke({ window: first, app: desktop.app, userData, rendererPage: assets.rendererPage })
    return
  }
  desktop.app.onActivate(() => {
    if (!window.current) openWindow()
  })
}
