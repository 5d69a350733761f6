// What was said with a lead joins its history, and the lead follows: it waits for the founder, or no longer does.
import { randomUUID } from 'node:crypto'
import { dayIn, oneLine, type SalesActivity, type SalesLead, saysSame } from '@quorvane/operating-contracts'
import { timezoneOf, todayOf } from '../account/clock.ts'
import { connectionsOf } from '../integrations/connection.ts'
import { isSameAddress } from '../integrations/gmail/email-address.ts'
import { bringsCases, casesReadAt } from '../integrations/gmail-connection.ts'
import { notify } from '../notifications/notify.ts'
import type { Store } from '../store/store.ts'
import { chosenDay, dueAfterMessage, dueOn } from './due-day.ts'
import {
  documentOf,
  findSalesRow,
  type History,
  isPursued,
  isWaiting,
  lastSaid,
  type SalesRow,
  wonStageOf,
  writeSalesRecord,
} from './sales-record.ts'

export interface Said {
  kind: 'reply' | 'sent'
  messageId: string
  text: string
  at: string
  platform?: string
  subject?: string
  /** The address that a letter came from. */
  from?: string
  /** Of a letter that stands in a customer's case. */
  caseId?: string
  /** The founder wrote it in the network itself. */
  isFromPhone?: boolean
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
    const won = wonStageOf(store, workspaceId)
    const isOpen = lead.status === 'active' && lead.stageId !== won
    const [mailbox] = isOpen ? [] : connectionsOf(store, workspaceId, 'gmail')
    // Of whom nobody pursues, a letter is heard once it is known whether it became a case.
    const sortedUntil = mailbox && casesReadAt(store, mailbox)
    const isSorted = ({ platform, at }: Said) => sortedUntil === undefined || !!platform || at <= sortedUntil
    const news = said.filter(one => !known.has(one.messageId) && one.at > since && isSorted(one))
    if (!news.length || (isFind(lead) && news.every(isReply))) return
    // What the founder typed since then stays.
    const left = moved?.from ?? followedTo(lead)
    const isMoved =
      moved !== null &&
      left !== null &&
      isSameAddress(lead.email, left) &&
      !isSameAddress(lead.email, moved.to)
    const told = news.reduce((before, one) => hear(store, workspaceId, before, one), lead)
    const { dueDate } = lead
    const heard =
      !isWaiting(told) && isAgreed(store, row, news) ? { ...told, dueDate, chosenDay: dueDate } : told
    writeSalesRecord(store, touch, row, {
      ...heard,
      ...(isMoved && {
        email: moved.to,
        activities: [...heard.activities, toldOf(moved, lead.email, news.at(-1)!.at)],
      }),
    })
    // What is told among the cases, or with a network's messages, is no news of Sales. An answer to what the founder began,
    // as with an invoice from Gmail, becomes no case.
    const isElsewhere = ({ caseId, platform, messageId }: Said) =>
      caseId || (sortedUntil !== undefined && (platform || standsInCase(store, workspaceId, messageId)))
    const answer = news.slice(news.findLastIndex(one => !isReply(one)) + 1).findLast(one => !isElsewhere(one))
    if (answer && isWaiting(told))
      notify(store, touch, workspaceId, {
        kind: 'reply_pending',
        title: `${lead.title} answered`,
        body: answer.text,
        // Beside the list, where the answer stands on top: on the lead's own page it is the last thing.
        route: `/sales?lead=${leadId}`,
        waitsFor: leadId,
      })
  })
}

const standsInCase = (store: Store, workspaceId: string, letter: string) =>
  !!store.get('SELECT 1 FROM case_messages WHERE workspace_id = ? AND outside_id = ?', workspaceId, letter)

/** What customers, and those whom nobody pursues any more, write to the mailbox is told among the cases. */
export const hearsCustomers = (store: Store, workspaceId: string) =>
  connectionsOf(store, workspaceId, 'gmail').some(mailbox => bringsCases(store, mailbox))

/** Who wrote first is a find, until the founder answers, be it in a customer's case. */
const isFind = (lead: History) => !firstMessage(lead) && !lastSaid(lead)?.caseId

/** Whether the founder hears from Sales what this lead writes on a network, which no mailbox makes a case of. */
export function tellsOf(store: Store, workspaceId: string, leadId: string): boolean {
  const lead = documentOf<SalesLead>(findSalesRow(store, workspaceId, leadId))
  const won = wonStageOf(store, workspaceId)
  const isOpen = isPursued(lead) && lead.stageId !== won
  return !isFind(lead) && !lead.archived && (isOpen || !hearsCustomers(store, workspaceId))
}

