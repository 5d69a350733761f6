// What the founder wrote about a lead, on top of what happened to it meanwhile. A lead has one draft: a second one would
// lie hidden behind it, ready to go out as another message.
import { type SalesActivity, saysSame } from '@quorvane/operating-contracts'
import { joinLists } from '../../data/drafts/join-lists.ts'

const isDraft = ({ kind }: SalesActivity) => kind === 'draft'

/** What went out is no draft again. */
const written = (mine: SalesActivity, newer: SalesActivity): SalesActivity =>
  isDraft(newer) ? { ...newer, subject: mine.subject, text: mine.text } : newer

/** Typed while the saved version went out. */
const nextMessage = ({ id, kind, subject, text, at }: SalesActivity): SalesActivity => ({
  id: `${id}-next`,
  kind,
  subject,
  text,
  at,
})

export function joinActivities(
  mine: readonly SalesActivity[],
  from: readonly SalesActivity[],
  newer: readonly SalesActivity[],
): SalesActivity[] {
  const joined = joinLists(mine, from, newer, written)
  const own = mine.find(isDraft)
  const before = from.find(({ id }) => id === own?.id)
  const sent = newer.find(one => one.id === own?.id && !isDraft(one))
  const hasWords = own && (own.text || own.subject) && !(before && saysSame(own, before))
  const next = hasWords && (sent ? !saysSame(own, sent) && nextMessage(own) : own)
  const drafts = next ? [next] : newer.some(isDraft) ? newer.filter(isDraft) : joined.filter(isDraft)
  // What may be going out stays until that is known, and is shown first.
  const isUnderWay = (one: SalesActivity) => isDraft(one) && Boolean(one.sendingSince)
  const others = joined.filter(
    one => !isUnderWay(one) && (!isDraft(one) || drafts.some(({ id }) => id === one.id)),
  )
  return [...joined.filter(isUnderWay), ...others, ...(next && sent ? [next] : [])]
}
