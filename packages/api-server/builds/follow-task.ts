// A Build follows what becomes of its task: it would otherwise build, or begin to build, what no longer stands.
import type { WorkDocument } from '@quorvane/operating-contracts'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { IS_TASK } from '../conversations/queue.ts'
import { replace } from '../decisions/propose.ts'
import type { Happenings } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { currentRun } from '../turns/current-run.ts'
import { hasWaitingWords, openRun } from '../turns/speak.ts'
import { type News, tellAgent } from '../turns/tell-agent.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { tasksToBuild } from '../work/plan.ts'
import { taskNames } from '../work/task-words.ts'
import { isDropped } from '../work/work-rows.ts'
import { beginFreeBuilds } from './begin-free-builds.ts'
import { briefOf } from './brief.ts'
import { IS_OPEN } from './build-status.ts'
import { openBuildOf, WITH_ABOVE } from './one-at-a-time.ts'
import { BUILD, BUILDS, type BuildRow, hasEnded, settleBuild } from './own-record.ts'
import { proposalsToBuild, rewordProposals } from './proposed-builds.ts'
import { forgetTold, noteTold, wasTold } from './told-tasks.ts'

type TaskChange = Happenings['task']['reworded']
type Task = Happenings['task']['added']

/** What a Build is told of a task that it need no longer do. */
export const LEFT = {
  dropped: { what: 'Task dropped' },
  handedOver: { what: 'Task given to the founder' },
  placed: { what: 'Task taken out' },
}

interface Told extends Pick<News, 'what' | 'text'> {
  /** What was delivered is brought in line. One that failed or asks the founder is told with its next turn. */
  asksForMore?: boolean
}

export const buildsOf = (store: Store, taskId: string) =>
  store.all<BuildRow>(`SELECT ${BUILD} FROM ${BUILDS} WHERE own.task_id = ?`, taskId)

/** The founder may start or reopen a Build for such a task all the same, so only the change itself ends one. */
export const cancelFor =
  (why: string, stays = hasDelivered) =>
  (store: Store, touch: Touch, task: TaskChange) => {
    replace(store, touch, task.workspace_id, proposalsToBuild(store, task.workspace_id, task.id), why)
    for (const build of buildsOf(store, task.id)) {
      // An agent that gives up its own task ends its turn in its own words.
      const isItsOwn = build.id === task.by && openRun(store, build.id)
      if (!hasEnded(build) && !isItsOwn && !stays(store, build.id)) cancel(store, touch, build, why)
    }
    // Others may have waited for just this task.
    beginFreeBuilds(store, touch, task.workspace_id)
  }

/** Its result is there to be looked at, and nothing more is asked of it. */
const hasDelivered = (store: Store, id: string) =>
  currentRun(store, id)?.status === 'Completed' && !hasWaitingWords(store, id)

function cancel(store: Store, touch: Touch, build: BuildRow, why: string) {
  settleBuild(store, touch, build, 'cancelled')
  addEvent(store, build, { type: 'build', title: `Cancelled. ${why}` })
  if (build.initiative_id)
    addEvent(store, conversationById(store, build.initiative_id), {
      type: 'build',
      title: `Build cancelled: ${nameOf(build)}`,
      description: why,
      resourceType: 'build',
      resourceId: build.id,
    })
  touchConversation(store, touch, build)
}

/** The same change may have ended its task, or given it to the founder. */
const asksForBuild = (task: WorkDocument) =>
  !isDropped(task) && task.status !== 'done' && task.executor !== 'founder'

export function reword(store: Store, touch: Touch, task: TaskChange) {
  rewordProposals(store, touch, task)
  forgetTold(store, task.id)
  const changed = {
    what: 'Task changed',
    text: briefOf(task.after),
    asksForMore: asksForBuild(task.after),
  }
  for (const build of buildsOf(store, task.id)) {
    if (rewordUnread(store, touch, build, task) || hasEnded(build)) continue
    rename(store, build, task.after)
    tell(store, touch, build, task, changed)
  }
  tellAbove(store, touch, task, changed)
}

