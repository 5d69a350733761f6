import type { Follower } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { type DesignJobRow, touchDesign } from './design-job.ts'

/** What was delivered stays to be looked at, should the founder take the work up again. */
function stop(store: Store, touch: Touch, { id }: { id: string }) {
  for (const job of store.all<DesignJobRow>(
    `SELECT * FROM design_jobs WHERE mission_id = ? AND status IN ('queued', 'running')`,
    id,
  )) {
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
