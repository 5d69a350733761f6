import { randomUUID } from 'node:crypto'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { notify } from '../notifications/notify.ts'
import type { JsonObject } from '../records.ts'
import type { Store, Touch } from '../store/store.ts'
import { actionHash, canonicalJson } from './action-hash.ts'
import { actionName } from './action-names.ts'
import { canExecute, requirePayload } from './execute-action.ts'
import type { ActionRecord, ActionStatus, ActionType, LedgerAction, Risk } from './records.ts'

export interface ActionRow {
  id: string
  workspace_id: string
  mission_id: string | null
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

export interface Proposal {
  type: ActionType
  risk: Risk
  payload: JsonObject
}

/** Puts an action before the founder; nothing of it happens until this very payload is approved. */
export function propose(
  store: Store,
  touch: Touch,
  workspaceId: string,
  missionId: string | null,
  { type, risk, payload }: Proposal,
): string {
  requirePayload(type, payload)
  const id = randomUUID()
  const text = canonicalJson(payload)
  store.insert('actions', {
    id,
    workspace_id: workspaceId,
    mission_id: missionId,
    type,
    risk,
    payload: text,
    action_hash: actionHash(payload),
    status: 'Pending',
    created_at: store.now().toISOString(),
  })
  touch({ workspaceId, entity: 'action', id, missionId })
  if (missionId) touch({ workspaceId, entity: 'mission', id: missionId })
  notify(store, touch, workspaceId, {
    kind: 'approval_pending',
    title: `Decide on ${actionName(type)}`,
    body: missionId ? nameOf(conversationById(store, missionId)) : '',
    route: missionId ? `/initiatives/${missionId}?review=action-${id}` : '/decisions',
    waitsFor: id,
  })
  return id
}

type QueuedRow = ActionRow & { title: string | null; objective: string | null }

export const pendingActions = (store: Store, workspaceId: string): ActionRecord[] =>
  store
    .all<QueuedRow>(
      `SELECT a.*, c.title, c.objective FROM actions a LEFT JOIN conversations c ON c.id = a.mission_id
       WHERE a.workspace_id = ? AND a.status = 'Pending' ORDER BY a.created_at, a.rowid`,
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
      createdAt: row.created_at,
      executionEnabled: canExecute(row.type),
      failure: row.failure,
    }))

/** Every action of a conversation, the oldest first. */
export const ledgerOf = (store: Store, missionId: string): LedgerAction[] =>
  store
    .all<ActionRow>('SELECT * FROM actions WHERE mission_id = ? ORDER BY created_at, rowid', missionId)
    .map(row => ({
      id: row.id,
      kind: row.type,
      payload: JSON.parse(row.payload) as JsonObject,
      status: row.status,
      operationExecution: null,
      createdAt: row.created_at,
      decidedAt: row.decided_at,
      rejectionReason: row.rejection_reason,
      resultSummary: row.result_summary,
    }))
