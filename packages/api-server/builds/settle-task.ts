// The founder settles a Build, and with it the task of the plan that it was started for.
import type { Store, Touch } from '../store/store.ts'
import { tasksToBuild } from '../work/plan.ts'
import { saveWork } from '../work/save-work.ts'
import type { BuildRow } from './own-record.ts'

type Build = Pick<BuildRow, 'workspace_id' | 'task_id'>

/** What was accepted counts in the plan, and what waited for it may begin. */
export function finishTask(store: Store, touch: Touch, { workspace_id: workspaceId, task_id }: Build) {
  for (const { id, status } of task_id ? tasksToBuild(store, task_id) : [])
    if (status !== 'done') saveWork(store, touch, { workspaceId, id, fields: { status: 'done' } })
}

/** What lies below the task stays as it was found. */
export function reopenTask(store: Store, touch: Touch, { workspace_id: workspaceId, task_id }: Build) {
  const task = task_id && tasksToBuild(store, task_id).find(one => one.id === task_id)
  if (task && task.status === 'done')
    saveWork(store, touch, { workspaceId, id: task.id, fields: { status: 'in_progress' } })
}
