// A lead's draft goes out at the founder's press, once, whatever way it takes.
import {
  emailAddress,
  handleName,
  leadMessageAction,
  type SalesActivity,
  type SalesLead,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { decide } from '../decisions/decide-action.ts'
import { dispatchSoon, type ExecutionRow } from '../decisions/execution.ts'
import { propose } from '../decisions/propose.ts'
import { mailboxAccess, newMessageId } from '../integrations/gmail-connection.ts'
import { Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { answered, once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { inThread, lastLetter } from './correspondence.ts'
import { channelTo } from './lead-channels.ts'
import { type Letter, marked, placeOf } from './lead-messenger.ts'
import type { SalesRecord } from './records.ts'
import { findLead, writeSalesRecord } from './sales-record.ts'

const draftInput = z.object({
  recordId: idOf('sales_records'),
  activityId: z.string().min(1).max(100).meta({ record: [] }),
  expectedRevision: seenRevision,
})

export const sendSalesDraftEmail = inWorkspace
  .input(draftInput.extend({ requestId }))
  .mutation(async ({ ctx, input }): Promise<{ record: SalesRecord }> => {
    const record = await sendDraft(ctx, 'sendSalesDraftEmail', input, input, (lead, { subject, text }) => {
      if (!emailAddress.safeParse(lead.email).success)
        throw new Refusal('BAD_REQUEST', 'Add an email address to send.')
      const answered = lastLetter(ctx.store, ctx.workspace.id, input.recordId, lead)
      return {
        to: lead.email,
        subject: subject || inThread(answered),
        text,
        answers: answered?.messageId ?? null,
        messageId: newMessageId(mailboxAccess(ctx, ctx.workspace.id).user),
      }
    })
    return { record }
  })

export const sendSalesDraftMessage = inWorkspace
  .input(
    z.object({
      input: draftInput.extend({
        platform: z.string().max(40),
        /** Who gets it, as the founder read it. */
        to: z.string().max(300).optional(),
      }),
      requestId,
    }),
  )
  .mutation(async ({ ctx, input: request }): Promise<{ record: SalesRecord }> => {
    const { platform, to, ...input } = request.input
    const procedure = 'sendSalesDraftMessage'
    const { lead } = findLead(ctx.store, ctx.workspace.id, input.recordId)
    // What went out already must not depend on whether it still could.
    const isKnown = answered(ctx.store, ctx.workspace.id, procedure, request)
    const channel = isKnown ? null : await channelTo(ctx, ctx.workspace.id, input.recordId, lead, platform)
    const record = await sendDraft(ctx, procedure, request, input, (_lead, { text }) => {
      if (!channel?.address)
        throw new Refusal('PRECONDITION_FAILED', channel?.reason ?? 'Nobody can be reached there.')
      if (to !== undefined && handleName(to) !== handleName(channel.address.to))
        throw new Refusal('CONFLICT', `This would reach ${channel.address.to} now. Look again, then send it.`)
      return { ...channel.address, platform, text }
    })
    return { record }
  })

interface Caller extends Services {
  workspace: { id: string }
  account: { id: string }
}

async function sendDraft(
  ctx: Caller,
  procedure: string,
  request: Parameters<typeof once>[3],
  { recordId, activityId, expectedRevision }: z.output<typeof draftInput>,
  letterOf: (lead: SalesLead, draft: SalesActivity) => Letter,
): Promise<SalesRecord> {
  const { store, workspace, account } = ctx
  const executionId = store.write(touch =>
    once(store, workspace.id, procedure, request, () => {
      const { row, lead } = findLead(store, workspace.id, recordId)
      const letter = letterOf(lead, sendable(lead, activityId))
      requireCurrent(lead.revision, expectedRevision)
      const place = { workspaceId: workspace.id, missionId: null, atOnce: true }
      const { id: actionId, actionHash } = propose(ctx, touch, place, leadMessageAction, {
        leadId: row.id,
        draftId: activityId,
        letter,
      })
      const approval = { actionId, decision: 'approve', expectedActionHash: actionHash } as const
      const { executionId } = decide(ctx, account.id, approval)
      const sendingSince = store.now().toISOString()
      writeSalesRecord(
        store,
        touch,
        row,
        marked(lead, activityId, {
          sendingSince,
          sendingOn: 'platform' in letter ? letter.platform : null,
          ...('subject' in letter && { subject: letter.subject }),
        }),
      )
      return executionId!
    }),
  )
  await dispatchSoon(ctx, executionId)
  const { state, summary } = store.get<ExecutionRow>('SELECT * FROM executions WHERE id = ?', executionId)!
  if (state === 'failed') throw new Refusal('PRECONDITION_FAILED', summary)
  if (state === 'unconfirmed') throw new Refusal('CONFLICT', summary, undefined, placeOf(recordId))
  const { row, lead } = findLead(store, workspace.id, recordId)
  return { id: row.id, document: lead }
}

/** The draft, or why it can't go out. */
function sendable({ activities, status }: SalesLead, activityId: string): SalesActivity {
  const draft = activities.find(({ id, kind }) => id === activityId && kind === 'draft')
  if (!draft) throw new Refusal('CONFLICT', 'This draft is gone. It may have been sent already.')
  if (status === 'lost') throw new Refusal('CONFLICT', 'Reopen this lead first.')
  if (!draft.text.trim()) throw new Refusal('BAD_REQUEST', 'Write the message first.')
  return draft
}
