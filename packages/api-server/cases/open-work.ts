import type { Store } from '../store/store.ts'
import { documentOf, type WorkRow } from '../work/work-rows.ts'
import type { CaseRow } from './case.ts'

/**
 * Unfinished work on the product that came of a case. One conversation may tell of several problems, and a bug that
 * comes back after its Build was accepted is another one.
 */
export const openWorkOf = (store: Store, { id, workspace_id }: Pick<CaseRow, 'id' | 'workspace_id'>) =>
  store
    .all<WorkRow>(
      `SELECT w.* FROM work_items w WHERE w.workspace_id = ? AND w.is_task AND w.status NOT IN ('done', 'cancelled')
       AND NOT EXISTS (SELECT 1 FROM builds WHERE task_id = w.id AND completed_at IS NOT NULL)
       AND EXISTS (SELECT 1 FROM json_each(w.document, '$.evidence') e WHERE e.value ->> 'ref' = ?) ORDER BY w.rowid`,
      workspace_id,
      id,
    )
    .map(row => ({ row, title: documentOf(row).title }))
