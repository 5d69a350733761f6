import type { WorkDocument } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import { documentOf, findWorkRow } from '../work/work-rows.ts'
import type { BuildRow } from './own-record.ts'

/** Each part of a Build's task may have its own “Tests”. */
export function nameInBuild(
  store: Store,
  { workspace_id, task_id }: Pick<BuildRow, 'workspace_id' | 'task_id'>,
  { title, parentId }: Pick<WorkDocument, 'title' | 'parentId'>,
): string {
  const above = parentId && parentId !== task_id ? findWorkRow(store, workspace_id, parentId) : undefined
  return above ? `${title} of “${documentOf(above).title}”` : title
}
