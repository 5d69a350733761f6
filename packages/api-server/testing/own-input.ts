import type { ZodType } from 'zod'
import type { Store } from '../store/store.ts'
import { type Choose, recordsIn } from './example-input.ts'
import type { Filled } from './fill-workspace.ts'

export type Place = Pick<Filled, 'workspaceId' | 'workspaceSlug'>

/** Every value that a workspace holds in a "table.column". */
export function heldIn(store: Store, place: string, { workspaceId, workspaceSlug }: Place): string[] {
  const [table, column] = place.split('.')
  if (table === 'workspaces') return [column === 'slug' ? workspaceSlug : workspaceId]
  return store
    .all<{ value: string }>(
      `SELECT ${column} AS value FROM ${table} WHERE workspace_id = ? ORDER BY rowid`,
      workspaceId,
    )
    .map(row => row.value)
}

/** The same of a workspace that has something everywhere. */
export function valuesIn(store: Store, place: string, target: Place): string[] {
  const values = heldIn(store, place, target)
  if (!values.length)
    throw new Error(`fillWorkspace makes nothing in ${place}, so nobody can try to reach it.`)
  return values
}

/** Ways to fill an input with the records of one workspace, until each of them had its turn. */
export function choicesOf(store: Store, inputs: ZodType[], target: Filled, home = target): Choose[] {
  const valuesOf = (place: string) => valuesIn(store, place, place.startsWith('workspaces.') ? home : target)
  const most = Math.max(1, ...recordsIn(inputs).map(place => valuesOf(place).length))
  return Array.from({ length: most }, (_, turn) => places => {
    const values = places.flatMap(valuesOf)
    return values[turn % values.length]
  })
}
