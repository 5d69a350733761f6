import type { Store } from '../store/store.ts'

const LISTED = ['notifications', 'actions', 'prompts', 'runs']
const PLACES = [
  ['conversations', 'changed', 'updated_at'],
  ['design_jobs', 'asked', 'created_at'],
] as const

/**
 * The scenes are written one after another, but happened side by side, and lists go by the order of their rows. Only
 * the rows of the sample's account change places among each other.
 */
export const putInOrder = (store: Store, accountId: string) =>
  store.write(() => {
    const own = 'workspace_id IN (SELECT id FROM workspaces WHERE owner_id = ?)'
    const place = (table: string, column: string, time: string) =>
      `UPDATE ${table} SET ${column} = -placed.place FROM (
         SELECT id, min(${column}) OVER () + row_number() OVER (ORDER BY ${time}, ${column}) - 1 AS place
         FROM ${table} WHERE ${own}
       ) placed WHERE ${table}.id = placed.id`
    for (const table of LISTED) {
      store.run(place(table, 'rowid', 'created_at'), accountId)
      store.run(`UPDATE ${table} SET rowid = -rowid WHERE rowid < 0`)
    }
    for (const [table, column, time] of PLACES) {
      store.run(place(table, column, time), accountId)
      store.run(`UPDATE ${table} SET ${column} = -${column} WHERE ${column} < 0`)
    }
  })
