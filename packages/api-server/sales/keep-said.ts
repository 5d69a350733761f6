// What was said with a lead joins its history, and the lead follows: it waits for the founder, or no longer does.
import { randomUUID } from 'node:crypto'
import { dayIn, type SalesActivity, type SalesLead } from '@quorvane/operating-contracts'
import { timezoneOf, todayOf } from '../account/clock.ts'
import { isSameAddress } from '../integrations/gmail/email-address.ts'
import type { Store } from '../store/store.ts'
import { dayAfterAnswer, documentOf, findSalesRow, ownDay, writeSalesRecord } from './sales-record.ts'

export interface Said {
  kind: 'reply' | 'sent'
  messageId: string
  text: string
  at: string
  platform?: string
  subject?: string
  /** The address that a letter came from. */
  from?: string
  /** The day to come that the founder had set for the lead. */
  dueDateBefore?: string
}

/** Stages in which nobody has answered yet. */
const BEFORE_REPLY = ['found', 'qualified', 'contacted']

/** They write from another address than the one that messages go to. */
export interface Moved {
  to: string
  /** Where the last letter to them went; null where they are back at an address that was known before. */
  from: string | null
}

/** What was said, the oldest first. */
export function keepSaid(
  store: Store,
  workspaceId: string,
  leadId: string,
  said: readonly Said[],
  moved: Moved | null = null,
) {
  store.write(touch => {
    const row = findSalesRow(store, workspaceId, leadId)
    const lead = documentOf<SalesLead>(row)
    const since = firstMessage(lead)?.at ?? ''
    const known = new Set(messageIdsOf(lead))
    const news = said.filter(one => !known.has(one.messageId) && one.at > since)
    // Who wrote first is a find, until the founder answers.
    if (!news.length || (!since && news.every(isReply))) return
    const isActive = lead.status === 'active'
    // The day of a call waits behind the reply that agrees to it.
    const dueDateBefore = isActive ? ownDay(store, workspaceId, lead) : null
    const isFirst = isActive && BEFORE_REPLY.includes(lead.stageId) && news.some(isReply)
    // What the founder typed since then stays.
    const left = moved?.from ?? followedTo(lead)
    const isMoved =
      moved !== null &&
      left !== null &&
      isSameAddress(lead.email, left) &&
      !isSameAddress(lead.email, moved.to)
    writeSalesRecord(store, touch, row, {
      ...lead,
      ...(isMoved && { email: moved.to }),
      activities: [
        ...news
          .map(one => (dueDateBefore && isReply(one) ? { ...one, dueDateBefore } : one))
          .reduce(withNews, lead.activities),
        ...(isMoved ? [toldOf(moved, lead.email, news.at(-1)!.at)] : []),
      ],
      ...(isActive && { dueDate: dueAfter(store, workspaceId, lead, news) }),
      ...(isFirst && { stageId: 'replied', stageSince: store.now().toISOString() }),
    })
  })
}

/** What a mail server says of a letter that did not arrive. */
export interface Bounce {
  id: string
  /** That letter. */
  answers: string
  text: string
  at: string
}

/** Nobody answers such a letter: the founder looks at it today, unless more was said since. It is itself nothing said. */
export function keepBounces(store: Store, workspaceId: string, leadId: string, bounces: readonly Bounce[]) {
  store.write(touch => {
    const row = findSalesRow(store, workspaceId, leadId)
    const lead = documentOf<SalesLead>(row)
    const known = bounceIdsOf(lead)
    const news = bounces.filter(({ id }) => !known.includes(id))
    if (!news.length) return
    const last = lead.activities.findLast(({ kind }) => kind === 'sent' || kind === 'reply')
    const isDue = lead.status === 'active' && news.some(({ answers }) => answers === last?.messageId)
    writeSalesRecord(store, touch, row, {
      ...lead,
      activities: [
        ...lead.activities,
        ...news.map(({ id, text, at }) => ({
          id: randomUUID(),
          kind: 'note' as const,
          text,
          at,
          bounceId: id,
        })),
      ],
      ...(isDue && { dueDate: todayOf(store, workspaceId) }),
    })
  })
}

/**
 * A reply is new whenever it came; a letter that went out before a known one doesn't answer it. Only of letters are both
 * times told by one clock.
 */
function withNews(activities: SalesActivity[], one: Said): SalesActivity[] {
  const isLetter = !isReply(one) && !one.platform
  const later = activities.findIndex(
    ({ kind, platform, at }) => isLetter && kind === 'reply' && !platform && at > one.at,
  )
  return activities.toSpliced(later < 0 ? activities.length : later, 0, { id: randomUUID(), ...one })
}

const isReply = ({ kind }: Said) => kind === 'reply'

const toldOf = ({ to }: Moved, before: string, at: string): SalesActivity => ({
  id: randomUUID(),
  kind: 'stage',
  text: `Answered from ${to}. Messages go there now${before && `, and no longer to ${before}`}.`,
  at,
  followedTo: to,
})

/** The address that nobody typed: messages go there since somebody answered from it, perhaps a colleague of the lead. */
const followedTo = ({ activities }: SalesLead) =>
  (activities.findLast(one => one.followedTo !== undefined)?.followedTo ?? null) as string | null

/** A reply needs the founder today, until it is answered. Any other message settles only what was due by then. */
function dueAfter(store: Store, workspaceId: string, lead: SalesLead, news: Said[]) {
  const { dueDate, activities } = lead
  const last = news.at(-1)!
  if (isReply(last)) return todayOf(store, workspaceId)
  const day = dayIn(new Date(last.at), timezoneOf(store, workspaceId))
  const wasDue = news.some(isReply) || (dueDate !== null && dueDate <= day)
  if (!wasDue) return dueDate
  return dayAfterAnswer(store, workspaceId, { lead, activities: [...activities, ...news], day })
}

export const firstMessage = ({ activities }: SalesLead) => activities.find(({ kind }) => kind === 'sent')

export const messageIdsOf = ({ activities }: Pick<SalesLead, 'activities'>) =>
  activities.flatMap(({ messageId }) => (typeof messageId === 'string' ? messageId : []))

export const bounceIdsOf = ({ activities }: SalesLead) =>
  activities.flatMap(({ bounceId }) => (typeof bounceId === 'string' ? bounceId : []))

/** Unless more was said since: whoever didn't get the last letter isn't silent. */
export function lastBounceOf({ activities }: SalesLead) {
  const inTime = activities.toSorted((one, other) => Date.parse(one.at) - Date.parse(other.at))
  const last = inTime.findLast(({ kind, bounceId }) => kind === 'sent' || kind === 'reply' || bounceId)
  return last?.bounceId ? last : null
}
