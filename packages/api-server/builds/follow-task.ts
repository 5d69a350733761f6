// A Build that waits follows what becomes of its task: it would otherwise begin, unasked, on what no longer stands.
import type { WorkDocument } from '@quorvane/operating-contracts'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { IS_TASK } from '../conversations/queue.ts'
import { settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import { currentRun } from '../turns/current-run.ts'
import { hasWaitingWords, openRun } from '../turns/speak.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { briefOf } from './brief.ts'
import { chooseDesign } from './build-design.ts'
import { hasBegun } from './may-begin.ts'
import { BUILD, BUILDS, type BuildRow, endBuild, hasEnded } from './own-record.ts'

interface TaskChange {
  id: string
  before: WorkDocument
  after: WorkDocument
}

const DONE = 'Its task is done already.'

function whyNotToBuild({ archived, status, executor }: WorkDocument) {
  if (archived || status === 'cancelled') return 'Its task was dropped.'
  if (status === 'done') return DONE
  return executor === 'founder' ? 'The plan gives its task to you.' : null
}

export function followTask(store: Store, touch: Touch, change: TaskChange) {
  const why = whyNotToBuild(change.after)
  // The founder may start or reopen a Build for such a task all the same, so only a new reason ends one.
  const isNew = why && why !== whyNotToBuild(change.before)
  for (const build of store.all<BuildRow>(
    `SELECT ${BUILD} FROM ${BUILDS} WHERE own.task_id = ?`,
    change.id,
  )) {
    if (openRun(store, build.id)) continue
    reword(store, touch, build, change)
    if (!isNew || hasEnded(build)) continue
    // One that has worked may be the very reason why its task is done.
    const stays = why === DONE ? hasBegun(store, build.id) : hasDelivered(store, build.id)
    if (!stays) cancel(store, touch, build, why)
  }
}

/** Its result is there to be looked at, and nothing more is asked of it. */
const hasDelivered = (store: Store, id: string) =>
  currentRun(store, id)?.status === 'Completed' && !hasWaitingWords(store, id)

function cancel(store: Store, touch: Touch, build: BuildRow, why: string) {
  endBuild(store, build.id, 'cancelled')
  settle(store, touch, build.workspace_id, build.id)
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
function reword(store: Store, touch: Touch, build: BuildRow, { before, after }: TaskChange) {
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
