import { randomUUID } from 'node:crypto'
import { workDocument } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { findConversationIn } from '../conversations/conversation.ts'
import { notFound } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { once } from '../store/once.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import type { WorkItem } from './records.ts'
import { saveWork } from './save-work.ts'
import { documentOf, findWorkRow, type WorkRow, workItem, writeWorkRow } from './work-rows.ts'

export const listWorkItems = inWorkspace.query(({ ctx: { store, workspace } }): WorkItem[] =>
  store
    .all<WorkRow>('SELECT * FROM work_items WHERE workspace_id = ? ORDER BY rowid', workspace.id)
    .map(workItem),
)

export const getWorkItem = inWorkspace
  .input(z.object({ recordId: idOf('work_items') }))
  .query(({ ctx: { store, workspace }, input }): WorkItem | null => {
    const row = findWorkRow(store, workspace.id, input.recordId)
    return row ? workItem(row) : null
  })

export const saveWorkItem = inWorkspace
  .input(
    z.object({
      recordId: idOf('work_items').optional(),
      expectedRevision: seenRevision.optional(),
      /** Of new work: it names the item, so one that is saved again with other words stays one. */
      requestId: madeId.optional(),
      document: workDocument,
    }),
  )
  .mutation(
    ({ ctx: { store, workspace }, input: { recordId, expectedRevision, requestId, document } }): WorkItem =>
      store.write(touch => {
        const id = recordId ?? once(store, workspace.id, 'saveWorkItem', { requestId }, randomUUID)
        const row = findWorkRow(store, workspace.id, id)
        if (recordId && !row) throw notFound('work item')
        if (row) requireCurrent(documentOf(row).revision, recordId ? expectedRevision : 1)
        if (document.missionId) findConversationIn(store, workspace, document.missionId)
        saveWork(store, touch, { workspaceId: workspace.id, id, fields: document })
        return workItem(findWorkRow(store, workspace.id, id)!)
      }),
  )

/** Settles a goal that an agent framed. Deciding it again changes nothing. */
export const decideConversationGoal = inWorkspace
  .input(z.object({ id: idOf('work_items'), decision: z.enum(['keep', 'drop']) }))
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
