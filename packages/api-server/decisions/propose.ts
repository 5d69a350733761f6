import { randomUUID } from 'node:crypto'
import { type ActionDefinition, actionTitle, type StoredPayload } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import type { Services } from '../context.ts'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { decisionRouteOf, roomOf } from '../conversations/room.ts'
import { notify, settle } from '../notifications/notify.ts'
import { checked, Refusal } from '../refusal.ts'
import { actionHash } from '../store/canonical-json.ts'
import type { Store, Touch } from '../store/store.ts'
import { misleadingIn } from './misleading.ts'

interface Place {
  workspaceId: string
  missionId: string | null
  /** The Build that asks in its initiative's name, and is to hear the answer. */
  proposerId?: string
  /** The customer's case in which the founder asks for it. */
  caseId?: string
  /** The founder asked for it by a press that decides it too: nothing waits for them. */
  atOnce?: boolean
}

/**
 * Puts an action before the founder; nothing of it happens until this very payload is approved. Whoever proposes
 * hears at once what is wrong with it, not the founder who wants to approve it.
 */
export function propose<Payload extends z.ZodType>(
  { store, executors }: Pick<Services, 'store' | 'executors'>,
  touch: Touch,
  { workspaceId, missionId, proposerId, caseId, atOnce }: Place,
  definition: ActionDefinition<Payload>,
  given: z.input<Payload>,
): { id: string; actionHash: string } {
  const { type, risk, name } = definition
  if (!executors.has(type))
    throw new Refusal('PRECONDITION_FAILED', `This server cannot carry out ${name} yet, so none is proposed.`)
  const payload = checked(definition.payload, given) as StoredPayload
  const misleading = misleadingIn(payload)
  if (misleading)
    throw new Refusal(
      'BAD_REQUEST',
      `This holds characters that can’t be seen, or that turn the order of letters around: “${misleading}”. Write it without them.`,
    )
  const id = randomUUID()
  const hash = actionHash(payload)
  store.insert('actions', {
    id,
    workspace_id: workspaceId,
    mission_id: missionId,
    proposer_id: proposerId,
    case_id: caseId,
    type,
    risk,
    // In the order in which it was written, as the founder reads it.
    payload: JSON.stringify(payload),
    action_hash: hash,
    status: 'Pending',
    created_at: store.now().toISOString(),
  })
  touch({ workspaceId, entity: 'action', id, missionId })
  if (caseId) touch({ workspaceId, entity: 'case', id: caseId })
  if (atOnce) return { id, actionHash: hash }
  const conversation = missionId ? conversationById(store, missionId) : null
  if (conversation) touch({ workspaceId, entity: roomOf(conversation.kind).entity, id: missionId })
  const about = conversation && nameOf(conversation)
  notify(store, touch, workspaceId, {
    kind: 'approval_pending',
    title: actionTitle(type, payload, about),
    body: about ?? '',
    route: conversation ? decisionRouteOf(conversation, `?review=action-${id}`) : '/decisions',
    waitsFor: id,
  })
  return { id, actionHash: hash }
}

/**
 * What waits says anew what it is about, once that was changed. Whoever still has the earlier words on screen approves
 * nothing by them: they have another hash.
 */
export function restate(
  store: Store,
  touch: Touch,
  action: Waiting & { workspace_id: string },
  payload: object,
) {
  const { id, workspace_id: workspaceId, mission_id: missionId } = action
  store.run(
    'UPDATE actions SET payload = ?, action_hash = ?, failure = NULL WHERE id = ?',
    JSON.stringify(payload),
    actionHash(payload),
    id,
  )
  touch({ workspaceId, entity: 'action', id, missionId })
}

/** A newer proposal takes the place of one of its type that still waits. */
export function supersede(
  store: Store,
  touch: Touch,
  { workspaceId, missionId }: Place,
  { type }: ActionDefinition,
) {
  const older = store.all<Waiting>(
    `SELECT id, mission_id FROM actions WHERE mission_id = ? AND type = ? AND status = 'Pending'`,
    missionId,
    type,
  )
  replace(store, touch, workspaceId, older)
}

/** What waits for a case is void once the case has changed. */
export function supersedeOfCase(store: Store, touch: Touch, workspaceId: string, caseId: string) {
  const waiting = store.all<Waiting>(
    `SELECT id, mission_id FROM actions WHERE case_id = ? AND status = 'Pending'`,
    caseId,
  )
  replace(store, touch, workspaceId, waiting)
}

interface Waiting {
  id: string
  mission_id: string | null
}

/** `why` is told to whoever still decides on it. */
export function replace(store: Store, touch: Touch, workspaceId: string, older: Waiting[], why?: string) {
  for (const { id, mission_id: missionId } of older) {
    store.run(
      `UPDATE actions SET status = 'Superseded', result_summary = ?, decided_at = ? WHERE id = ?`,
      why ?? null,
      store.now().toISOString(),
      id,
    )
    touch({ workspaceId, entity: 'action', id, missionId })
  }
  settle(store, touch, workspaceId, ...older.map(action => action.id))
}
