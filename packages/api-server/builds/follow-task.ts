// A Build that waits follows what becomes of its task: it would otherwise begin, unasked, on what no longer stands.
import type { WorkDocument } from '@quorvane/operating-contracts'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { IS_TASK } from '../conversations/queue.ts'
import type { Happenings } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { currentRun } from '../turns/current-run.ts'
import { hasWaitingWords, openRun } from '../turns/speak.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { beginFreeBuilds } from './begin-free-builds.ts'
import { briefOf } from './brief.ts'
import { chooseDesign } from './build-design.ts'
import { BUILD, BUILDS, type BuildRow, hasEnded, settleBuild } from './own-record.ts'

type TaskChange = Happenings['task']['reworded']

/** One at work is told nothing of it yet, and goes on. */
const restingBuilds = (store: Store, taskId: string) =>
  store
    .all<BuildRow>(`SELECT ${BUILD} FROM ${BUILDS} WHERE own.task_id = ?`, taskId)
    .filter(build => !openRun(store, build.id))

/** The founder may start or reopen a Build for such a task all the same, so only the change itself ends one. */
export const cancelFor =
  (why: string, stays = hasDelivered) =>
  (store: Store, touch: Touch, task: Pick<TaskChange, 'id' | 'workspace_id'>) => {
    for (const build of restingBuilds(store, task.id))
      if (!hasEnded(build) && !stays(store, build.id)) cancel(store, touch, build, why)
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

/** What its agent has not heard yet is said anew, as far as it was the task's own words and not the founder's. */
export function reword(store: Store, touch: Touch, task: TaskChange) {
  for (const build of restingBuilds(store, task.id)) rewordBuild(store, touch, build, task)
}

function rewordBuild(store: Store, touch: Touch, build: BuildRow, { before, after }: TaskChange) {
  const wording = [briefOf, (task: WorkDocument) => task.title].find(of => of(before) === build.objective)
  const objective = wording?.(after) ?? build.objective
  if (objective === build.objective && after.title === before.title) return
  const unheard = store.get<{ id: string }>(
    `SELECT id FROM messages m WHERE conversation_id = ? AND heard = 0 AND ${IS_TASK}`,
    build.id,
  )
  if (!unheard) return
  // First, so that a room that is open takes the message for news.
  touchConversation(store, touch, build)
  store.run('UPDATE messages SET content = ? WHERE id = ?', objective, unheard.id)
  store.run(
    'UPDATE conversations SET title = ?, objective = ? WHERE id = ?',
    after.title,
    objective,
    build.id,
  )
  store.run(
    `UPDATE links SET title = ? WHERE conversation_id = ? AND kind = 'build' AND ref = ?`,
    after.title,
    build.initiative_id,
    build.id,
  )
  chooseDesign(store, build.id)
}
