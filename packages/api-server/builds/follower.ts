import type { Follower } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { resumeNoMore } from '../turns/resume-turns.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { beginFreeBuilds } from './begin-free-builds.ts'
import { takeUpDesign, tellOfDesign } from './build-design.ts'
import { IS_OPEN, LATEST_STATUS } from './build-status.ts'
import { buildsOf, cancelFor, LEFT, place, reword, takeOn, tellAbove } from './follow-task.ts'
import { hasWorked } from './may-begin.ts'
import { BUILD, BUILDS, type BuildRow, buildById, settleBuild } from './own-record.ts'
import { moveProposals } from './proposed-builds.ts'
import { finishTask, isTaskOpen, releaseTask, reopenTask } from './settle-task.ts'
import { tellAccepted } from './tell-initiative.ts'

interface Initiative {
  id: string
  workspace_id: string
}

const openBuilds = (store: Store, { id }: Initiative) =>
  store.all<BuildRow & { delivered: 0 | 1 }>(
    `SELECT ${BUILD}, 'Completed' IS ${LATEST_STATUS} AS delivered FROM ${BUILDS}
     WHERE b.initiative_id = ? AND ${IS_OPEN} ORDER BY delivered`,
    id,
  )

function cancelAll(store: Store, touch: Touch, initiative: Initiative) {
  for (const build of openBuilds(store, initiative)) settleBuild(store, touch, build, 'cancelled')
  // Those of other initiatives may have waited for a task of this one.
  beginFreeBuilds(store, touch, initiative.workspace_id)
}

/** A verdict settles the Builds that only waited for a review. First go the others, which would begin after them. */
function settleAll(store: Store, touch: Touch, initiative: Initiative) {
  for (const build of openBuilds(store, initiative))
    settleBuild(store, touch, build, build.delivered ? 'accepted' : 'cancelled')
  beginFreeBuilds(store, touch, initiative.workspace_id)
}

// One that has worked may be the very reason why its task is done.
const finishFor = cancelFor('Its task is done already.', hasWorked)
const dropFor = cancelFor('Its task was dropped.')
const handOver = cancelFor('The plan gives its task to you.')

export const buildFollower = {
  initiative: { abandoned: cancelAll, resolved: settleAll, reopened: 'stays' },
  discussion: { closed: cancelAll },
  workingFolder: {
    /** One that has worked stays where it did, and one for which another folder was named keeps that. */
    chosen(store, touch, change) {
      const { id, before, after } = change
      moveProposals(store, touch, change)
      const there = store.all<BuildRow>(
        `SELECT ${BUILD} FROM ${BUILDS} WHERE b.initiative_id = ? AND b.working_directory IS ?`,
        id,
        before,
      )
      for (const build of there) {
        if (hasWorked(store, build.id)) continue
        store.run('UPDATE conversations SET working_directory = ? WHERE id = ?', after, build.id)
        touchConversation(store, touch, build)
      }
    },
  },
  task: {
    added: takeOn,
    reworded: reword,
    done(store, touch, task) {
      finishFor(store, touch, task)
      for (const build of buildsOf(store, task.id)) resumeNoMore(store, touch, build)
    },
    dropped(store, touch, task) {
      dropFor(store, touch, task)
      tellAbove(store, touch, task, LEFT.dropped)
    },
    handedOver(store, touch, task) {
      handOver(store, touch, task)
      tellAbove(store, touch, task, LEFT.handedOver)
    },
    // Its own Build is started or reopened by the founder.
    wantedAgain: takeOn,
    handedBack: takeOn,
    placed: place,
    moved: 'stays',
  },
  design: {
    approved(store, touch, { id, mission_id }) {
      takeUpDesign(store, touch, mission_id)
      tellOfDesign(store, touch, id)
    },
  },
  build: {
    accepted(store, touch, { id, workspace_id }) {
      const build = buildById(store, id)
      const wasOpen = isTaskOpen(store, build)
      const left = finishTask(store, touch, build)
      // Its initiative hears later of what was accepted while they are at work.
      beginFreeBuilds(store, touch, workspace_id)
      tellAccepted(store, touch, build, left, wasOpen)
    },
    cancelled: (store, touch, { id }) => releaseTask(store, touch, buildById(store, id)),
    reopened: (store, touch, { id }) => reopenTask(store, touch, buildById(store, id)),
  },
} satisfies Follower
