// A lead's draft goes out at the founder's press, once.
import { leadMessageAction, type SalesLead } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { decide } from '../decisions/decide-action.ts'
import { dispatchSoon, type ExecutionRow } from '../decisions/execution.ts'
import { propose } from '../decisions/propose.ts'
import { mailboxAccess, newMessageId } from '../integrations/gmail-connection.ts'
import { Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { marked } from './lead-messenger.ts'
import type { SalesRecord } from './records.ts'
import { findLead, writeSalesRecord } from './sales-record.ts'

export const sendSalesDraftEmail = inWorkspace
  .input(
    z.object({
      recordId: idOf('sales_records'),
      activityId: z.string().min(1).max(100).meta({ record: [] }),
      expectedRevision: seenRevision,
      requestId,
    }),
  )
  .mutation(async ({ ctx, input }): Promise<{ record: SalesRecord }> => {
    const { store, workspace, account } = ctx
    const executionId = store.write(touch =>
      once(store, workspace.id, 'sendSalesDraftEmail', input, () => {
        const { row, lead } = findLead(store, workspace.id, input.recordId)
        const letter = sendable(lead, input.activityId)
        requireCurrent(lead.revision, input.expectedRevision)
        const messageId = newMessageId(mailboxAccess(ctx, workspace.id).user)
        const place = { workspaceId: workspace.id, missionId: null, atOnce: true }
        const { id: actionId, actionHash } = propose(ctx, touch, place, leadMessageAction, {
          leadId: row.id,
          draftId: input.activityId,
          letter: { ...letter, messageId },
        })
        const approval = { actionId, decision: 'approve', expectedActionHash: actionHash } as const
        const { executionId } = decide(ctx, account.id, approval)
        const sendingSince = store.now().toISOString()
        writeSalesRecord(store, touch, row, marked(lead, input.activityId, { sendingSince }))
        return executionId!
      }),
    )
    await dispatchSoon(ctx, executionId)
    const { state, summary } = store.get<ExecutionRow>('SELECT * FROM executions WHERE id = ?', executionId)!
    if (state === 'failed' || state === 'unconfirmed')
      throw new Refusal(state === 'failed' ? 'PRECONDITION_FAILED' : 'CONFLICT', summary)
    const { row, lead } = findLead(store, workspace.id, input.recordId)
    return { record: { id: row.id, document: lead } }
  })

/** The draft as a letter, or why it can't go out. */
function sendable({ activities, email, status }: SalesLead, activityId: string) {
  const draft = activities.find(({ id, kind }) => id === activityId && kind === 'draft')
  if (!draft) throw new Refusal('CONFLICT', 'This draft is gone. It may have been sent already.')
  if (status === 'lost') throw new Refusal('CONFLICT', 'Reopen this lead first.')
  if (!z.email().safeParse(email).success) throw new Refusal('BAD_REQUEST', 'Add an email address to send.')
  if (!draft.text.trim()) throw new Refusal('BAD_REQUEST', 'Write the message first.')
  const before = activities.findLast(one => one.kind !== 'draft' && typeof one.messageId === 'string')
  return {
    to: email,
    subject: draft.subject ?? '',
    text: draft.text,
    answers: (before?.messageId as string | undefined) ?? null,
  }
}
