import type { Engine, RunStatus } from '../records.ts'

/** One turn of an agent. */
export interface RunRow {
  id: string
  workspace_id: string
  conversation_id: string
  engine: Engine
  model: string
  trigger_source: string | null
  status: RunStatus
  exit_reason: string | null
  error: string | null
  device_id: string | null
  /** What the turn was given, and what it used, as JSON. */
  receipt: string
  tokens: string | null
  created_at: string
  finished_at: string | null
  /** Its agent said that it can't go on without the founder's words. */
  waits_for_reply: 0 | 1
}

/** Why a turn never began: its working folder is not on the device. */
export const FOLDER_GONE = 'folder-gone'
/** Its agent tool serves nobody for now: it is out of its limit, signed out, offline or not there. */
export const TOOL_AWAY = 'tool-away'
/** The device that had it was closed, asleep or lost, or none was there to take it. */
export const DEVICE_GONE = 'device-gone'
export type FailureReason = typeof FOLDER_GONE | typeof TOOL_AWAY | typeof DEVICE_GONE

export type TurnEnd =
  | { status: 'Completed' }
  | {
      status: 'Failed'
      /** What happened. */
      error: string
      reason?: FailureReason | undefined
      until?: string | undefined
      /** The founder must install, update or sign in to its agent tool first; the error says how. */
      needsSetUp?: boolean | undefined
      needsOtherModel?: boolean | undefined
      /** Its agent tool can't reach its service. */
      isOffline?: boolean | undefined
    }
  | { status: 'Stopped'; by: 'founder' | 'close' }
