// The record of an approved action on its way outside. It is written with the approval, handed out once, and settled
// by the answer; where the answer got lost, by the founder.
import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import {
  actionTitle,
  type OperationExecution,
  type OperationExecutionState,
  operationExecutionStatus,
} from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { lookOften } from '../look-often.ts'
import { notify, settle as settleNews } from '../notifications/notify.ts'
import type { NotificationKind } from '../notifications/records.ts'
import { Refusal } from '../refusal.ts'
import { ownerOf } from '../store/owned.ts'
import { isStorageFault, type Store, type Touch } from '../store/store.ts'
import type { ActionRow } from './action-row.ts'
import { carryOut, UNANSWERED } from './carry-out.ts'
import type { Settlement } from './executor.ts'
import { tellConversation } from './tell-conversation.ts'

export interface ExecutionRow {
  id: string
  workspace_id: string
  action_id: string
  state: OperationExecutionState
  attempts: number
  summary: string
  outcome: string | null
  resolved_by: 'source' | 'founder' | null
  created_at: string
  updated_at: string
}

export const executionRecord = (row: ExecutionRow): OperationExecution => ({
  id: row.id,
  state: row.state,
  attempts: row.attempts,
  summary: row.summary,
  updatedAt: row.updated_at,
  outcome: row.outcome ? (JSON.parse(row.outcome) as OperationExecution['outcome']) : null,
  resolvedBy: row.resolved_by,
})

export function queueExecution(store: Store, action: ActionRow): string {
  const id = randomUUID()
  const at = store.now().toISOString()
  store.insert('executions', {
    id,
    workspace_id: action.workspace_id,
    action_id: action.id,
    state: 'queued',
    created_at: at,
    updated_at: at,
  })
  return id
}

/** Hands a queued execution out, once, and settles it by what comes back. */
export async function dispatch(services: Services, executionId: string): Promise<void> {
  const { store } = services
  const taken = store.write(() =>
    store.run(
      `UPDATE executions SET state = 'running', attempts = attempts + 1, updated_at = ?
       WHERE id = ? AND state = 'queued'`,
      store.now().toISOString(),
      executionId,
    ),
  )
  if (!taken) return
  const action = actionOf(store, executionId)
  const accountId = ownerOf(store, action.workspace_id)
  keepSettlement(services, executionId, await carryOut({ services, accountId, action, executionId }))
}

/** What came of executions whose record could not be written: nothing outside will tell it a second time. */
const unwritten = new WeakMap<Store, Map<string, Settlement>>()

/** Writes what came of it, or keeps it for the next look while no record can be written, as on a full disk. */
function keepSettlement(services: Services, executionId: string, settlement: Settlement) {
  const { store } = services
  const kept = unwritten.get(store) ?? new Map<string, Settlement>()
  unwritten.set(store, kept)
  kept.set(executionId, settlement)
  // Where own records can't follow what happened, the founder must look, since nobody will try again.
  for (const one of [settlement, UNANSWERED])
    try {
      store.write(touch => settle(services, touch, executionId, one, 'source'))
      kept.delete(executionId)
      return
    } catch (cause) {
      logged(cause)
      if (isStorageFault(cause)) return
    }
}

/** Ends an execution that is under way or unconfirmed; told again, the first time counts. */
export function settle(
  services: Services,
  touch: Touch,
  executionId: string,
  { state, summary, outcome }: Settlement,
  by: 'source' | 'founder',
): boolean {
  const { store } = services
  const at = store.now().toISOString()
  const changed = store.run(
    `UPDATE executions SET state = ?, summary = ?, outcome = ifnull(?, outcome), resolved_by = ?, updated_at = ?
     WHERE id = ? AND state IN (SELECT value FROM json_each(?))`,
    state,
    by === 'founder' ? '' : summary.slice(0, 2000),
    outcome ? JSON.stringify(outcome) : null,
    state === 'unconfirmed' ? null : by,
    at,
    executionId,
    JSON.stringify([
      ...(by === 'source' ? ['running'] : []),
      ...(state === 'unconfirmed' ? [] : ['unconfirmed']),
    ]),
  )
  if (!changed) return false
  const action = actionOf(store, executionId)
  store.run(
    'UPDATE actions SET status = ?, result_summary = ? WHERE id = ?',
    operationExecutionStatus(state).actionStatus,
    summary,
    action.id,
  )
  const { executor, payload } = outsideWork(services, action)
  if (payload?.success) {
    const accountId = ownerOf(store, action.workspace_id)
    executor?.settled?.({ services, accountId, action, touch }, payload.data, state)
  }
  const { label } = operationExecutionStatus(state)
  const agent = state === 'succeeded' && executor?.goesOn ? 'hears the outcome' : 'goes on'
  const text = state === 'failed' && executor?.again ? `${summary} ${executor.again}` : summary
  tellConversation(store, touch, action, { what: label, text, agent })
  settleNews(store, touch, action.workspace_id, executionId)
  const isTold =
    state === 'succeeded'
      ? executor?.tellsDone && !action.mission_id
      : !(state === 'unconfirmed' && executor?.asksLater)
  if (isTold && by === 'source') tellFounder(services, touch, executionId)
  return true
}

const KIND: Partial<Record<OperationExecutionState, NotificationKind>> = {
  succeeded: 'run_finished',
  failed: 'run_failed',
}

