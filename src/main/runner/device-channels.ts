import { z } from 'zod'
import type { DesktopGate } from '../security/gate.ts'
import type { openDeviceSettings } from './device-settings.ts'
import type { createKeepAwake } from './keep-awake.ts'
import type { RunnerConnection } from './runner-connection.ts'

export function registerRunnerStatusIpc(gate: DesktopGate, connection: RunnerConnection) {
  gate.handleDesktopIpc('runner:status', [], () => ({
    status: connection.status(),
    busy: connection.isBusy(),
  }))
}

export function registerDeviceIpc(
  gate: DesktopGate,
  settings: Awaited<ReturnType<typeof openDeviceSettings>>,
  keepAwake: ReturnType<typeof createKeepAwake>,
) {
  const onUnlessFalse = z.unknown().transform(value => value !== false)
  gate.handleDesktopIpc('device:settings', [], settings.read)
  gate.handleDesktopIpc('device:setKeepAwake', [onUnlessFalse], async value => {
    // The blocker follows the choice even when the file cannot be written.
    await settings.setKeepAwake(value).finally(keepAwake.apply)
    return settings.read()
  })
}
