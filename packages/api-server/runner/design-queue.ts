import type { DesignJobRow } from '../designs/design-job.ts'
import { touchDesign } from '../designs/design-job.ts'
import { notify } from '../notifications/notify.ts'
import type { Store } from '../store/store.ts'
import type { RunnerWork } from './records.ts'

export type DesignWork = Extract<RunnerWork, { kind: 'design' }>

/** Those of a workspace, or the one of an id. */
export const waitingDesigns = (store: Store, by: 'workspace_id' | 'id', value: string): DesignWork[] =>
  store
    .all<{ id: string; slug: string }>(
      `SELECT d.id, w.slug FROM design_jobs d JOIN workspaces w ON w.id = d.workspace_id
       WHERE d.${by} = ? AND d.status = 'queued' ORDER BY d.created_at`,
      value,
    )
    // A job is worked on once at a time, so its own id serves as the execution's.
    .map(row => ({ kind: 'design', executionId: row.id, workspaceSlug: row.slug, jobId: row.id }))

const jobById = (store: Store, id: string) =>
  store.get<DesignJobRow>('SELECT * FROM design_jobs WHERE id = ?', id)!

export const startedDesign = (store: Store, id: string, deviceId: string) =>
  store.write(touch => {
    store.run(`UPDATE design_jobs SET status = 'running', device_id = ? WHERE id = ?`, deviceId, id)
    touchDesign(store, touch, jobById(store, id))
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
    touchDesign(store, touch, job)
    notify(store, touch, job.workspace_id, {
      kind: 'design_failed',
      title: `${job.title} failed`,
      body: summary,
      route: `/initiatives/${job.mission_id}?review=design-${id}`,
    })
  })
