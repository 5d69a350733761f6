import { randomUUID } from 'node:crypto'
import { type ActionDefinition, actionTitle, type StoredPayload } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import type { Services } from '../context.ts'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { decisionRouteOf, roomOf } from '../conversations/rooms.ts'
import { notify, settle } from '../notifications/notify.ts'
import { checked, Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { actionHash, canonicalJson } from './action-hash.ts'

interface Place {
  workspaceId: string
  missionId: string | null
}

/**
 * Puts an action before the founder; nothing of it happens until this very payload is approved. Whoever proposes
 * hears at once what is wrong with it, not the founder who wants to approve it.
 */
export function propose<Payload extends z.ZodType>(
  { store, executors }: Pick<Services, 'store' | 'executors'>,
  touch: Touch,
  { workspaceId, missionId }: Place,
  definition: ActionDefinition<Payload>,
  given: z.input<Payload>,
): { id: string; actionHash: string } {
  const { type, risk, name } = definition
  if (!executors.has(type))
    throw new Refusal('PRECONDITION_FAILED', `This server cannot carry out ${name} yet, so none is proposed.`)
  const payload = checked(definition.payload, given) as StoredPayload
  const id = randomUUID()
  const hash = actionHash(payload)
  store.insert('actions', {
    id,
    workspace_id: workspaceId,
    mission_id: missionId,
    type,
    risk,
    payload: canonicalJson(payload),
    action_hash: hash,
    status: 'Pending',
    created_at: store.now().toISOString(),
  })
  touch({ workspaceId, entity: 'action', id, missionId })
  const conversation = missionId ? conversationById(store, missionId) : null
  if (conversation) touch({ workspaceId, entity: roomOf(conversation.kind).entity, id: missionId })
  const mission = conversation && nameOf(conversation)
  notify(store, touch, workspaceId, {
    kind: 'approval_pending',
    title: actionTitle(type, payload, mission),
    body: mission ?? '',
    route: conversation ? decisionRouteOf(conversation, `?review=action-${id}`) : '/decisions',
    waitsFor: id,
  })
  return { id, actionHash: hash }
}

/** A newer proposal takes the place of one of its type that still waits. */
export function supersede(
  store: Store,
  touch: Touch,
  { workspaceId, missionId }: Place,
  { type }: ActionDefinition,
) {
  const older = store.all<{ id: string }>(
    `SELECT id FROM actions WHERE mission_id = ? AND type = ? AND status = 'Pending'`,
    missionId,
    type,
  )
  for (const { id } of older) {
    store.run(
      `UPDATE actions SET status = 'Superseded', decided_at = ? WHERE id = ?`,
      store.now().toISOString(),
      id,
    )
    touch({ workspaceId, entity: 'action', id, missionId })
  }
  settle(store, touch, workspaceId, ...older.map(action => action.id))
}
