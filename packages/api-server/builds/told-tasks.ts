// What each Build was told to build. The founder's verdict is about that, and about nothing that was approved since.
import type { Store } from '../store/store.ts'
import { tasksToBuild } from '../work/plan.ts'
import type { BuildRow } from './own-record.ts'

type Build = Pick<BuildRow, 'id' | 'task_id'>

/** Its task with all below it, as they stand now, except for news that its agent hasn't heard. */
export function noteTold(store: Store, { id, task_id }: Build, runId: string | null = null) {
  const unheard = store.all<{ taskId: string }>(
    `SELECT e.resource_id AS taskId FROM messages m JOIN conversation_events e USING (id)
     WHERE m.conversation_id = ? AND heard = 0 AND run_id IS NOT ? AND resource_type = 'task'`,
    id,
    runId,
  )
  store.run('DELETE FROM told_tasks WHERE build_id = ?', id)
  for (const task of task_id ? tasksToBuild(store, task_id) : [])
    if (!unheard.some(({ taskId }) => taskId === task.id))
      store.insert('told_tasks', { build_id: id, task_id: task.id })
}

/** It asks for something else now. */
export const forgetTold = (store: Store, taskId: string) =>
  store.run('UPDATE told_tasks SET is_outdated = 1 WHERE task_id = ?', taskId)

export const wasTold = (store: Store, { id }: Pick<Build, 'id'>, taskId: string) =>
  !!store.get('SELECT 1 FROM told_tasks WHERE build_id = ? AND task_id = ? AND NOT is_outdated', id, taskId)
