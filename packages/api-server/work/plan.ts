// The tasks of an initiative, as the founder approves them.
import { type WorkDocument, workRequirements } from '@quorvane/operating-contracts'
import { notFound, Refusal } from '../refusal.ts'
import { canonicalJson, sha256 } from '../store/canonical-json.ts'
import type { Store } from '../store/store.ts'
import { requirementsText, taskNames } from './task-words.ts'
import { documentOf, isDropped, type WorkRow } from './work-rows.ts'

interface PlanTask {
  id: string
  document: WorkDocument
}

/** Goals of the conversation and what was archived are no part of a plan. */
const planTasks = (store: Store, missionId: string): PlanTask[] =>
  store
    .all<WorkRow>('SELECT * FROM work_items WHERE mission_id = ? AND is_task = 1 ORDER BY rowid', missionId)
    .map(row => ({ id: row.id, document: documentOf(row) }))

/** What was cancelled or done stays on record, but the founder approves none of it. */
const titleOf = ({ title, status }: WorkDocument) =>
  status === 'cancelled' || status === 'done' ? `${title} (${status})` : title

export const lockPlan = (store: Store, missionId: string) =>
  store.run('UPDATE work_items SET locked = 1 WHERE mission_id = ? AND is_task = 1', missionId)

/** Each top-level task with all below it: the text that the founder reads, and a hash over all that it asks for. */
export function planTrees(store: Store, missionId: string) {
  const tasks = planTasks(store, missionId)
  const ids = new Set(tasks.map(({ id }) => id))
  const nameOf = taskNames(store)
  const below = (id: string) => tasks.filter(task => task.document.parentId === id)
  const tree = (task: PlanTask): PlanTask[] => [task, ...below(task.id).flatMap(tree)]
  const text = (task: PlanTask, depth: number): string =>
    [
      `${'#'.repeat(Math.min(depth, 6))} ${titleOf(task.document)}`,
      requirementsText(task.document, nameOf),
      ...below(task.id).map(one => text(one, depth + 1)),
    ].join('\n\n')
  return tasks
    .filter(task => !ids.has(task.document.parentId ?? ''))
    .map(root => ({
      rootId: root.id,
      title: titleOf(root.document),
      content: text(root, 1),
      tasksHash: sha256(
        canonicalJson(tree(root).map(({ id, document }) => ({ id, ...workRequirements.parse(document) }))),
      ),
    }))
}

interface ApprovedTask {
  id: string
  title: string
  status: string
}

/**
 * What a Build is started for: its task with all of the plan below it, as the founder approved it and as far as it
 * still stands. What the plan leaves to the founder there is neither done by the agent nor finished with the Build.
 */
export const tasksToBuild = (store: Store, taskId: string): ApprovedTask[] =>
  store.all(
    `WITH RECURSIVE below (id, mission_id) AS (
       SELECT id, mission_id FROM work_items WHERE id = ? AND is_task = 1
       UNION SELECT t.id, t.mission_id FROM work_items t JOIN below b ON t.parent_id = b.id
         AND t.mission_id = b.mission_id
         WHERE t.locked = 1 AND t.is_task = 1 AND t.document ->> 'executor' IS NOT 'founder')
     SELECT t.id, t.status, t.document ->> 'title' AS title
     FROM work_items t JOIN below USING (id) WHERE t.status <> 'cancelled' ORDER BY t.rowid`,
    taskId,
  )

/** What the founder no longer wants is not built, whoever proposed it before. */
export function requireWanted(task: WorkDocument) {
  if (isDropped(task)) throw new Refusal('CONFLICT', 'This task was dropped, so nothing is built for it.')
}

/** A top-level task of an approved plan; only such a task of an initiative is built. */
export function lockedTask(store: Store, missionId: string, taskId: string): WorkDocument {
  const row = store.get<WorkRow>(
    'SELECT * FROM work_items WHERE id = ? AND mission_id = ?',
    taskId,
    missionId,
  )
  if (!row) throw notFound('task')
  if (!row.locked || row.parent_id)
    throw new Refusal('PRECONDITION_FAILED', 'A Build starts from a top-level task of the approved plan.')
  const task = documentOf(row)
  requireWanted(task)
  return task
}
