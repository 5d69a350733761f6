import { randomUUID } from 'node:crypto'
import { type WorkDocument, workDocument } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { isUnderWay } from '../builds/tell-initiative.ts'
import { findConversationIn } from '../conversations/conversation.ts'
import { notFound } from '../refusal.ts'
import { seenRevision } from '../store/current.ts'
import { requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { saveOnce } from '../store/save-once.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { tellAgent } from '../turns/tell-agent.ts'
import type { WorkItem } from './records.ts'
import { saveWork } from './save-work.ts'
import { taskNames } from './task-words.ts'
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

/** What the founder says by hand of a task that needn't be done any more, or that was left to their review. */
function decidedNow(before: WorkDocument, { status, executor }: WorkDocument): string | null {
  if (status === before.status) return null
  if (status === 'cancelled') return 'Dropped by the founder'
  if (executor === 'founder') return status === 'done' ? 'Done by the founder' : null
  if (status === 'done') return 'Marked done by the founder'
  return before.status === 'in_review' ? 'Not accepted by the founder' : null
}

/** What the founder had noted before is no wish for what they accept now. */
const isOldNote = (before: WorkDocument, { status, deviationNote }: WorkDocument) =>
  status === 'done' && deviationNote === before.deviationNote

const isLast = (store: Store, missionId: string) =>
  !isUnderWay(store, missionId) &&
  !store.get(
    `SELECT 1 FROM work_items WHERE mission_id = ? AND is_task = 1 AND status NOT IN ('done', 'cancelled')`,
    missionId,
  )

export const saveWorkItem = inWorkspace
  .input(
    z.object({
      recordId: idOf('work_items').optional(),
      expectedRevision: seenRevision.optional(),
      requestId,
      document: workDocument,
    }),
  )
  .mutation(
    ({ ctx: { store, workspace }, input }): WorkItem =>
      store.write(touch => {
        const { document } = input
        const { id } = saveOnce(store, workspace.id, 'saveWorkItem', input, {
          id: input.recordId,
          expectedRevision: input.expectedRevision,
          find(id) {
            const row = findWorkRow(store, workspace.id, id)
            if (!row) throw notFound('work item')
            return row
          },
          revisionOf: row => documentOf(row).revision,
          write(known) {
            if (document.missionId) findConversationIn(store, workspace, document.missionId)
            const id = known?.id ?? randomUUID()
            const saved = saveWork(store, touch, { workspaceId: workspace.id, id, fields: document })
            const before = known?.locked && documentOf(known)
            const what = before && decidedNow(before, saved)
            if (what && saved.missionId)
              tellAgent(
                store,
                touch,
                saved.missionId,
                {
                  what,
                  about: { kind: 'task', id, name: taskNames(store)(id) },
                  // A turn that already runs reads no tasks again, and what was dropped is no longer among them.
                  text: [saved.completionSummary, !isOldNote(before, saved) && saved.deviationNote]
                    .filter(Boolean)
                    .join('\n\n'),
                },
                // Its agent waits for what the plan leaves to the founder, and for their review; after the last task it
                // closes.
                {
                  goesOn:
                    saved.executor === 'founder' ||
                    before.status === 'in_review' ||
                    isLast(store, saved.missionId),
                },
              )
            return { id, revision: saved.revision }
          },
        })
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
