// The composition root: every service of the main process is made here, in the order in which they rely on
// each other, and the window comes last.
import path from 'node:path'
import { followBrowserSignIn } from '../auth/browser-sign-in.ts'
import { registerDesktopAuthIpc } from '../auth/sign-in-channels.ts'
import { UPDATE_URL } from '../build-settings.ts'
import { configureCodebaseStorage } from '../company/codebase-storage.ts'
import { registerCompanyIpc } from '../company/company-channels.ts'
import { installApplicationMenu } from '../menu/application-menu.ts'
import { registerNotificationsIpc } from '../notifications/notifications.ts'
import { createVisualLanguageUpload } from '../runner/visual-language.ts'
import { DesktopStorageScope } from '../storage/storage-scope.ts'
import { createScopedStudioServices } from '../storage/studio-services.ts'
import { buildWorkspaceStudio } from '../storage/workspace-studio.ts'
import { createDesktopStudioJobs } from '../studio/design-jobs.ts'
import { createLiveStudio } from '../studio/live-studio.ts'
import { createOpenTurns } from '../studio/open-turns.ts'
import { registerStudioIpc } from '../studio/studio-channels.ts'
import { desktopStudioHost } from '../studio/studio-host.ts'
import { guardWorkspaceFrameNavigation, registerWorkspaceProtocol } from '../studio/studio-scheme.ts'
import { createAppProtocolHandler } from '../transport/app-scheme.ts'
import { registerDesktopUpdates } from '../updates/updates.ts'
import { createFilmStudio } from '../video/film-studio.ts'
import type { ApplicationWindow } from '../window/application-window.ts'
import { createWindow, followTheme } from '../window/create-window.ts'
import { initializeDesktopIcon } from '../window/icon.ts'
import { authorizeAccount, openModelKeys, openSignIn } from './account.ts'
import type { Launch } from './application.ts'
import { offerDiagnostics } from './diagnostics.ts'
import { restoreLoginShellPath } from './login-shell-path.ts'
import { privateFoldersOf } from './private-folders.ts'
import { installQuitDrain } from './quit-drain.ts'
import { startRunner } from './runner.ts'
import { createSessionRule } from './session-rule.ts'
import { publishWorkspaceThemes } from './workspace-themes.ts'

export async function startServices(launch: Launch, window: ApplicationWindow): Promise<void> {
  const { apiFetch, apiOrigin, assets, desktop, developmentRenderer, gate, isDev, now, request } = launch
  const { keptFor, smokeDirectory } = launch
  const { userData } = desktop.app.paths

  if (!smokeDirectory) await restoreLoginShellPath(launch.environment)
  const icon = await initializeDesktopIcon(assets.resources, desktop.system)
  gate.configureIpcBoundary(developmentRenderer)

  const scope = new DesktopStorageScope(userData, keptFor)
  const getCodebaseStore = configureCodebaseStorage(userData, slug => scope.workspaceRoot(slug))
  const host = desktopStudioHost(desktop, isDev, getCodebaseStore)
  let publishVisualLanguage = (_workspaceSlug: string) => {}
  const studioServices = createScopedStudioServices(scope, workspace =>
    buildWorkspaceStudio(workspace, { host, onThemeWritten: slug => publishVisualLanguage(slug) }),
  )

  let isAtWork = () => false
  const auth = await openSignIn(launch, () => isAtWork())
  openModelKeys(launch, auth)
  const catalog = authorizeAccount(launch, auth, scope)
  const forgetAccount = () => {
    scope.clear()
    studioServices.clear()
    catalog.forget()
  }

  const storeFor = (projectId: string) => studioServices.resolve({ projectId }).workspaceStore
  await registerWorkspaceProtocol(desktop.schemes, storeFor)
  publishVisualLanguage = publishWorkspaceThemes({
    servicesFor: studioServices.forWorkspace,
    upload: createVisualLanguageUpload({ request, token: auth.getToken, fetch: apiFetch }),
  })
  const privateFolders = privateFoldersOf(userData, launch.environment)
  const studio = createLiveStudio({
    ...launch.runtime,
    codexSandbox: (cli, environment, folder) =>
      launch.runtime.codexSandbox(cli, environment, folder, privateFolders),
  })
  const turns = createOpenTurns()
  const studioJobs = createDesktopStudioJobs({
    privateFolders,
    turns,
    window,
    runtime: launch.runtime,
    live: studio,
    services: studioServices.forWorkspace,
    apiOrigin,
    sessionToken: auth.getToken,
    fetch: launch.runnerFetch,
  })
  registerStudioIpc(gate, {
    live: studio,
    handoffSchema: launch.runtime.previousHandoffSchema,
    resolve: studioServices.resolve,
    turns,
    window,
    onImported: publishVisualLanguage,
  })
  registerCompanyIpc(gate, desktop.dialogs, getCodebaseStore, folder =>
    launch.runtime.privateFolderNotice(folder, privateFolders),
  )

  registerDesktopAuthIpc(gate, auth, window)
  const appScheme = createAppProtocolHandler({
    ...request,
    rendererFolder: path.dirname(assets.rendererPage),
    developmentOrigin: developmentRenderer && new URL(developmentRenderer).origin,
    getToken: auth.getToken,
    fetch: apiFetch,
    onMutation: catalog.markStale,
  })
  await desktop.schemes.handle('quorvane-app', appScheme)
  registerNotificationsIpc(gate, desktop.banners, window, process.platform === 'darwin' ? undefined : icon)

  const runner = await startRunner({
    launch,
    window,
    auth,
    catalog,
    scope,
    forgetAccount,
    privateFolders,
    studio,
    studioJobs,
    films: createFilmStudio(desktop.offscreen, assets.videoScript),
    publishVisualLanguage,
  })
  isAtWork = runner.connection.isBusy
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
    appVersion: request.appVersion,
    window,
    mayInstall: () => !isAtWork(),
    now,
  })
  const stopUpdates = updates.start()
  offerDiagnostics(launch, { auth, runner, updateState: updates.state })
  installApplicationMenu({
    isDev,
    appVersion: request.appVersion,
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

  if (!launch.hasWindow) {
    // A founder who starts it again at a display gets the window, unless agents are at work.
    desktop.app.onSecondInstance(() => {
      if (!runner.connection.isBusy()) desktop.app.quit()
    })
    return followBrowserSignIn({ apiOrigin, auth, fetch: apiFetch })
  }

  followTheme(gate, window)
  const openWindow = () => {
    const opened = createWindow({
      desktop,
      bridgeScript: assets.bridgeScript,
      apiOrigin,
      developmentRenderer,
      shown: smokeDirectory ? 'never' : isDev ? 'unfocused' : 'focused',
      guardSubFrame: attempt => guardWorkspaceFrameNavigation(attempt, storeFor),
    })
    window.current = opened.window
    return opened
  }
  const first = openWindow()
  await first.loaded
  if (smokeDirectory) {
    const { runPackagedSmoke } = await import('../smoke/smoke-test.ts')
    const { rendererPage } = assets
    await runPackagedSmoke({ window: first.window, app: desktop.app, userData, rendererPage })
    return
  }
  desktop.app.onActivate(() => {
    if (!window.current) openWindow().loaded.catch(reportUnopened)
  })
}

const reportUnopened = (error: unknown) => console.error('[desktop] The window could not be opened.', error)
