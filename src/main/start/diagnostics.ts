/*
 * Connects the diagnostics channels to the running application: the log file, the native runtime's
 * probe, recent runs read from the API, and a description of this device.
 */
import os from 'node:os'
import type { UpdateState } from '@shared/updates.ts'
import type { DesktopAuthService } from '../auth/sign-in.ts'
import { registerDiagnosticsIpc } from '../diagnostics/diagnostics-channels.ts'
import { readRecentRuns } from '../diagnostics/recent-runs.ts'
import type { Launch } from './application.ts'
import type { DeviceRunner } from './runner.ts'

export function offerDiagnostics(
  launch: Launch,
  {
    auth,
    runner,
    updateState,
  }: { auth: DesktopAuthService; runner: DeviceRunner; updateState(): UpdateState },
) {
  const { apiFetch, desktop, fileLog, gate, request, runtime } = launch
  registerDiagnosticsIpc({
    gate,
    system: desktop.system,
    fileLog,
    probe: runtime.probeNativeRuntime,
    // Passes the token's getter instead of a token, so a later sign-in needs no new registration.
    recentRuns: slug => readRecentRuns({ request, token: auth.getToken, fetch: apiFetch }, slug),
    // A function, so that runner status, settings and update state are read anew whenever a
    // description is asked for.
    device: () => ({
      ...request,
      platform: process.platform,
      osVersion: os.release(),
      arch: process.arch,
      deviceId: runner.deviceId,
      runnerStatus: runner.connection.status(),
      runnerBusy: runner.connection.isBusy(),
      keepAwake: runner.settings.read().keepAwake,
      updateState: updateState(),
      homeDir: os.homedir(),
    }),
  })
}
