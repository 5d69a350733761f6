import type { ActionStatus, ActionType, Risk } from './records.ts'

/**
 * What “Rejected” stands for. Only what the founder turned down is to be better. What they took back, such as a post, may be
 * good as it is, and what isn't needed waited in an initiative that was closed.
 */
export type Ending = 'turned down' | 'taken back' | 'not needed'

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
  /** Null unless it is “Rejected”. */
  ending: Ending | null
  failure: string | null
  rejection_reason: string | null
  result_summary: string | null
  created_at: string
  decided_at: string | null
}
