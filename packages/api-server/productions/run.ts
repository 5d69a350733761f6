// A production run: its brief, and the conversation in which an agent works on it, which has the same id.
import type { CreativeBrief } from '@quorvane/operating-contracts'
import { notFound } from '../refusal.ts'
import { actionHash } from '../store/canonical-json.ts'
import type { Store } from '../store/store.ts'

export interface CreativeRunRow {
  id: string
  workspace_id: string
  revision: number
  /** Nothing new begins, and words to its agent wait. */
  paused: 0 | 1
  brief: string
  selected_render_id: string | null
  /** The allowance that the founder approved last, also when it no longer counts. */
  authorization_action_id: string | null
  program_id: string | null
  mission_id: string | null
  created_at: string
  updated_at: string
}

export const runById = (store: Store, id: string) =>
  store.get<CreativeRunRow>('SELECT * FROM creative_runs WHERE id = ?', id)

export function findRun(store: Store, workspaceId: string, id: string): CreativeRunRow {
  const row = runById(store, id)
  if (row?.workspace_id !== workspaceId) throw notFound('creative run')
  return row
}

export const briefOf = ({ brief }: CreativeRunRow) => JSON.parse(brief) as CreativeBrief

/** An allowance binds exactly this brief. */
export const briefVersion = (row: CreativeRunRow) => actionHash(briefOf(row))

/** Whoever changes a run cites the revision that was on screen. What happens by itself raises none. */
export const changeRun = (
  store: Store,
  id: string,
  fields: Partial<Pick<CreativeRunRow, 'paused' | 'selected_render_id' | 'authorization_action_id'>>,
  { raises = true } = {},
) => {
  const columns = Object.keys(fields)
  store.run(
    `UPDATE creative_runs SET ${columns.map(column => `${column} = ?, `).join('')}
       revision = revision + ?, updated_at = ? WHERE id = ?`,
    ...Object.values(fields),
    raises ? 1 : 0,
    store.now().toISOString(),
    id,
  )
}
