import { type WorkDocument, workDocument } from '@quorvane/operating-contracts'
import { IS_DISCUSSION } from '../discussions/discussion.ts'
import { type Happenings, happened } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import type { WorkItem } from './records.ts'

export interface WorkRow {
  id: string
  workspace_id: string
  mission_id: string | null
  parent_id: string | null
  document: string
  locked: 0 | 1
  source_discussion_id: string | null
  /** Its status before it was dropped together with the task above it. */
  dropped_from: WorkDocument['status'] | null
  created_at: string
  updated_at: string
}

export const workItem = (row: WorkRow): WorkItem => ({
  id: row.id,
  document: JSON.parse(row.document) as WorkDocument,
  locked: row.locked === 1,
  sourceDiscussionId: row.source_discussion_id,
  createdAt: row.created_at,
  updatedAt: row.updated_at,
})

/** Read again by today's rules, since an earlier version may have written it. */
export const documentOf = (row: Pick<WorkRow, 'document'>) => workDocument.parse(JSON.parse(row.document))

export const findWorkRow = (store: Store, workspaceId: string, id: string) =>
  store.get<WorkRow>('SELECT * FROM work_items WHERE id = ? AND workspace_id = ?', id, workspaceId)

/** The discussion that a new item belongs to, or that it cites as its source. */
const discussionOf = (store: Store, workspaceId: string, { missionId, evidence }: WorkDocument) =>
  store.get<{ id: string }>(
    `SELECT c.id FROM conversations c JOIN json_each(?) named ON named.value = c.id
     WHERE c.workspace_id = ? AND ${IS_DISCUSSION} LIMIT 1`,
    JSON.stringify([missionId, ...evidence.map(({ ref }) => ref)]),
    workspaceId,
  )?.id

interface Written extends Pick<Happenings['task']['reworded'], 'by'> {
  id: string
  workspaceId: string
  document: WorkDocument
  droppedFrom?: WorkRow['dropped_from']
}

/** The one place where a document reaches its row, with the columns that are read out of it. */
export function writeWorkRow(
  store: Store,
  touch: Touch,
  { id, workspaceId, document, by, droppedFrom = null }: Written,
) {
  const at = store.now().toISOString()
  const columns = {
    mission_id: document.missionId,
    parent_id: document.parentId,
    status: document.status,
    // Goals share these records, and nobody works on what is archived.
    is_task: document.goal || document.archived ? 0 : 1,
    dropped_from: droppedFrom,
    document: JSON.stringify(document),
  }
  const earlier = findWorkRow(store, workspaceId, id)
  if (earlier)
    store.run(
      `UPDATE work_items SET mission_id = ?, parent_id = ?, status = ?, is_task = ?, dropped_from = ?, document = ?, updated_at = ?
       WHERE id = ?`,
      ...Object.values(columns),
      at,
      id,
    )
  else
    store.insert('work_items', {
      id,
      workspace_id: workspaceId,
      ...columns,
      source_discussion_id: discussionOf(store, workspaceId, document),
      created_at: at,
      updated_at: at,
    })
  touch({ workspaceId, entity: 'work_item', id, missionId: document.missionId })
  if (!earlier) return
  const change = { id, workspace_id: workspaceId, before: documentOf(earlier), after: document, by }
  for (const way of becameOf(change)) happened(store, touch, 'task', way, change)
}

export const isDropped = ({ archived, status }: WorkDocument) => archived || status === 'cancelled'
const WORDS = ['title', 'description', 'outcome', 'acceptanceCriteria'] as const

type TaskChange = Exclude<keyof Happenings['task'], 'added'>

/** In this order: whoever ends with its task hears the strongest reason first. */
const BECAME: Record<TaskChange, (before: WorkDocument, after: WorkDocument) => boolean> = {
  reworded: (before, after) => WORDS.some(field => before[field] !== after[field]),
  dropped: (before, after) => isDropped(after) && !isDropped(before),
  wantedAgain: (before, after) => isDropped(before) && !isDropped(after),
  done: (before, after) => after.status === 'done' && before.status !== 'done',
  handedOver: (before, after) => after.executor === 'founder' && before.executor !== 'founder',
  handedBack: (before, after) => before.executor === 'founder' && after.executor !== 'founder',
  placed: (before, after) => after.parentId !== before.parentId,
  moved: (before, after) => after.missionId !== before.missionId,
}

const becameOf = ({ before, after }: { before: WorkDocument; after: WorkDocument }) =>
  (Object.keys(BECAME) as TaskChange[]).filter(way => BECAME[way](before, after))
