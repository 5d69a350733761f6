import type { ActionStatus, ActionType, Risk } from './records.ts'

/** The reason on record of what the founder took back, such as a post, which says nothing of its words or film. */
export const CANCELLED = 'Cancelled.'
/** The same of a post that they were too late for: they are told to write the next one themselves. */
export const CANCELLED_LATE = 'Cancelled, since its time had passed.'

export interface ActionRow {
  id: string
  workspace_id: string
  mission_id: string | null
  /** The Build that asked for it in its initiative's name. */
  proposer_id: string | null
  case_id: string | null
  type: ActionType
  risk: Risk
  payload: string
  action_hash: string
  status: ActionStatus
  failure: string | null
  rejection_reason: string | null
  result_summary: string | null
  created_at: string
  decided_at: string | null
}
