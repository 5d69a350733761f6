import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { findConversationIn } from '../conversations/conversation.ts'
import { notFound, Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'
import type { WorkItem } from './records.ts'
import { type WorkDocument, workDocument } from './work-document.ts'
import { findWorkRow, type WorkRow, workItem, writeWorkRow } from './work-rows.ts'

export const listWorkItems = inWorkspace.query(({ ctx: { store, workspace } }): WorkItem[] =>
  store
    .all<WorkRow>('SELECT * FROM work_items WHERE workspace_id = ? ORDER BY rowid', workspace.id)
    .map(workItem),
)

export const getWorkItem = inWorkspace
  .input(z.object({ recordId: z.string() }))
  .query(({ ctx: { store, workspace }, input }): WorkItem | null => {
    const row = findWorkRow(store, workspace.id, input.recordId)
    return row ? workItem(row) : null
  })

/** What stays open to the founder in an item of an approved plan. */
const OPEN_WHEN_LOCKED = new Set(['revision', 'status', 'completionSummary', 'deviationNote', 'evidence'])

const STALE = 'This changed since you opened it. Load the latest version, then save again.'

export const saveWorkItem = inWorkspace
  .input(
    z.object({
      recordId: z.string().optional(),
      expectedRevision: z.int().optional(),
      document: workDocument,
    }),
  )
  .mutation(
    ({ ctx: { store, workspace }, input: { recordId, expectedRevision, document } }): WorkItem =>
      store.write(touch => {
        const row = recordId ? findWorkRow(store, workspace.id, recordId) : undefined
        if (recordId && !row) throw notFound('work item')
        const earlier = row && workItem(row)
        if (earlier && earlier.document.revision !== expectedRevision) throw new Refusal('CONFLICT', STALE)
        if (earlier?.locked) requireOpenFields(earlier.document, document)
        requirePlace(store, workspace, document, recordId)

        const id = recordId ?? randomUUID()
        // A client that doesn't know a field must not take it away.
        const saved = { ...earlier?.document, ...document, revision: (earlier?.document.revision ?? 0) + 1 }
        writeWorkRow(store, touch, { id, workspaceId: workspace.id, document: saved })
        return workItem(findWorkRow(store, workspace.id, id)!)
      }),
  )

function requireOpenFields(earlier: WorkDocument, next: WorkDocument) {
  const changed = Object.keys(next).some(
    field => !OPEN_WHEN_LOCKED.has(field) && JSON.stringify(next[field]) !== JSON.stringify(earlier[field]),
  )
  if (changed)
    throw new Refusal(
      'PRECONDITION_FAILED',
      'This is part of an approved plan. Propose a change of the plan in its Initiative.',
    )
}

/** What an item belongs to must lie in its workspace, and no item may stand beneath itself. */
function requirePlace(store: Store, workspace: WorkspaceRow, document: WorkDocument, id: string | undefined) {
  if (document.missionId) findConversationIn(store, workspace, document.missionId)
  const above = new Set(id ? [id] : [])
  for (let parentId = document.parentId; parentId; ) {
    if (above.has(parentId)) throw new Refusal('BAD_REQUEST', 'Work can’t be a subtask of itself.')
    above.add(parentId)
    const parent = findWorkRow(store, workspace.id, parentId)
    if (!parent) throw notFound('work item')
    parentId = parent.parent_id
  }
}

/** Settles a goal that an agent framed. Deciding it again changes nothing. */
export const decideConversationGoal = inWorkspace
  .input(z.object({ id: z.string(), decision: z.enum(['keep', 'drop']) }))
  .mutation(({ ctx: { store, workspace }, input: { id, decision } }): void =>
    store.write(touch => {
      const row = findWorkRow(store, workspace.id, id)
      const document = row && workItem(row).document
      if (!document?.goal) throw notFound('goal')
      const { goal, revision } = document
      if (goal.proposedBy !== 'agent' || goal.kept !== false || document.archived) return
      const decided =
        decision === 'keep'
          ? { goal: { ...goal, kept: true } }
          : { archived: true, status: 'cancelled' as const }
      writeWorkRow(store, touch, {
        id,
        workspaceId: workspace.id,
        document: { ...document, ...decided, revision: revision + 1 },
      })
    }),
  )
