import { approvePlanAction } from '@quorvane/operating-contracts'
import { nameOf } from '../conversations/conversation.ts'
import type { JsonObject } from '../records.ts'
import type { Store } from '../store/store.ts'
import type { ActionRow } from './action-row.ts'
import { type ExecutionRow, executionRecord } from './execution.ts'
import type { Executors } from './executor.ts'
import type { ActionRecord, LedgerAction } from './records.ts'

type QueuedRow = ActionRow & {
  title: string | null
  objective: string | null
  about_case: string | null
  case_title: string | null
}

export const pendingActions = (store: Store, workspaceId: string, executors?: Executors): ActionRecord[] =>
  store
    .all<QueuedRow>(
      `SELECT a.*, c.title, c.objective, s.id AS about_case, s.title AS case_title
       FROM actions a LEFT JOIN conversations c ON c.id = a.mission_id
         LEFT JOIN investigations i ON i.id = c.id LEFT JOIN cases s ON s.id = ifnull(a.case_id, i.case_id)
       WHERE a.workspace_id = ? AND a.status = 'Pending' ORDER BY a.rowid`,
      workspaceId,
    )
    .map(row => ({
      kind: 'action',
      id: row.id,
      type: row.type,
      actionHash: row.action_hash,
      payload: JSON.parse(row.payload) as JsonObject,
      risk: row.risk,
      missionId: row.mission_id,
      missionTitle: row.objective === null ? null : nameOf({ title: row.title, objective: row.objective }),
      caseId: row.about_case,
      caseTitle: row.case_title,
      createdAt: row.created_at,
      ...(row.type === approvePlanAction.type && { replaces: replacedPlans(store, row) }),
      executionEnabled: Boolean(executors?.has(row.type)),
      failure: row.failure,
    }))

const replacedPlans = (store: Store, { mission_id, type }: ActionRow): string[] =>
  store
    .all<{ id: string }>(
      `SELECT id FROM actions WHERE mission_id = ? AND type = ? AND status = 'Superseded'`,
      mission_id,
      type,
    )
    .map(({ id }) => id)

/** Every action of a conversation, the oldest first. */
export function ledgerOf(store: Store, missionId: string): LedgerAction[] {
  const executions = new Map(
    store
      .all<ExecutionRow>(
        'SELECT e.* FROM executions e JOIN actions a ON a.id = e.action_id WHERE a.mission_id = ?',
        missionId,
      )
      .map(row => [row.action_id, executionRecord(row)]),
  )
  return store
    .all<ActionRow>('SELECT * FROM actions WHERE mission_id = ? ORDER BY rowid', missionId)
    .map(row => ({
      id: row.id,
      kind: row.type,
      payload: JSON.parse(row.payload) as JsonObject,
      status: row.status,
      operationExecution: executions.get(row.id) ?? null,
      createdAt: row.created_at,
      decidedAt: row.decided_at,
      rejectionReason: row.rejection_reason,
      resultSummary: row.result_summary,
    }))
}
