// Networks tell some words late, with a time from before what was answered since. What nobody saw yet is new, whatever its
// time: it counts from when it was first heard here.
import type { DirectMessage, NetworkComment } from '../integrations/zernio/inbox.ts'
import { type Answer, likeSent } from './answers.ts'
import { everyComment, type Heard, momentOf, type Words } from './thread.ts'

type Said = Exclude<Words, { kind: 'mention' }>

interface Before {
  /** Everything that was answered from here, also what the thread didn't show yet. */
  answers: readonly Answer[]
  now: Date
}

/** What was read, with when each was heard. */
export function withHeard(read: Said, known: Words, { answers, now }: Before): Said {
  const sent = answers.filter(({ goesTo, state }) => goesTo.kind !== 'private' && state !== 'failed')
  if (read.kind === 'conversation' && known.kind === 'conversation')
    return { ...read, messages: messagesHeard(read.messages, known.messages, { answers: sent, now }) }
  if (read.kind === 'comments' && known.kind === 'comments')
    return { ...read, comments: commentsHeard(read.comments, known.comments, { answers: sent, now }) }
  return read
}

const latestOf = (known: readonly Heard[], answers: readonly Answer[]) =>
  Math.max(...known.map(momentOf), ...answers.map(({ at }) => Date.parse(at)))

function messagesHeard(
  read: readonly DirectMessage[],
  known: readonly DirectMessage[],
  { answers, now }: Before,
): DirectMessage[] {
  const before = new Map(known.map(one => [one.id, one]))
  const [oldest] = known
  let last = latestOf(known, answers)
  return read.map(one => {
    const seen = before.get(one.id)
    // Only the newest are told, so an older one may come into view again.
    if (!oldest || seen || Date.parse(one.createdAt) < Date.parse(oldest.createdAt))
      return { ...one, ...(seen?.heardAt && { heardAt: seen.heardAt }) }
    const sent = one.direction === 'out' && answers.findLast(own => likeSent(own)(one.text, one.createdAt))
    if (sent) return { ...one, heardAt: sent.at }
    if (Date.parse(one.createdAt) > last) return one
    // What was written elsewhere after it, such as an answer on the phone, still comes after it.
    last = now.getTime()
    return { ...one, heardAt: now.toISOString() }
  })
}

function commentsHeard(
  read: readonly NetworkComment[],
  known: readonly NetworkComment[],
  { answers, now }: Before,
): NetworkComment[] {
  const before = new Map(everyComment(known).map(one => [one.id, one]))
  const last = before.size ? latestOf([...before.values()], answers) : 0
  const hear = (one: NetworkComment): NetworkComment => {
    const seen = before.get(one.id)
    const isAnswered = one.replies.some(({ own }) => own)
    const isLate = !seen && !one.own && one.createdAt !== null && Date.parse(one.createdAt) <= last
    const heardAt = isAnswered ? undefined : isLate ? now.toISOString() : seen?.heardAt
    return { ...one, ...(heardAt && { heardAt }), replies: one.replies.map(hear) }
  }
  return read.map(hear)
}
