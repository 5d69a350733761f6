import { addEvent } from '../conversations/events.ts'
import type { DesignJobRow } from '../designs/design-job.ts'
import { touchDesign } from '../designs/design-job.ts'
import { notify } from '../notifications/notify.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { saveForLater } from '../turns/speak.ts'

export interface WaitingDesign {
  id: string
  owner_id: string
  slug: string
}

/** Designs that no device has claimed yet, the oldest first; `where` narrows designs (d) and workspaces (w). */
export const waitingDesigns = (store: Store, where: string, ...values: string[]): WaitingDesign[] =>
  store.all(
    `SELECT d.id, w.owner_id, w.slug FROM design_jobs d JOIN workspaces w ON w.id = d.workspace_id
     WHERE d.status = 'queued' AND ${where} ORDER BY d.rowid`,
    ...values,
  )

const jobById = (store: Store, id: string) =>
  store.get<DesignJobRow>('SELECT * FROM design_jobs WHERE id = ?', id)!

/** Gives a waiting design to one device; the same device may ask again when the answer got lost. */
export const claimDesign = (store: Store, job: DesignJobRow, deviceId: string): void =>
  store.write(touch => {
    if (job.status === 'running' && job.device_id === deviceId) return
    if (job.status !== 'queued') throw new Refusal('CONFLICT', 'This design no longer waits for a device.')
    store.run(`UPDATE design_jobs SET status = 'running', device_id = ? WHERE id = ?`, deviceId, job.id)
    touchDesign(store, touch, job)
  })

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
