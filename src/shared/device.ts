/**
 * Plain data shapes for the device settings and the runner's status reports.
 */
export interface DeviceSettings {
  keepAwake: boolean
}

export type RunnerState = 'connected' | 'connecting' | 'update_required' | 'disconnected'

export interface RunnerReport {
  status: RunnerState
  detail?: string
}