/** A subtask is built with the task above it, or by nobody. */
export function takeOn(store: Store, touch: Touch, task: Task, builds = buildsAbove(store, task.after)) {
  // One that stood by itself before may have a Build of its own.
  if (!asksForBuild(task.after) || openBuildOf(store, task.id)) return
  const added = { what: 'Task added', text: briefOf(task.after) }
  for (const build of builds)
    if (tasksToBuild(store, build.task_id!).some(({ id }) => id === task.id))
      // What it delivered may hold the task: nobody told it yet to leave that out.
      tell(store, touch, build, task, { ...added, asksForMore: !wasTold(store, build, task.id) })
}

/** Whoever was at it with the task above leaves it, and whoever builds what it now belongs to takes it on. */
export function place(store: Store, touch: Touch, task: TaskChange) {
  const before = buildsAbove(store, task.before)
  const after = buildsAbove(store, task.after)
  const without = (builds: BuildRow[], others: BuildRow[]) =>
    builds.filter(({ id }) => !others.some(other => other.id === id))
  for (const build of without(before, after)) tell(store, touch, build, task, LEFT.placed)
  takeOn(store, touch, task, without(after, before))
  // Only a task that stands by itself has a Build of its own.
  if (task.after.parentId)
    replace(
      store,
      touch,
      task.workspace_id,
      proposalsToBuild(store, task.workspace_id, task.id),
      'Its task is part of another now.',
    )
}

function tell(store: Store, touch: Touch, build: BuildRow, task: Task, { what, text, asksForMore }: Told) {
  if (build.id === task.by) return
  const about = { kind: 'task' as const, id: task.id, name: taskNames(store)(task.id) }
  const goesOn = asksForMore && currentRun(store, build.id)?.status === 'Completed'
  tellAgent(store, touch, build.id, { what, about, text }, { goesOn: goesOn || !!openRun(store, build.id) })
}

/** Those that work on it as on a part of their own task. */
const buildsAbove = (store: Store, { parentId }: WorkDocument) =>
  store.all<BuildRow>(
    `${WITH_ABOVE} SELECT ${BUILD} FROM ${BUILDS} WHERE own.task_id IN (SELECT id FROM above) AND ${IS_OPEN}
       AND EXISTS (SELECT 1 FROM runs WHERE conversation_id = b.id)`,
    parentId,
  )

export function tellAbove(store: Store, touch: Touch, task: Task, told: Told) {
  for (const build of buildsAbove(store, task.after)) tell(store, touch, build, task, told)
}

/** What no agent has read yet is said anew, as far as it was the task's own words and not the founder's. */
function rewordUnread(store: Store, touch: Touch, build: BuildRow, { before, after }: TaskChange): boolean {
  const run = openRun(store, build.id)
  const unread = store.get<{ id: string }>(
    `SELECT id FROM messages m WHERE conversation_id = ? AND heard = 0 AND ${IS_TASK}`,
    build.id,
  )
  if (!unread || (run && run.status !== 'Queued')) return false
  const wording = [briefOf, (task: WorkDocument) => task.title].find(of => of(before) === build.objective)
  const objective = wording?.(after) ?? build.objective
  // First, so that a room that is open takes the message for news.
  touchConversation(store, touch, build)
  store.run('UPDATE messages SET content = ? WHERE id = ?', objective, unread.id)
  store.run('UPDATE conversations SET objective = ? WHERE id = ?', objective, build.id)
  rename(store, build, after)
  noteTold(store, build)
  return true
}

function rename(store: Store, { id, initiative_id }: BuildRow, { title }: WorkDocument) {
  store.run('UPDATE conversations SET title = ? WHERE id = ?', title, id)
  store.run(
    `UPDATE links SET title = ? WHERE conversation_id = ? AND kind = 'build' AND ref = ?`,
    title,
    initiative_id,
    id,
  )
}
