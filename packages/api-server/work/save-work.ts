import { emptyWorkDocument, type WorkDocument, workDocument } from '@quorvane/operating-contracts'
import type { Happenings } from '../happenings/happening.ts'
import { checked, notFound, Refusal } from '../refusal.ts'
import { canonicalJson } from '../store/canonical-json.ts'
import type { Store, Touch } from '../store/store.ts'
import { documentOf, findWorkRow, writeWorkRow } from './work-rows.ts'

/** What stays open in an item of an approved plan. */
const OPEN_WHEN_LOCKED = new Set(['revision', 'status', 'completionSummary', 'deviationNote', 'evidence'])

interface Change extends Pick<Happenings['task']['reworded'], 'by'> {
  workspaceId: string
  id: string
  /** The fields that change; all others stay, also those that nobody here knows. */
  fields: Partial<WorkDocument>
  /** The founder approved exactly this change of a locked plan. */
  approved?: boolean
}

/** Creates an opportunity, a task or a goal, or changes some of its fields. */
export function saveWork(
  store: Store,
  touch: Touch,
  { workspaceId, id, fields, approved = false, by }: Change,
): WorkDocument {
  const row = findWorkRow(store, workspaceId, id)
  const earlier = row ? documentOf(row) : emptyWorkDocument()
  const document = checked(workDocument, { ...earlier, ...fields, revision: earlier.revision + 1 })
  if (row?.locked && !approved) requireOpenFields(earlier, document)
  const { missionId, parentId } = document
  const isNew = parentId !== earlier.parentId
  if (parentId && (isNew || !row?.locked))
    requireParent(store, { workspaceId, id, parentId, missionId, isNew, approved })
  writeWorkRow(store, touch, { id, workspaceId, document, by })
  if (approved) store.run('UPDATE work_items SET locked = 1 WHERE id = ?', id)
  return document
}

const isLocked = () =>
  new Refusal(
    'PRECONDITION_FAILED',
    'This is part of an approved plan. Propose a change of the plan in its Initiative.',
  )

function requireOpenFields(earlier: WorkDocument, next: WorkDocument) {
  const same = (field: string) => canonicalJson(next[field] ?? null) === canonicalJson(earlier[field] ?? null)
  if (Object.keys(next).some(field => !OPEN_WHEN_LOCKED.has(field) && !same(field))) throw isLocked()
}

interface Placed {
  workspaceId: string
  id: string
  parentId: string
  missionId: string | null
  /** It didn't stand there before. */
  isNew: boolean
  approved: boolean
}

/** No item stands beneath itself, and none joins an approved task unasked. */
function requireParent(store: Store, { workspaceId, id, parentId, missionId, isNew, approved }: Placed) {
  const above = new Set([id])
  for (let next: string | null = parentId; next; ) {
    if (above.has(next)) throw new Refusal('BAD_REQUEST', 'Work can’t be a subtask of itself.')
    above.add(next)
    const parent = findWorkRow(store, workspaceId, next)
    if (!parent) throw notFound('work item')
    // One that stood there in the same initiative, unapproved, was put away when the founder read the plan.
    if (parent.locked && !approved && (isNew || parent.mission_id === missionId)) throw isLocked()
    next = parent.parent_id
  }
}
