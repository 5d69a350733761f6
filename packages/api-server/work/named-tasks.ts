// Agents that add several tasks at once name one by its title, since it has no id yet.
import type { WorkDocument } from '@quorvane/operating-contracts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { findWorkRow } from './work-rows.ts'

type Named = Partial<Pick<WorkDocument, 'dependencyIds' | 'parentId'>>

/** `created`: the titles of those that are created before it, together with it. */
export function requireTasks(
  store: Store,
  workspaceId: string,
  { dependencyIds = [], parentId }: Named,
  created: string[] = [],
) {
  const unknown = [...dependencyIds, ...(parentId ? [parentId] : [])].find(
    one => !created.includes(one) && !findWorkRow(store, workspaceId, one),
  )
  if (unknown)
    throw new Refusal(
      'BAD_REQUEST',
      `There is no task “${unknown}”. Name a task by its taskId, which comes with the answer that saved it; in a plan change, one that an earlier edit creates by its title.`,
    )
}

/** The same once those have an id. */
export const withIds = <Fields extends Named>(
  fields: Fields,
  created: ReadonlyMap<string, string>,
): Fields => ({
  ...fields,
  ...(fields.dependencyIds && { dependencyIds: fields.dependencyIds.map(one => created.get(one) ?? one) }),
  ...(fields.parentId && { parentId: created.get(fields.parentId) ?? fields.parentId }),
})
