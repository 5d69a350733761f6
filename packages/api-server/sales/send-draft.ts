// A lead's draft goes out at the founder's press, once. It is marked before it leaves: were Quorvane to end in
// between, the founder learns that it may have gone out, and nothing sends it again by itself.
import { addDays, type SalesActivity, type SalesLead } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { todayOf } from '../automations/schedule.ts'
import { openMailbox } from '../integrations/gmail-connection.ts'
import { Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { SalesRecord } from './records.ts'
import { findLead, pipelineOf, writeSalesRecord } from './sales-record.ts'

const UNDER_WAY_MS = 120_000

const draftInput = z.object({
  recordId: idOf('sales_records'),
  activityId: z.string().min(1).max(100).meta({ record: [] }),
  expectedRevision: seenRevision,
})

export const sendSalesDraftEmail = inWorkspace
  .input(draftInput)
  .mutation(
    async ({ ctx, input: { recordId, activityId, expectedRevision } }): Promise<{ record: SalesRecord }> => {
      const { store, workspace } = ctx
      const read = () => findLead(store, workspace.id, recordId)
      const change = (to: (lead: SalesLead) => SalesLead) =>
        store.write(touch => {
          const { row, lead } = read()
          return writeSalesRecord(store, touch, row, to(lead))
        })

      const letter = sendable(read().lead, activityId, store.now())
      requireCurrent(read().lead.revision, expectedRevision)
      const mailbox = await openMailbox(ctx, workspace.id)
      const messageId = mailbox.newId()
      // Meanwhile another window may have sent it, or the founder changed it.
      change(lead => {
        requireCurrent(lead.revision, expectedRevision)
        sendable(lead, activityId, store.now())
        return marked(lead, activityId, { sendingSince: store.now().toISOString(), messageId })
      })
      try {
        await mailbox.send({ ...letter, messageId })
        const sent: SalesActivity = {
          id: activityId,
          kind: 'sent',
          subject: letter.subject,
          text: letter.text,
          at: store.now().toISOString(),
          messageId,
        }
        return { record: change(lead => afterSending(store, workspace.id, lead, sent)) }
      } catch (cause) {
        if (!(cause instanceof Refusal))
          throw new Refusal(
            'CONFLICT',
            'Gmail did not confirm the message. Look into its sent mail before you send it again.',
          )
        change(lead => marked(lead, activityId, NOT_SENT))
        throw cause
      }
    },
  )

/** The draft as a letter, or why it can't go out. */
function sendable({ activities, email, status }: SalesLead, activityId: string, now: Date) {
  const draft = activities.find(({ id, kind }) => id === activityId && kind === 'draft')
  if (!draft) throw new Refusal('CONFLICT', 'This draft is gone. It may have been sent already.')
  if (status === 'lost') throw new Refusal('CONFLICT', 'Reopen this lead first.')
  if (!z.email().safeParse(email).success) throw new Refusal('BAD_REQUEST', 'Add an email address to send.')
  if (!draft.text.trim()) throw new Refusal('BAD_REQUEST', 'Write the message first.')
  requireNotUnderWay(draft, now)
  const before = activities.findLast(one => one.kind !== 'draft' && typeof one.messageId === 'string')
  return {
    to: email,
    subject: draft.subject ?? '',
    text: draft.text,
    answers: (before?.messageId as string | undefined) ?? null,
  }
}

function requireNotUnderWay({ sendingSince }: SalesActivity, now: Date) {
  if (sendingSince && now.getTime() - Date.parse(String(sendingSince)) < UNDER_WAY_MS)
    throw new Refusal('CONFLICT', 'This message is on its way already.')
}

/** The founder looked into Gmail and says whether a message went out whose sending was not confirmed. */
export const settleSalesDraft = inWorkspace
  .input(draftInput.extend({ sent: z.boolean() }))
  .mutation(({ ctx: { store, workspace }, input }): { record: SalesRecord } =>
    store.write(touch => {
      const { row, lead } = findLead(store, workspace.id, input.recordId)
      requireCurrent(lead.revision, input.expectedRevision)
      const draft = lead.activities.find(({ id, kind }) => id === input.activityId && kind === 'draft')
      if (!draft?.sendingSince) throw new Refusal('CONFLICT', 'This no longer waits for your word.')
      requireNotUnderWay(draft, store.now())
      const { sendingSince, ...letter } = draft
      const next = input.sent
        ? afterSending(store, workspace.id, lead, { ...letter, kind: 'sent', at: String(sendingSince) })
        : marked(lead, draft.id, NOT_SENT)
      return { record: writeSalesRecord(store, touch, row, next) }
    }),
  )

const marked = (
  lead: SalesLead,
  activityId: string,
  mark: { sendingSince: string | null; messageId: string | null },
): SalesLead => ({
  ...lead,
  activities: lead.activities.map(one => (one.id === activityId ? { ...one, ...mark } : one)),
})
const NOT_SENT = { sendingSince: null, messageId: null }

/** The message joins the history, and the lead waits for as long as the follow-up says. */
function afterSending(store: Store, workspaceId: string, lead: SalesLead, sent: SalesActivity): SalesLead {
  const { cadenceDays } = pipelineOf(store, workspaceId).document
  const activities = [...lead.activities.filter(({ id }) => id !== sent.id), sent]
  const touches = activities.filter(({ kind }) => kind === 'sent').length
  const wait = cadenceDays[touches - 1] ?? cadenceDays.at(-1)!
  const isFirst = lead.stageId === 'found' || lead.stageId === 'qualified'
  return {
    ...lead,
    ...(isFirst && { stageId: 'contacted', stageSince: sent.at }),
    dueDate: addDays(todayOf(store, workspaceId), wait),
    activities,
  }
}
