// Cuts on their way to a device and back. A device that is lost gives its cut back: rendering costs nothing but time.
import type { VideoDocument } from '@quorvane/operating-contracts'
import { Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { tellDecision } from '../turns/tell-decision.ts'
import type { RenderRow } from './renders.ts'

/** One that ends the application each time must not do so for ever. */
const MOST_TRIES = 3

export interface WaitingCut {
  id: string
  owner_id: string
  slug: string
}

/** Cuts that no device has claimed yet, the oldest first; `where` narrows cuts (d) and workspaces (w). */
export const waitingCuts = (store: Store, where: string, ...values: string[]): WaitingCut[] =>
  store.all(
    `SELECT d.id, w.owner_id, w.slug FROM creative_renders d JOIN workspaces w ON w.id = d.workspace_id
     WHERE d.status = 'queued' AND ${where} ORDER BY d.rowid`,
    ...values,
  )

const touchCut = (touch: Touch, { id, workspace_id: workspaceId, run_id }: RenderRow, waits = false) =>
  touch({ workspaceId, entity: 'mission', id: run_id, work: waits ? id : undefined })

/** Gives a waiting cut to one device; the same device may ask again when the answer got lost. */
export const claimCut = (store: Store, cut: RenderRow, deviceId: string): VideoDocument =>
  store.write(touch => {
    if (cut.status !== 'running' || cut.device_id !== deviceId) {
      if (cut.status !== 'queued') throw new Refusal('CONFLICT', 'This cut no longer waits for a device.')
      store.run(
        `UPDATE creative_renders SET status = 'running', device_id = ?, tries = tries + 1 WHERE id = ?`,
        deviceId,
        cut.id,
      )
      touchCut(touch, cut)
    }
    return JSON.parse(cut.document) as VideoDocument
  })

const runningCut = (store: Store, id: string) =>
  store.get<RenderRow>(`SELECT * FROM creative_renders WHERE id = ? AND status = 'running'`, id)

/** The device stopped before the cut was there: another one takes it, or the same when it is back. */
export const giveBackCut = (store: Store, id: string) =>
  store.write(touch => {
    const cut = runningCut(store, id)
    if (!cut) return
    if (cut.tries >= MOST_TRIES) return failCut(store, id, 'The device stopped each time during this cut.')
    store.run(`UPDATE creative_renders SET status = 'queued', device_id = NULL WHERE id = ?`, id)
    touchCut(touch, cut, true)
  })

export const failCut = (store: Store, id: string, error: string) =>
  store.write(touch => {
    const cut = runningCut(store, id)
    if (!cut) return
    store.run(`UPDATE creative_renders SET status = 'failed', error = ? WHERE id = ?`, error, id)
    tellRun(store, touch, cut, 'Cut not rendered', error)
  })

/** Its agent goes on from here; while the run is paused, the words wait. */
export function tellRun(store: Store, touch: Touch, cut: RenderRow, title: string, description: string) {
  tellDecision(store, touch, { id: cut.run_id, workspace_id: cut.workspace_id }, { title, description })
  touchCut(touch, cut)
}
