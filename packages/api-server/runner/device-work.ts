// Work that waits in the records until a device of the founder takes it up. Each kind is defined in the folder of its
// domain and listed in `works.ts`; whatever hands work out asks here and knows no kind by name.
import type { OwnedTable } from '../store/owned.ts'
import type { Store, Touch } from '../store/store.ts'
import type { FailureReason } from '../turns/run.ts'
import type { DeviceInfo, Home } from './runners.ts'

/** The device that takes work up. */
export type Taker = Pick<DeviceInfo, 'kind' | 'probes'>

/** What the records of every kind have. */
export interface WorkRow {
  id: string
  workspace_id: string
  status: string
  device_id: string | null
}

export type WorkEnd =
  | { kind: 'completed'; result?: unknown }
  | {
      kind: 'failed'
      message: string
      reason?: FailureReason | undefined
      until?: string | undefined
      needsSetUp?: boolean | undefined
      needsOtherModel?: boolean | undefined
      isOffline?: boolean | undefined
    }

export interface DeviceWork<Kind extends string = string, Row extends WorkRow = WorkRow, Given = unknown> {
  /** How devices know it. */
  kind: Kind
  table: OwnedTable
  /** The status of what waits for a device, and of what one has just taken. */
  waits: string
  taken: string
  /** SQL: the record `d` has not ended. */
  isOpen: string
  /** What a device must be able to do for it. */
  needs: 'agent' | 'studio' | 'video'

  /** Where it would best go on. */
  home?(store: Store, row: Row): Home
  /** A device took it up. */
  begun?(store: Store, touch: Touch, row: Row, device: Taker): void
  /** All that the device needs for it. */
  given(store: Store, row: Row, deviceId: string): Given
  /** The device can't go on with it, or has done what it could; what it delivered before counts. */
  ended(store: Store, id: string, end: WorkEnd): void
  /** The device that had it in hand is gone. */
  lost(store: Store, id: string): void
  /** For a while no device could do it, not even the one that is there. Without this it waits as long as it takes. */
  unserved?(store: Store, row: Row, device: DeviceInfo | undefined): void
  /** A device that can do it is there: what ended for want of one may begin again. Answers whether some is left for later. */
  back?(store: Store, accountId: string, deviceId: string): boolean
  /** Whether more was said to whoever is at it than they have heard. */
  hasWords?(store: Store, row: Row): boolean
}
