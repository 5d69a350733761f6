// A case that was made of a thread goes on being fed by it.
import { findCase } from '../cases/case.ts'
import { INBOX } from '../cases/known-sources.ts'
import { keepConversation } from '../cases/receive-case.ts'
import type { SourceMessage } from '../integrations/tool-server/support-tools.ts'
import type { NetworkComment } from '../integrations/zernio/inbox.ts'
import type { Store, Touch } from '../store/store.ts'
import {
  type Answer,
  answersByThread,
  isOpenReply,
  isPrivate,
  isPublished,
  likeSent,
  stands,
  withAnswers,
} from './answers.ts'
import {
  everyComment,
  type Heard,
  isNotice,
  listedOf,
  momentOf,
  nameOf,
  type ThreadRow,
  type Words,
  wordsOf,
} from './thread.ts'

interface Word extends Heard {
  id: string
  isOurs: boolean
  text: string
  /** Under a post, who wrote it. */
  by?: string
  /** Whom our answer is for: everybody, where nobody is named. */
  to?: string[] | undefined
  hidden?: boolean
}

/**
 * For the case of this customer, as it was heard. An answer stays the same one when its network shows it, under an id of
 * its own.
 */
export function saidIn(store: Store, row: ThreadRow, customer: string): SourceMessage[] {
  const answers = answersByThread(store, row.workspace_id).get(row.id) ?? []
  // The network shows some that it didn't confirm.
  const isThere = (one: Answer) => isOpenReply(one) && stands(one, answers, wordsOf(row))
  const sent = answers.filter(one => isPublished(one) || isThere(one))
  const words = withAnswers(wordsOf(row), answers, store.now())
  const shown = wordsIn(row, words, customer).map(one => {
    const at = one.isOurs ? sent.findLastIndex(own => likeSent(own)(one.text, one.createdAt)) : -1
    const answer = sent.splice(at, at < 0 ? 0 : 1)[0]
    return answer ? { ...one, id: answer.actionId, to: reachedBy(answer, words) } : one
  })
  const said = [...shown, ...answers.filter(isPrivate).map(privately)].sort(
    (one, other) => momentOf(one) - momentOf(other),
  )
  return said.map(({ id, isOurs, text: content, by, to, hidden, createdAt }) => ({
    id,
    content,
    at: createdAt!,
    ...(isOurs
      ? {
          author: 'support',
          to,
          ...(to?.length && !to.includes(customer) && { writer: `Support to ${to.join(', ')}` }),
        }
      : { author: 'customer', ...(by && { writer: by }), ...(hidden && { settled: true }) }),
  }))
}

const privately = ({ actionId: id, text, at: createdAt, to }: Answer): Word => ({
  id,
  isOurs: true,
  text,
  createdAt,
  to: [to],
})

/**
 * Beneath the first comment of a talk, where many networks take answers alone, it is for everybody in that. To the post
 * itself, it answers only who alone had commented: where several did, nobody knows whose question it is about.
 */
function reachedBy({ goesTo, to, at }: Answer, words: Words): string[] | undefined {
  if (goesTo.kind !== 'comments' || words.kind !== 'comments') return undefined
  const before = (comments: NetworkComment[]) => writersBefore({ createdAt: at }, comments)
  const all = before(words.comments)
  if (!goesTo.commentId) return all.size === 1 ? [...all] : []
  const talk = words.comments.find(({ id }) => id === goesTo.commentId)
  return talk ? [...before([talk]).add(to)] : [to]
}

/** Whoever joins later wasn't answered by it. */
const writersBefore = (answer: Heard, comments: NetworkComment[]) =>
  new Set(
    everyComment(comments)
      .filter(one => !one.own && momentOf(one) <= momentOf(answer))
      .map(nameOf),
  )

/** Hearts and the like, which many leave under a post. Without any text, it may be a photo of what broke. */
const asksNothing = (text: string) => text !== '' && !/[\p{L}\p{N}?!]/u.test(text)

/** A complaint waits in its own case also where nobody else is to read it. */
const needsNothing = (one: NetworkComment, customer: string) =>
  (one.hidden && nameOf(one) !== customer) || asksNothing(one.text)

function wordsIn(row: ThreadRow, words: Words, customer: string): Word[] {
  const { text, at } = listedOf(row)
  if (words.kind === 'mention' || (words.kind === 'conversation' && !words.messages.length))
    return [{ id: row.external_id, isOurs: false, text, createdAt: at }]
  if (words.kind === 'conversation')
    return words.messages.map(one => ({
      ...one,
      isOurs: one.direction === 'out',
      to: isNotice(one, words.messages) ? [] : undefined,
    }))
  return words.comments.flatMap(talk =>
    everyComment([talk]).map(one => ({
      ...one,
      createdAt: one.createdAt ?? at,
      isOurs: one.own,
      // What was typed under the post itself is for everybody who reads it, and answers nobody.
      ...(one.own
        ? { to: one === talk ? [] : [...writersBefore(one, [talk])] }
        : { by: nameOf(one), hidden: needsNothing(one, customer) }),
    })),
  )
}

/** Whoever writes again is heard in the case, open or closed. */
export function feedCase(store: Store, touch: Touch, row: ThreadRow) {
  if (!row.case_id) return
  const known = findCase(store, row.workspace_id, row.case_id)
  keepConversation(
    store,
    touch,
    { workspaceId: row.workspace_id, source: INBOX },
    {
      id: row.id,
      subject: known.title,
      customer: known.customer_ref,
      topic: known.topic,
      severity: known.severity ?? undefined,
      status: null,
      messages: saidIn(store, row, known.customer_ref),
    },
    { wakes: true },
  )
}
