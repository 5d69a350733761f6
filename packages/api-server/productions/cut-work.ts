// Cuts on their way to a device and back. A device that is lost gives its cut back: rendering costs nothing but time.
import type { VideoDocument } from '@quorvane/operating-contracts'
import type { DeviceWork } from '../runner/device-work.ts'
import type { Store, Touch } from '../store/store.ts'
import { tellAgent } from '../turns/tell-agent.ts'
import { nameOfCut, type RenderRow } from './renders.ts'

/** One that ends the application each time must not do so for ever. */
const MOST_TRIES = 3

/** Waits for the founder's desktop as long as it takes; its screens say so. */
export const cutWork: DeviceWork<'cut', RenderRow, VideoDocument> = {
  kind: 'cut',
  table: 'creative_renders',
  waits: 'queued',
  taken: 'running',
  isOpen: `d.status IN ('queued', 'running')`,
  needs: 'video',

  begun(store, touch, cut) {
    store.run('UPDATE creative_renders SET tries = tries + 1 WHERE id = ?', cut.id)
    touchCut(touch, cut)
  },
  given: (_store, { document }) => JSON.parse(document) as VideoDocument,
  ended: (store, id, end) =>
    failCut(store, id, (end.kind === 'failed' && end.message) || 'The cut ended without a film.'),
  lost: (store, id) => giveBackCut(store, id),
}

const touchCut = (touch: Touch, { workspace_id: workspaceId, run_id }: RenderRow) =>
  touch({ workspaceId, entity: 'mission', id: run_id })

const runningCut = (store: Store, id: string) =>
  store.get<RenderRow>(`SELECT * FROM creative_renders WHERE id = ? AND status = 'running'`, id)

/** The device stopped before the cut was there: another one takes it, or the same when it is back. */
const giveBackCut = (store: Store, id: string) =>
  store.write(touch => {
    const cut = runningCut(store, id)
    if (!cut) return
    if (cut.tries >= MOST_TRIES) return failCut(store, id, 'The device stopped each time during this cut.')
    store.run(`UPDATE creative_renders SET status = 'queued', device_id = NULL WHERE id = ?`, id)
    touchCut(touch, cut)
    store.callDevices({ workspaceId: cut.workspace_id, work: id })
  })

export const failCut = (store: Store, id: string, error: string) =>
  store.write(touch => {
    const cut = runningCut(store, id)
    if (!cut) return
    store.run(`UPDATE creative_renders SET status = 'failed', error = ? WHERE id = ?`, error, id)
    tellRun(store, touch, cut, 'Cut not rendered', error)
  })

/** Its agent goes on from here; while the run is paused, the words wait. */
export function tellRun(store: Store, touch: Touch, cut: RenderRow, what: string, text: string) {
  const about = { kind: 'cut' as const, id: cut.id, name: nameOfCut(cut) }
  tellAgent(store, touch, cut.run_id, { what, about, text })
  touchCut(touch, cut)
}
