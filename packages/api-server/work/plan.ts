// The tasks of an initiative. Once its plan is approved they change only by an approved plan change.
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import type { ActionRow } from '../decisions/actions.ts'
import type { JsonObject } from '../records.ts'
import { checked, notFound, Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { EMPTY_WORK, type WorkDocument, workDocument } from './work-document.ts'
import { findWorkRow, type WorkRow, writeWorkRow } from './work-rows.ts'

export const lockPlan = (store: Store, missionId: string) =>
  store.run('UPDATE work_items SET locked = 1 WHERE mission_id = ? AND is_task = 1', missionId)

export const planChange = z.looseObject({
  edits: z.array(
    z.looseObject({
      op: z.enum(['update', 'create', 'archive']),
      recordId: z.string().optional(),
      title: z.string().optional(),
      changes: z.record(z.string(), z.object({ before: z.unknown(), after: z.unknown() })).default({}),
    }),
  ),
})

/** Applies every edit or none; a task that moved on since the proposal refuses the whole change. */
export function applyPlanChange(
  store: Store,
  touch: Touch,
  action: ActionRow,
  edits: z.infer<typeof planChange>['edits'],
) {
  for (const { op, recordId, title, changes } of edits) {
    const after = Object.fromEntries(Object.entries(changes).map(([field, change]) => [field, change.after]))
    if (op === 'create') {
      saveWork(store, touch, action, randomUUID(), { ...(title && { title }), ...after })
      continue
    }
    const row = findWorkRow(store, action.workspace_id, recordId ?? '')
    if (!row || row.mission_id !== action.mission_id)
      throw new Refusal('CONFLICT', 'A task of this change is gone. Ask for a new proposal.')
    const current = JSON.parse(row.document) as JsonObject
    for (const [field, change] of Object.entries(changes))
      if (JSON.stringify(current[field] ?? null) !== JSON.stringify(change.before ?? null))
        throw new Refusal(
          'CONFLICT',
          `“${current.title}” changed since this was proposed. Ask for a new proposal.`,
        )
    saveWork(store, touch, action, row.id, op === 'archive' ? { archived: true, status: 'cancelled' } : after)
  }
}

/** Creates a task of an initiative or changes some of its fields. */
export function saveWork(
  store: Store,
  touch: Touch,
  { workspace_id, mission_id }: Pick<ActionRow, 'workspace_id' | 'mission_id'>,
  id: string,
  fields: Partial<WorkDocument> | JsonObject,
) {
  const row = findWorkRow(store, workspace_id, id)
  if (row && row.mission_id !== mission_id) throw notFound('task')
  const earlier = row ? workDocument.parse(JSON.parse(row.document)) : EMPTY_WORK
  const document = checked(workDocument, {
    ...earlier,
    ...fields,
    missionId: mission_id,
    revision: earlier.revision + 1,
  })
  writeWorkRow(store, touch, { id, workspaceId: workspace_id, document })
}

/** A top-level task of an approved plan; only such a task is built. */
export function lockedTask(store: Store, missionId: string, taskId: string): WorkDocument {
  const row = store.get<WorkRow>(
    'SELECT * FROM work_items WHERE id = ? AND mission_id = ?',
    taskId,
    missionId,
  )
  if (!row) throw notFound('task')
  if (!row.locked || row.parent_id)
    throw new Refusal('PRECONDITION_FAILED', 'A Build starts from a top-level task of the approved plan.')
  return workDocument.parse(JSON.parse(row.document))
}
