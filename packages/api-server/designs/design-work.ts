import { randomUUID } from 'node:crypto'
import { notify } from '../notifications/notify.ts'
import type { DeviceWork } from '../runner/device-work.ts'
import type { Store } from '../store/store.ts'
import { tellAgent } from '../turns/tell-agent.ts'
import { aboutDesign, type DesignJobRow, jobById, touchDesign } from './design-job.ts'

/** Waits for the founder's desktop as long as it takes; its room says so. */
export const designWork: DeviceWork<'design', DesignJobRow, { jobId: string; attemptId: string }> = {
  kind: 'design',
  table: 'design_jobs',
  waits: 'queued',
  taken: 'running',
  isOpen: `d.status IN ('queued', 'running')`,
  needs: 'studio',

  begun(store, touch, job) {
    store.run('UPDATE design_jobs SET attempt_id = ? WHERE id = ?', randomUUID(), job.id)
    touchDesign(store, touch, job)
  },
  given: (_store, { id, attempt_id }) => ({ jobId: id, attemptId: attempt_id ?? id }),
  // One that brought something delivered it before.
  ended: (store, id, end) =>
    failDesign(store, id, (end.kind === 'failed' && end.message) || 'The design ended without a result.'),
  lost: (store, id) => failDesign(store, id, 'The device stopped during this design. Ask for it again.'),
}

/** An agent that has not heard of the failure yet would ask a second time for what is being drawn again. */
export const takeBackFailure = (store: Store, job: DesignJobRow) =>
  store.run(
    `DELETE FROM messages WHERE heard = 0 AND id IN (SELECT id FROM conversation_events
       WHERE conversation_id = ? AND resource_type = 'design' AND resource_id = ?)`,
    job.mission_id,
    job.id,
  )

/** Ends a running design; one that was delivered meanwhile stays as it is. */
export const failDesign = (store: Store, id: string, failure: string, summary = failure) =>
  store.write(touch => {
    const changed = store.run(
      `UPDATE design_jobs SET status = 'failed', failure = ?, summary = ? WHERE id = ? AND status = 'running'`,
      failure,
      summary,
      id,
    )
    if (!changed) return
    const job = jobById(store, id)
    // The agent that asked for it hears of it with its next turn, which may ask for another one.
    tellAgent(
      store,
      touch,
      job.mission_id,
      { what: 'Design failed', about: aboutDesign(job), text: failure },
      { goesOn: false, event: { type: 'design', description: summary } },
    )
    touchDesign(store, touch, job)
    notify(store, touch, job.workspace_id, {
      kind: 'design_failed',
      title: `${job.title} failed`,
      body: summary,
      route: `/initiatives/${job.mission_id}?review=design-${id}`,
    })
  })
