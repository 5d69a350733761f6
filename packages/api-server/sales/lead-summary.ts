import type { SalesLead } from '@quorvane/operating-contracts'
import { chosenDay } from './due-day.ts'
import { lastBounceOf } from './keep-said.ts'
import type { SalesLeadSummary } from './records.ts'
import { documentOf, isWaiting, type SalesRow } from './sales-record.ts'

export function leadSummary(row: SalesRow): SalesLeadSummary {
  const document = documentOf<SalesLead>(row)
  const { activities, notes, ...lead } = document
  const inTime = activities.toSorted((one, other) => Date.parse(one.at) - Date.parse(other.at))
  const sent = inTime.filter(one => one.kind === 'sent')
  const firstReply = inTime.findIndex(one => one.kind === 'reply')
  const before = inTime.slice(0, Math.max(0, firstReply))
  return {
    kind: 'lead',
    id: row.id,
    revision: lead.revision,
    title: lead.title,
    company: lead.company,
    contactName: lead.contactName,
    email: lead.email,
    note: notes.slice(0, 500),
    archived: lead.archived,
    audienceId: lead.audienceId,
    source: lead.source,
    fit: lead.fit,
    stageId: lead.stageId,
    stageSince: lead.stageSince,
    status: lead.status,
    lostReasonId: lead.lostReasonId,
    dueDate: lead.dueDate,
    valueCents: lead.valueCents,
    currency: lead.currency,
    outcome: lead.outcome,
    fields: lead.fields,
    touches: sent.length,
    sentAt: sent.map(one => one.at),
    replyTouch: before.filter(one => one.kind === 'sent').length || null,
    unansweredReply: isWaiting({ activities }),
    lastReply: activities.findLast(one => one.kind === 'reply')?.text ?? null,
    notDelivered: lastBounceOf({ activities })?.text,
    ...(lead.dueDate !== null && lead.dueDate === chosenDay(document) && { agreedStep: lead.nextStep }),
    lastActivityAt: inTime.at(-1)?.at ?? lead.stageSince,
    hasDraft: activities.some(one => one.kind === 'draft'),
  }
}
