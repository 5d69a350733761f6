// The work that waits for devices or is in their hands, read from the records of all its kinds.
import { notFound, Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import type { Store } from '../store/store.ts'
import type { DeviceWork, Taker, WorkRow } from './device-work.ts'
import type { DeviceInfo } from './runners.ts'
import { WORKS } from './works.ts'

export interface OpenWork {
  work: DeviceWork
  row: WorkRow & { owner_id: string; slug: string }
}

/** Each kind's oldest first; `where` narrows the records (d) and their workspaces (w). */
export const openWork = (store: Store, where: string, ...values: string[]): OpenWork[] =>
  WORKS.flatMap((work: DeviceWork) =>
    store
      .all<OpenWork['row']>(
        `SELECT d.*, w.owner_id, w.slug FROM ${work.table} d JOIN workspaces w ON w.id = d.workspace_id
         WHERE ${work.isOpen} AND ${where} ORDER BY d.rowid`,
        ...values,
      )
      .map(row => ({ work, row })),
  )

/** Answers whether some of what rested is left for later. */
export const takeUpAgain = (store: Store, accountId: string, { deviceId, capabilities }: DeviceInfo) =>
  (WORKS as DeviceWork[])
    .filter(work => capabilities.includes(work.needs))
    .map(work => work.back?.(store, accountId, deviceId))
    .includes(true)

export const waits = ({ work, row }: { work: DeviceWork; row: WorkRow }) => row.status === work.waits

/** All ids of work are made at random, so the id alone tells what it is. */
export function findWork(store: Store, accountId: string, id: string): { work: DeviceWork; row: WorkRow } {
  const work = WORKS.find(({ table }) => store.get(`SELECT 1 FROM ${table} WHERE id = ?`, id))
  if (!work) throw notFound('work')
  return { work, row: owned(store, accountId, work.table, id, 'work') }
}

/** Gives waiting work to one device; the same device may ask again when the answer got lost. */
export const claimWork = (
  store: Store,
  { work, row }: ReturnType<typeof findWork>,
  deviceId: string,
  device: Taker,
): unknown =>
  store.write(touch => {
    if (waits({ work, row })) {
      store.run(
        `UPDATE ${work.table} SET status = ?, device_id = ? WHERE id = ?`,
        work.taken,
        deviceId,
        row.id,
      )
      work.begun?.(store, touch, row, device)
    } else if (row.device_id !== deviceId || !openWork(store, 'd.id = ?', row.id).length)
      throw new Refusal('CONFLICT', `This ${work.kind} no longer waits for a device.`)
    // As it is now that it has begun.
    return work.given(
      store,
      store.get<WorkRow>(`SELECT * FROM ${work.table} WHERE id = ?`, row.id)!,
      deviceId,
    )
  })
