import type { Follower } from '../happenings/happening.ts'
import { settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import { type DesignJobRow, touchDesign } from './design-job.ts'

interface Initiative {
  id: string
  workspace_id: string
}

/** Open windows list what waits for a look; a closed initiative asks for none. */
const tellQueue = (touch: Touch, { id, workspace_id }: Initiative) =>
  touch({ workspaceId: workspace_id, entity: 'action', missionId: id })

/** What was delivered stays to be looked at, should the founder take the work up again; until then nobody asks. */
function stop(store: Store, touch: Touch, initiative: Initiative) {
  const { id, workspace_id } = initiative
  const jobs = store.all<DesignJobRow>(
    `SELECT * FROM design_jobs WHERE mission_id = ? AND status IN ('queued', 'running', 'review')`,
    id,
  )
  settle(store, touch, workspace_id, ...jobs.map(job => job.id))
  tellQueue(touch, initiative)
  for (const job of jobs) {
    if (job.status === 'review') continue
    store.run(
      `UPDATE design_jobs SET status = 'failed', summary = 'The initiative was closed.' WHERE id = ?`,
      job.id,
    )
    touchDesign(store, touch, job)
    store.callDevices({ workspaceId: workspace_id, work: job.id })
  }
}

export const designFollower = {
  initiative: {
    abandoned: stop,
    resolved: stop,
    reopened: (_store, touch, initiative) => tellQueue(touch, initiative),
  },
} satisfies Follower
