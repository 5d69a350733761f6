import type { Follower } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { beginFreeBuilds } from './begin-free-builds.ts'
import { takeUpDesign } from './build-design.ts'
import { IS_OPEN, LATEST_STATUS } from './build-status.ts'
import { cancelFor, reword } from './follow-task.ts'
import { hasBegun } from './may-begin.ts'
import { BUILD, BUILDS, type BuildRow, buildById, settleBuild } from './own-record.ts'
import { finishTask, reopenTask } from './settle-task.ts'

interface Initiative {
  id: string
}

const openBuilds = (store: Store, { id }: Initiative) =>
  store.all<BuildRow & { delivered: 0 | 1 }>(
    `SELECT ${BUILD}, 'Completed' IS ${LATEST_STATUS} AS delivered FROM ${BUILDS}
     WHERE b.initiative_id = ? AND ${IS_OPEN} ORDER BY delivered`,
    id,
  )

function cancelAll(store: Store, touch: Touch, initiative: Initiative) {
  for (const build of openBuilds(store, initiative)) settleBuild(store, touch, build, 'cancelled')
}

/** A verdict settles the Builds that only waited for a review. First go the others, which would begin after them. */
function settleAll(store: Store, touch: Touch, initiative: Initiative) {
  for (const build of openBuilds(store, initiative))
    settleBuild(store, touch, build, build.delivered ? 'accepted' : 'cancelled')
}

export const buildFollower = {
  initiative: { abandoned: cancelAll, resolved: settleAll, reopened: 'stays' },
  discussion: { closed: cancelAll },
  task: {
    reworded: reword,
    // One that has worked may be the very reason why its task is done.
    done: cancelFor('Its task is done already.', hasBegun),
    dropped: cancelFor('Its task was dropped.'),
    handedOver: cancelFor('The plan gives its task to you.'),
  },
  design: { approved: (store, touch, { mission_id }) => takeUpDesign(store, touch, mission_id) },
  build: {
    accepted(store, touch, { id, workspace_id }) {
      finishTask(store, touch, buildById(store, id))
      beginFreeBuilds(store, touch, workspace_id)
    },
    cancelled: 'stays',
    reopened: (store, touch, { id }) => reopenTask(store, touch, buildById(store, id)),
  },
} satisfies Follower
