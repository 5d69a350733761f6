// When a Build may take its turn. One that may not keeps what it was told, and begins by itself once it is free.
import type { ConversationRow } from '../conversations/conversation.ts'
import type { Store } from '../store/store.ts'
import { tasksToBuild } from '../work/plan.ts'
import { buildById, hasEnded, type OwnRecord } from './own-record.ts'

/** Nothing is built on a plan that the founder is asked to change. */
export const planChangeWaits = (store: Store, initiativeId: string) =>
  !!store.get(
    `SELECT 1 FROM actions WHERE mission_id = ? AND type = 'change_initiative_plan' AND status = 'Pending'`,
    initiativeId,
  )

/**
 * The tasks that must be done or dropped before this one. Nobody goes on with those of an initiative that is closed, and
 * those below it are built with it.
 */
export function unfinishedBefore(store: Store, taskId: string) {
  const own = new Set(tasksToBuild(store, taskId).map(({ id }) => id))
  const needed = store.all<{ id: string; title: string }>(
    `SELECT needed.id, json_extract(needed.document, '$.title') AS title
     FROM work_items t JOIN json_each(t.document, '$.dependencyIds') named JOIN work_items needed ON needed.id = named.value
     WHERE t.id = ? AND needed.workspace_id = t.workspace_id AND needed.status NOT IN ('done', 'cancelled')
       AND needed.document ->> 'archived' IS NOT 1 AND NOT EXISTS
         (SELECT 1 FROM conversations i WHERE i.id = needed.mission_id AND i.stage IN ('Resolved', 'Abandoned'))`,
    taskId,
  )
  return needed.filter(({ id }) => !own.has(id))
}

/** What a Build that has never begun waits for. */
export function waitsFor(store: Store, build: OwnRecord & { id: string }): string[] {
  if (!build.task_id || hasEnded(build) || hasBegun(store, build.id)) return []
  return unfinishedBefore(store, build.task_id).map(task => task.title)
}

const hasBegun = (store: Store, id: string) => !!store.get('SELECT 1 FROM runs WHERE conversation_id = ?', id)

/** A turn that has begun may still wait for a device. */
export const hasWorked = (store: Store, id: string) =>
  !!store.get('SELECT 1 FROM runs WHERE conversation_id = ? AND device_id IS NOT NULL', id)

/** Neither it nor its task has ended. */
export function isToBuild(store: Store, { id }: { id: string }): boolean {
  const build = buildById(store, id)
  const isOver = `SELECT 1 FROM work_items WHERE id = ? AND status IN ('done', 'cancelled')`
  return !hasEnded(build) && !(build.task_id && store.get(isOver, build.task_id))
}

type Talk = Pick<ConversationRow, 'id' | 'initiative_id'>

/** It asked for a change of the plan, and has no answer yet or is held before it could hear it. */
export const awaitsPlanChange = (store: Store, { id, initiative_id }: Talk) =>
  !!initiative_id &&
  planChangeWaits(store, initiative_id) &&
  !!store.get(
    `SELECT 1 FROM actions a WHERE mission_id = ? AND proposer_id = ? AND (status = 'Pending' OR EXISTS
       (SELECT 1 FROM messages WHERE conversation_id = a.proposer_id AND queued = 1 AND user_id IS NULL))`,
    initiative_id,
    id,
  )

export function mayBegin(store: Store, { id, initiative_id }: Talk): boolean {
  if (!initiative_id) return true
  if (planChangeWaits(store, initiative_id)) return false
  const { task_id } = buildById(store, id)
  // Once begun, a Build answers its founder whatever became of the other tasks.
  return hasBegun(store, id) || !task_id || !unfinishedBefore(store, task_id).length
}
