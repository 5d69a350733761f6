// Where letters to leads went, and from where they answered.
import { leadMessageAction, type SalesLead } from '@quorvane/operating-contracts'
import { isSameAddress } from '../integrations/gmail/email-address.ts'
import type { Store } from '../store/store.ts'
import { withoutCases } from './keep-said.ts'
import { documentOf, findSalesRow, isPursued, wonStageOf } from './sales-record.ts'

/** Also those of which nobody knows yet whether they went out. */
export const lettersFromHere = (store: Store, workspaceId: string) =>
  store.all<{ leadId: string; messageId: string; to: string }>(
    `SELECT payload ->> '$.leadId' AS leadId, payload ->> '$.letter.messageId' AS messageId,
       payload ->> '$.letter.to' AS "to"
     FROM actions WHERE workspace_id = ? AND type = ? AND status != 'Failed' AND payload ->> '$.letter.messageId' IS NOT NULL ORDER BY rowid`,
    workspaceId,
    leadMessageAction.type,
  )

/** Also others who answered for them. */
export const heardFrom = ({ activities }: SalesLead) =>
  activities.flatMap(({ from }) => (typeof from === 'string' ? from : []))

/** The letter that the next one goes on from: none for the first to a new contact, who knows nothing of the others. */
export function lastLetter(
  store: Store,
  workspaceId: string,
  leadId: string,
  lead: SalesLead,
): { messageId: string; subject: string } | null {
  const sent = lettersFromHere(store, workspaceId).filter(one => one.leadId === leadId)
  const reached = [...sent.map(({ to }) => to), ...heardFrom(lead)]
  if (reached.length && !reached.some(address => isSameAddress(address, lead.email))) return null
  const last = withoutCases(lead).activities.findLast(
    one => one.kind !== 'draft' && !one.platform && typeof one.messageId === 'string',
  )
  return last ? { messageId: last.messageId as string, subject: last.subject ?? '' } : null
}

/** What the next letter is about where the founder names nothing else. */
export const inThread = (answered: { subject: string } | null) => {
  const subject = answered?.subject ?? ''
  return subject && !/^re:/i.test(subject) ? `Re: ${subject}` : subject
}

function leadWrittenTo(store: Store, workspaceId: string, messageId: string) {
  const letter = lettersFromHere(store, workspaceId).find(one => one.messageId === messageId)
  if (!letter) return null
  const lead = documentOf<SalesLead>(findSalesRow(store, workspaceId, letter.leadId))
  const isWon = lead.stageId === wonStageOf(store, workspaceId)
  return { lead, isWon }
}

/** Whether this letter went to a lead who had bought by then, or was given up: Sales looks for no answer of theirs. */
export function isToFormerLead(store: Store, workspaceId: string, messageId: string, by: string): boolean {
  const { lead, isWon } = leadWrittenTo(store, workspaceId, messageId) ?? {}
  if (!lead) return false
  const moved = lead.activities.findLast(one => one.kind === 'stage' && one.followedTo === undefined)
  return (isWon || lead.status === 'lost') && by > (moved?.at ?? lead.stageSince)
}

/**
 * Sales hears whoever answers this letter in its thread. Elsewhere it finds only who writes from the lead's address as it
 * stands there: one of Gmail's is the same with other dots, but no search of a mailbox knows that.
 */
export function isToPursuedLead(store: Store, workspaceId: string, messageId: string, by?: string): boolean {
  const { lead, isWon } = leadWrittenTo(store, workspaceId, messageId) ?? {}
  if (!lead || isWon || !isPursued(lead)) return false
  return by === undefined || by.toLowerCase() === lead.email.trim().toLowerCase()
}
