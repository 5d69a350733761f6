import type { Follower } from '../happenings/happening.ts'
import { settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import { type DesignJobRow, touchDesign } from './design-job.ts'

/** What was delivered stays to be looked at, should the founder take the work up again; until then nobody asks. */
function stop(store: Store, touch: Touch, { id, workspace_id }: { id: string; workspace_id: string }) {
  const jobs = store.all<DesignJobRow>(
    `SELECT * FROM design_jobs WHERE mission_id = ? AND status IN ('queued', 'running', 'review')`,
    id,
  )
  settle(store, touch, workspace_id, ...jobs.map(job => job.id))
  for (const job of jobs) {
    if (job.status === 'review') continue
    store.run(
      `UPDATE design_jobs SET status = 'failed', summary = 'The initiative was closed.' WHERE id = ?`,
      job.id,
    )
    touchDesign(store, touch, job, job.id)
  }
}

export const designFollower = {
  initiative: { abandoned: stop, resolved: stop, reopened: 'stays' },
} satisfies Follower
