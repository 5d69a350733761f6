import type { ChangedEntity } from '../live/records.ts'

export interface Touched {
  workspaceId: string
  entity: Exclude<ChangedEntity, 'resync' | 'connected'>
  id?: string | null
  missionId?: string | null
}
export type Touch = (change: Touched) => void

export type Value = string | number | bigint | Buffer | null

/** What the change log needs of the store that holds it. */
export interface Rows {
  now(): Date
  get<Row>(sql: string, ...values: Value[]): Row | undefined
  all<Row>(sql: string, ...values: Value[]): Row[]
  run(sql: string, ...values: Value[]): number
}
