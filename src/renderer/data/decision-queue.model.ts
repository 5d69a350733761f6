import type { ActionRecord, ActionType, DesignReviewRow, Risk } from '@quorvane/api-server'
import {
  type Action,
  actionDetail,
  actionEffect,
  actionTitle,
  readAction,
} from '@quorvane/operating-contracts'
import { age, isoTime } from './times.ts'

export type RiskLabel = 'HIGH' | 'MED' | 'LOW'

export const RISK_LABEL: ReadonlyMap<string, RiskLabel> = new Map([
  ['Spend', 'HIGH'],
  ['Critical', 'HIGH'],
  ['Authorize', 'MED'],
  ['Write', 'MED'],
  ['Draft', 'LOW'],
  ['Read', 'LOW'],
])

export interface QueueItem {
  id: string
  type: ActionType
  actionHash: string
  /** What is approved, for whoever shows or decides it. */
  action: Action
  /** The same as it is stored. */
  payload: ActionRecord['payload']
  kind: 'permission' | 'proposal'
  risk: Risk
  title: string
  detail: string
  /** What an approval does, in one plain sentence. */
  effect: string | null
  missionId: string | null
  missionTitle: string | null
  /** The earlier proposals whose place it took. */
  replaces: string[]
  /** An age such as "4h". */
  requestedAt: string
  riskLabel: RiskLabel
  executionEnabled: boolean
  blockedBy: string | null
  /** Why it didn't happen although the founder approved it. */
  failure: string | null
}

/** An approval must name what it covers. */
export const UNIDENTIFIED = 'This proposal doesn’t say what exactly it covers, so it can’t be approved.'
const BLOCKED = 'Business operation execution is paused or this proposal is unavailable.'

function blockerOf({ type, actionHash, executionEnabled }: ActionRecord, action: Action): string | null {
  if (type === 'execute_workspace_mcp') return action.type === type && executionEnabled ? null : BLOCKED
  return actionHash ? null : UNIDENTIFIED
}

export function mapQueueItem(row: ActionRecord): QueueItem {
  const { id, type, payload, risk, missionId, missionTitle, executionEnabled, failure } = row
  const action = readAction(type, payload)
  return {
    id,
    type,
    actionHash: row.actionHash ?? '',
    action,
    payload,
    kind: risk === 'Authorize' ? 'permission' : 'proposal',
    risk,
    title: actionTitle(type, payload, missionTitle),
    detail: actionDetail(type, payload),
    effect: actionEffect(action),
    missionId,
    missionTitle,
    replaces: row.replaces ?? [],
    requestedAt: age(row.createdAt),
    riskLabel: RISK_LABEL.get(risk) ?? 'HIGH',
    executionEnabled,
    blockedBy: blockerOf(row, action),
    failure,
  }
}

export type QueueDesign = Omit<DesignReviewRow, 'kind'>

export const mapQueueDesign = ({ kind: _, ...design }: DesignReviewRow): QueueDesign => ({
  ...design,
  createdAt: isoTime(design.createdAt),
})
