import { addEvent } from '../conversations/events.ts'
import { notify } from '../notifications/notify.ts'
import type { DeviceWork } from '../runner/device-work.ts'
import type { Store } from '../store/store.ts'
import { saveForLater } from '../turns/speak.ts'
import { type DesignJobRow, touchDesign } from './design-job.ts'

/** Waits for the founder's desktop as long as it takes; its room says so. */
export const designWork: DeviceWork<'design', DesignJobRow, { jobId: string }> = {
  kind: 'design',
  table: 'design_jobs',
  waits: 'queued',
  taken: 'running',
  isOpen: `d.status IN ('queued', 'running')`,
  needs: 'studio',

  begun: touchDesign,
  given: (_store, { id }) => ({ jobId: id }),
  // One that brought something delivered it before.
  ended: (store, id, end) =>
    failDesign(store, id, (end.kind === 'failed' && end.message) || 'The design ended without a result.'),
  lost: (store, id) => failDesign(store, id, 'The device stopped during this design. Ask for it again.'),
}

const jobById = (store: Store, id: string) =>
  store.get<DesignJobRow>('SELECT * FROM design_jobs WHERE id = ?', id)!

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
    const initiative = { id: job.mission_id, workspace_id: job.workspace_id }
    const title = `Design failed: ${job.title}`
    const told = saveForLater(store, initiative, { userId: null, content: `${title}. ${failure}` })
    addEvent(store, initiative, { id: told, type: 'design', title, description: summary })
    touchDesign(store, touch, job)
    notify(store, touch, job.workspace_id, {
      kind: 'design_failed',
      title: `${job.title} failed`,
      body: summary,
      route: `/initiatives/${job.mission_id}?review=design-${id}`,
    })
  })