/** News of what was done or failed, or of what only the founder can find out. */
export function tellFounder(services: Services, touch: Touch, executionId: string) {
  const { store } = services
  const { state, summary } = store.get<ExecutionRow>('SELECT * FROM executions WHERE id = ?', executionId)!
  const action = actionOf(store, executionId)
  const { executor, payload } = outsideWork(services, action)
  const elsewhere = action.mission_id ? `/initiatives/${action.mission_id}` : '/decisions'
  const { label } = operationExecutionStatus(state)
  notify(store, touch, action.workspace_id, {
    kind: KIND[state] ?? 'approval_pending',
    title: `${label}: ${actionTitle(action.type, JSON.parse(action.payload), null)}`,
    body: summary,
    route: (payload?.success && executor?.place(payload.data, action)) || elsewhere,
    waitsFor: state === 'unconfirmed' ? executionId : undefined,
  })
}

/** Who carries an action out, and its words as they read them. */
function outsideWork({ executors }: Services, { type, payload }: ActionRow) {
  const known = executors.get(type)
  const executor = known && 'outside' in known ? known : null
  return { executor, payload: executor?.definition.payload.safeParse(JSON.parse(payload)) }
}

/** What was taken on can't be found there any more: whether it took effect is the founder's to find out. */
export function loseTrack(services: Services, touch: Touch, actionId: string, summary: string) {
  const { store } = services
  const known = store.get<{ id: string }>(
    `SELECT id FROM executions WHERE action_id = ? AND state = 'succeeded'`,
    actionId,
  )
  if (!known) return
  store.run(`UPDATE executions SET state = 'running' WHERE id = ?`, known.id)
  settle(services, touch, known.id, { state: 'unconfirmed', summary }, 'source')
}

/** It was found again, before the founder said anything. */
export function findAgain(services: Services, touch: Touch, actionId: string, settlement: Settlement) {
  const lost = services.store.get<{ id: string }>(
    `SELECT id FROM executions WHERE action_id = ? AND state = 'unconfirmed'`,
    actionId,
  )
  if (lost) settle(services, touch, lost.id, settlement, 'source')
}

/**
 * After a start: what was under way when the server ended may have happened, so it is never repeated. Where
 * own records don't tell what came of it, the founder settles it.
 */
export function recoverExecutions(services: Services) {
  const { store } = services
  const lost = store.all<{ id: string }>(`SELECT id FROM executions WHERE state = 'running' ORDER BY rowid`)
  for (const { id } of lost) {
    const action = actionOf(store, id)
    const executor = services.executors.get(action.type)
    const known =
      executor && 'outside' in executor
        ? executor.known?.({ services, accountId: ownerOf(store, action.workspace_id), action })
        : null
    store.write(touch => settle(services, touch, id, known ?? UNANSWERED, 'source'))
  }
}

/** Waits for no answer: one that takes long must not hold up what falls due meanwhile. */
export const keepDispatching = (services: Services): (() => void) =>
  lookOften({ everySeconds: 15, name: 'decisions' }, () => void dispatchQueued(services).catch(logged))

/** Most answers come at once; the screens hear of later ones by the stream. */
export const dispatchSoon = (services: Services, executionId: string) =>
  Promise.race([
    dispatch(services, executionId).catch(logged),
    pause(services.dispatchWaitMs, null, { ref: false }),
  ])

/** Settles what could not be written before, and hands out what could not be handed out at once. */
export async function dispatchQueued(services: Services) {
  for (const [id, settlement] of unwritten.get(services.store) ?? []) keepSettlement(services, id, settlement)
  const queued = services.store.all<{ id: string }>(
    `SELECT id FROM executions WHERE state = 'queued' ORDER BY rowid`,
  )
  await Promise.all(queued.map(({ id }) => dispatch(services, id).catch(logged)))
}

/** Takes back what hasn't gone out, or was given for later and given back; false when it is no longer so. */
export function withdraw(
  store: Store,
  touch: Touch,
  executionId: string,
  summary = 'Cancelled before it went out.',
): boolean {
  const at = store.now().toISOString()
  const changed = store.run(
    `UPDATE executions SET state = 'failed', summary = ?, resolved_by = 'founder', updated_at = ?
     WHERE id = ? AND state IN ('queued', 'succeeded', 'unconfirmed')`,
    summary,
    at,
    executionId,
  )
  if (!changed) return false
  const action = actionOf(store, executionId)
  settleNews(store, touch, action.workspace_id, executionId)
  store.run(
    `UPDATE actions SET status = 'Rejected', ending = 'taken back', result_summary = ? WHERE id = ?`,
    summary,
    action.id,
  )
  tellConversation(store, touch, action, { what: 'Cancelled', text: summary, agent: 'hears later' })
  return true
}

/** Takes back what was approved and hasn't gone out yet; `where` says which actions. */
export function withdrawQueued(store: Store, touch: Touch, where: string, ...values: string[]) {
  const those = `action_id IN (SELECT id FROM actions WHERE ${where})`
  store.run(`UPDATE executions SET is_unwanted = 1 WHERE state = 'running' AND ${those}`, ...values)
  const queued = store.all<{ id: string }>(
    `SELECT id FROM executions WHERE state = 'queued' AND ${those}`,
    ...values,
  )
  for (const { id } of queued) withdraw(store, touch, id)
}

/** For what takes time before it reaches outside: the founder may have taken it back meanwhile. */
export function requireWanted(store: Store, executionId: string) {
  if (store.get('SELECT 1 FROM executions WHERE id = ? AND is_unwanted = 1', executionId))
    throw new Refusal('CONFLICT', 'Cancelled before it went out.')
}

const logged = (cause: unknown) => console.error('[decisions] An execution could not be saved:', cause)

const actionOf = (store: Store, executionId: string) =>
  store.get<ActionRow>(
    'SELECT a.* FROM executions e JOIN actions a ON a.id = e.action_id WHERE e.id = ?',
    executionId,
  )!
