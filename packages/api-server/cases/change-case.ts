import { supersedeOfCase } from '../decisions/propose.ts'
import { happened } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import type { CaseRow } from './case.ts'

type Changes = Partial<Omit<CaseRow, 'id' | 'workspace_id' | 'revision' | 'updated_at'>>

/** Raises the revision. What was proposed for the case as it was before may not happen any more. */
export function changeCase(store: Store, touch: Touch, row: CaseRow, changes: Changes = {}): number {
  const revision = row.revision + 1
  const isClosed = changes.state === 'resolved' && row.state !== 'resolved'
  const columns = {
    ...changes,
    // Nobody looks again at what is closed.
    ...(isClosed && { check_back_at: null }),
    revision,
    updated_at: store.now().toISOString(),
  }
  store.run(
    `UPDATE cases SET ${Object.keys(columns)
      .map(column => `${column} = ?`)
      .join(', ')} WHERE id = ?`,
    ...Object.values(columns),
    row.id,
  )
  supersedeOfCase(store, touch, row.workspace_id, row.id)
  touch({ workspaceId: row.workspace_id, entity: 'case', id: row.id })
  if (isClosed) happened(store, touch, 'case', 'closed', row)
  return revision
}
