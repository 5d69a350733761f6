import { existsSync } from 'node:fs'
import path from 'node:path'
import type { DesktopRunnerOptions, FilmStudio } from '@quorvane/native-runtime'
import type { DesktopAuthService } from '../auth/sign-in.ts'
import { registerDeviceIpc, registerRunnerStatusIpc } from '../runner/device-channels.ts'
import { readDeviceId } from '../runner/device-identity.ts'
import { openDeviceSettings } from '../runner/device-settings.ts'
import { createKeepAwake } from '../runner/keep-awake.ts'
import { createRunnerConnection, type StudioRuntime } from '../runner/runner-connection.ts'
import { createRunnerFilesystem } from '../runner/runner-filesystem.ts'
import type { WorkspaceCatalog } from '../security/workspace-catalog.ts'
import type { DesktopStorageScope } from '../storage/storage-scope.ts'
import type { ApplicationWindow } from '../window/application-window.ts'
import type { Launch } from './application.ts'

export type DeviceRunner = Awaited<ReturnType<typeof startRunner>>

/** Makes this device ready to work for the account; the first session change connects it. */
export async function startRunner(deps: {
  launch: Launch
  window: ApplicationWindow
  auth: DesktopAuthService
  catalog: WorkspaceCatalog
  scope: DesktopStorageScope
  forgetAccount(): void
  privateFolders: readonly string[]
  studio: StudioRuntime
  studioJobs: DesktopRunnerOptions['studio']
  films: FilmStudio
  publishVisualLanguage(workspaceSlug: string): void
}) {
  const { auth, catalog, launch, scope, window } = deps
  const { desktop, gate, runtime } = launch
  const { userData } = desktop.app.paths
  const deviceId = await readDeviceId(userData, launch.randomId)
  const settings = await openDeviceSettings(userData)

  const accountNow = () => auth.snapshot()?.user.id

  /** Finds the folders of one account; once another one is signed in, its runner finds none. */
  function workspaceFolders(account: string | undefined) {
    return async (workspaceId: string) => {
      // It may have been made in a browser since.
      if (!scope.catalog().some(({ id }) => id === workspaceId)) catalog.markStale()
      await catalog.refreshCatalog()
      if (accountNow() !== account) throw new Error('The account changed.')
      return scope.rootForId(workspaceId)
    }
  }

  const connection = createRunnerConnection({
    session: auth.snapshot,
    token: auth.getToken,
    studio: deps.studio,
    refreshCatalog: catalog.refreshCatalog,
    forgetAccount: deps.forgetAccount,
    start(sessionToken, onStatus) {
      const accountId = accountNow()
      const rootForWorkspace = workspaceFolders(accountId)
      return runtime.startDesktopRunner({
        apiUrl: launch.apiOrigin,
        fetch: launch.runnerFetch,
        sessionToken,
        deviceId,
        appVersion: desktop.app.version,
        onOperation: createRunnerFilesystem({
          rootForWorkspace,
          runFilesystemOperation: runtime.runFilesystemOperation,
        }),
        turnNotice: async ({ workspaceId, request }) =>
          runtime.staleFolderNotice(await rootForWorkspace(workspaceId), request.workingDirectory),
        capabilities: ['studio', 'video'],
        studio: deps.studioJobs,
        films: deps.films,
        ...(accountId && { agents: { accountId, rootForWorkspace, privateFolders: deps.privateFolders } }),
        onStatus,
      })
    },
    onConnected() {
      for (const { slug } of scope.catalog()) {
        if (existsSync(path.join(scope.workspaceRoot(slug), 'studio'))) deps.publishVisualLanguage(slug)
      }
    },
    onReport: report => window.push('runner:onStatus', report),
  })
  desktop.power.onSuspend(connection.suspend)
  desktop.power.onResume(connection.resume)
  registerRunnerStatusIpc(gate, connection)

  const keepAwake = createKeepAwake(desktop.power, () => connection.isAtWork() && settings.read().keepAwake)
  keepAwake.watch()
  registerDeviceIpc(gate, settings, keepAwake)
  return { connection, deviceId, keepAwake, settings }
}
