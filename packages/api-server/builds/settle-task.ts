// The task of the plan that a Build was started for goes along with it, until the founder settles both.
import type { WorkDocument } from '@quorvane/operating-contracts'
import type { RunStatus } from '../records.ts'
import type { Store, Touch } from '../store/store.ts'
import { lastRun } from '../turns/current-run.ts'
import { tasksToBuild } from '../work/plan.ts'
import { saveWork } from '../work/save-work.ts'
import { openBuildOf } from './one-at-a-time.ts'
import { type BuildRow, buildById } from './own-record.ts'
import { noteTold, wasTold } from './told-tasks.ts'

type WorkStatus = WorkDocument['status']
type Build = Pick<BuildRow, 'id' | 'workspace_id' | 'task_id'>
type Task = ReturnType<typeof tasksToBuild>[number]

/** Where a turn that is under way or completed leaves the task; what the agent or the founder said otherwise stays. */
const AFTER_TURN: Partial<Record<RunStatus, { from: string[]; status: WorkStatus }>> = {
  Running: { from: ['backlog', 'ready', 'in_review'], status: 'in_progress' },
  Completed: { from: ['in_progress'], status: 'in_review' },
}

/** Whoever looks at the plan or the home screen sees what is built, and what waits to be reviewed. */
export function followTurn(store: Store, touch: Touch, { id }: { id: string }) {
  const build = buildById(store, id)
  const run = lastRun(store, id)!
  if (run.status !== 'Failed' && run.status !== 'Stopped') noteTold(store, build, run.id)
  const next = AFTER_TURN[run.status]
  const task = next && ownTask(store, build)
  if (task && next.from.includes(task.status)) save(store, touch, build, task, next.status)
}

const tasksOf = (store: Store, { task_id }: Pick<Build, 'task_id'>) =>
  task_id ? tasksToBuild(store, task_id) : []

const ownTask = (store: Store, build: Pick<Build, 'task_id'>) =>
  tasksOf(store, build).find(({ id }) => id === build.task_id)

/** Nobody has called its task done yet. */
export function isTaskOpen(store: Store, build: Pick<Build, 'task_id'>) {
  const task = ownTask(store, build)
  return !!task && task.status !== 'done'
}

const save = (
  store: Store,
  touch: Touch,
  { workspace_id: workspaceId }: Pick<Build, 'workspace_id'>,
  { id }: Pick<Task, 'id'>,
  status: WorkStatus,
) => saveWork(store, touch, { workspaceId, id, fields: { status } })

/**
 * What was accepted counts in the plan, and what waited for it may begin. Answers what nobody has built: that stays open
 * with all above it, to be built next.
 */
export function finishTask(store: Store, touch: Touch, build: Build): Task[] {
  // One that came from elsewhere may have a Build of its own, with a verdict of its own.
  const tasks = tasksOf(store, build).filter(({ id }) => !openBuildOf(store, id))
  const left = tasks.filter(({ id, status }) => status !== 'done' && !wasTold(store, build, id))
  for (const task of tasks) {
    if (task.status === 'done') continue
    const parts = tasksToBuild(store, task.id).map(({ id }) => id)
    if (left.some(({ id }) => parts.includes(id))) release(store, touch, build, task)
    else {
      store.run(
        'UPDATE told_tasks SET settled_from = ? WHERE build_id = ? AND task_id = ?',
        task.status,
        build.id,
        task.id,
      )
      save(store, touch, build, task, 'done')
    }
  }
  return left
}

function release(store: Store, touch: Touch, build: Build, task: Task) {
  if (task.status === 'in_progress' || task.status === 'in_review') save(store, touch, build, task, 'ready')
}

/** Nobody is at it any more, and there is nothing to review. */
export function releaseTask(store: Store, touch: Touch, build: Build) {
  for (const task of tasksOf(store, build)) release(store, touch, build, task)
}

/** What the verdict settled is open again as it was before, and what was delivered waits for a review again. */
export function reopenTask(store: Store, touch: Touch, build: Build) {
  const settled = store.all<{ id: string; status: WorkStatus }>(
    `SELECT task_id AS id, settled_from AS status FROM told_tasks WHERE build_id = ? AND settled_from IS NOT NULL`,
    build.id,
  )
  const isDelivered = lastRun(store, build.id)?.status === 'Completed'
  for (const task of tasksOf(store, build)) {
    const before = settled.find(({ id }) => id === task.id)
    if (task.id !== build.task_id) {
      if (before && task.status === 'done') save(store, touch, build, task, before.status)
    } else if (task.status === 'done' || (isDelivered && task.status === 'ready'))
      save(store, touch, build, task, isDelivered ? 'in_review' : 'in_progress')
  }
  // The next verdict finds it as it then is.
  store.run('UPDATE told_tasks SET settled_from = NULL WHERE build_id = ?', build.id)
}