/**
 * The founder chose the lead's day since these words were said, perhaps because of them, and before they were known here. An
 * answer in a customer's case settles no call that is due, and gives no day to who is to have none.
 */
function isAgreed(store: Store, row: SalesRow, news: readonly Said[]): boolean {
  const lead = documentOf<SalesLead>(row)
  const { dueDate, stageId } = lead
  if (dueDate !== chosenDay(lead)) return false
  const isElsewhere = !BEFORE_REPLY.includes(stageId) && news.every(({ caseId }) => caseId)
  const isAhead = dueDate !== null && dueDate > todayOf(store, row.workspace_id)
  return isElsewhere || (isAhead && row.updated_at > news[0]!.at)
}

/** They wrote this draft, or changed what an agent had proposed. */
export const isFounders = (one: SalesActivity) =>
  one.kind === 'draft' &&
  one.text.trim() !== '' &&
  !(one.proposed && saysSame(one, one.proposed as SalesActivity))

/**
 * The founder wrote since then, as from Gmail itself. A draft that they sent so is done. An agent's other one would say the
 * same again, and stays as a note; their own stays ready, as does any beside other words in a customer's case.
 */
function withoutOutdated(activities: SalesActivity[], { text, at, caseId }: Said): SalesActivity[] {
  return activities.flatMap(one => {
    if (one.kind !== 'draft' || one.sendingSince || one.at >= at) return one
    if (oneLine(text).includes(oneLine(one.text))) return []
    if (caseId || isFounders(one)) return one
    return {
      id: randomUUID(),
      kind: 'note',
      at,
      text: `The draft that lay here before you wrote:\n${one.text}`,
    }
  })
}

/** A reply needs the founder today, until it is answered. Any other message settles only what was due by then. */
function hear(store: Store, workspaceId: string, before: SalesLead, one: Said): SalesLead {
  const held = isReply(one) ? before.activities : withoutOutdated(before.activities, one)
  const lead = { ...before, activities: withNews(held, one) }
  const isFirst = isReply(one) && BEFORE_REPLY.includes(lead.stageId)
  const stage = isFirst && { stageId: 'replied', stageSince: store.now().toISOString() }
  if (lead.status !== 'active') return { ...lead, ...stage }
  const day = dayIn(new Date(one.at), timezoneOf(store, workspaceId))
  if (isReply(one)) return { ...lead, ...dueOn(lead, todayOf(store, workspaceId), day), ...stage }
  // “Sure, I call at two” leaves the call of that day due.
  if (one.isFromPhone && firstMessage(before) && chosenDay(before) === day) return lead
  const wasDue = before.dueDate !== null && (isWaiting(before) || before.dueDate <= day)
  return wasDue && !isWaiting(lead)
    ? { ...lead, ...dueAfterMessage(store, workspaceId, before, { activities: lead.activities, day }) }
    : lead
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
    const last = lastSaid(lead)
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
      ...(isDue && dueOn(lead, todayOf(store, workspaceId))),
    })
  })
}

/**
 * A reply is new whenever it came; what went out before a known one doesn't answer it, though it is heard of later. Of one
 * network, whose clock isn't that of answers from here, the order in which it was heard counts.
 */
function withNews(activities: SalesActivity[], one: Said): SalesActivity[] {
  const isInOneTalk = (platform: unknown) => one.platform !== undefined && platform === one.platform
  const later = activities.findIndex(
    ({ kind, platform, at }) => !isReply(one) && kind === 'reply' && !isInOneTalk(platform) && at > one.at,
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

/** What Sales itself said and heard: letters that stand in a customer's case go on there. */
export const withoutCases = <Lead extends History>(lead: Lead): Lead => ({
  ...lead,
  activities: lead.activities.filter(({ caseId }) => !caseId),
})

export const firstMessage = (lead: History) =>
  withoutCases(lead).activities.find(({ kind }) => kind === 'sent')

export const messageIdsOf = ({ activities }: History) =>
  activities.flatMap(({ messageId }) => (typeof messageId === 'string' ? messageId : []))

export const bounceIdsOf = ({ activities }: SalesLead) =>
  activities.flatMap(({ bounceId }) => (typeof bounceId === 'string' ? bounceId : []))

/** Unless more was said since: whoever didn't get the last letter isn't silent. */
export function lastBounceOf({ activities }: History) {
  const inTime = activities.toSorted((one, other) => Date.parse(one.at) - Date.parse(other.at))
  const last = inTime.findLast(({ kind, bounceId }) => kind === 'sent' || kind === 'reply' || bounceId)
  return last?.bounceId ? last : null
}
