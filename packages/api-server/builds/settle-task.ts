// The task of the plan that a Build was started for goes along with it, until the founder settles both.
import type { WorkDocument } from '@quorvane/operating-contracts'
import type { RunStatus } from '../records.ts'
import type { Store, Touch } from '../store/store.ts'
import { tasksToBuild } from '../work/plan.ts'
import { saveWork } from '../work/save-work.ts'
import { LATEST_RUN } from './build-status.ts'
import { BUILD, BUILDS, type BuildRow } from './own-record.ts'

type WorkStatus = WorkDocument['status']
type Build = Pick<BuildRow, 'workspace_id' | 'task_id'>

/** Where a turn that is under way or completed leaves the task; what the agent or the founder said otherwise stays. */
const AFTER_TURN: Partial<Record<RunStatus, { from: WorkStatus[]; status: WorkStatus }>> = {
  Running: { from: ['backlog', 'ready', 'in_review'], status: 'in_progress' },
  Completed: { from: ['in_progress'], status: 'in_review' },
}

/** Whoever looks at the plan or the home screen sees what is built, and what waits to be reviewed. */
export function followTurn(store: Store, touch: Touch, { id }: { id: string }) {
  const build = store.get<BuildRow & { run_status: RunStatus }>(
    `SELECT ${BUILD}, ${LATEST_RUN} FROM ${BUILDS} WHERE b.id = ?`,
    id,
  )!
  const next = AFTER_TURN[build.run_status]
  const task = next && ownTask(store, build)
  if (next?.from.includes(task?.status as WorkStatus))
    saveWork(store, touch, { workspaceId: build.workspace_id, id: task!.id, fields: { status: next.status } })
}

const ownTask = (store: Store, { task_id }: Build) =>
  task_id ? tasksToBuild(store, task_id).find(one => one.id === task_id) : undefined

/** What was accepted counts in the plan, and what waited for it may begin. */
export function finishTask(store: Store, touch: Touch, { workspace_id: workspaceId, task_id }: Build) {
  for (const { id, status } of task_id ? tasksToBuild(store, task_id) : [])
    if (status !== 'done') saveWork(store, touch, { workspaceId, id, fields: { status: 'done' } })
}

/** Nobody is at it any more, and there is nothing to review. */
export function releaseTask(store: Store, touch: Touch, { workspace_id: workspaceId, task_id }: Build) {
  for (const { id, status } of task_id ? tasksToBuild(store, task_id) : [])
    if (status === 'in_progress' || status === 'in_review')
      saveWork(store, touch, { workspaceId, id, fields: { status: 'ready' } })
}

/** What lies below the task stays as it was found. */
export function reopenTask(store: Store, touch: Touch, build: Build) {
  const task = ownTask(store, build)
  if (task?.status === 'done')
    saveWork(store, touch, {
      workspaceId: build.workspace_id,
      id: task.id,
      fields: { status: 'in_progress' },
    })
}
