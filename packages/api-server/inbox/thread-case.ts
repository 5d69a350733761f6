// A case that was made of a thread goes on being fed by it.
import { awaitsAnswer, findCase, messagesOfCase } from '../cases/case.ts'
import { keepMessages } from '../cases/keep-messages.ts'
import { INBOX } from '../cases/known-sources.ts'
import { keepConversation } from '../cases/receive-case.ts'
import { letGoOfWords } from '../cases/wake-support.ts'
import type { SourceMessage } from '../integrations/tool-server/support-tools.ts'
import type { Store, Touch } from '../store/store.ts'
import { type Answer, answersByThread, isPrivate, isPublished, likeSent, withAnswers } from './answers.ts'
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
  const sent = answers.filter(isPublished)
  const words = withAnswers(wordsOf(row), answers, store.now())
  const isFirst = (commentId: string) =>
    words.kind === 'comments' && words.comments.some(({ id }) => id === commentId)
  const shown = wordsIn(row, words).map(one => {
    const at = one.isOurs ? sent.findLastIndex(own => likeSent(own)(one.text, one.createdAt)) : -1
    if (at < 0) return one
    const { actionId: id, to, goesTo } = sent.splice(at, 1)[0]!
    if (goesTo.kind !== 'comments' || !goesTo.commentId) return { ...one, id, to: undefined }
    // Beneath the first comment of a talk, where many networks take answers alone, it is for everybody in that.
    return { ...one, id, to: isFirst(goesTo.commentId) ? one.to : [to] }
  })
  const said = [...shown, ...answers.filter(isPrivate).map(privately)].sort(
    (one, other) => momentOf(one) - momentOf(other),
  )
  // What the founder was done with waits no longer, though others go on commenting.
  const doneAt = Date.parse(row.done_at ?? '')
  const open = said.filter(one => !(momentOf(one) <= doneAt))
  const aside = isWaiting([customer, ...customer.split(', ')], open)
  return said.map(({ id, isOurs, text, by, to, createdAt }) => ({
    id,
    content: by ? `${by}: ${text}` : text,
    at: createdAt!,
    ...(isOurs
      ? {
          author: 'support',
          aside,
          ...(to?.length && !to.includes(customer) && { writer: `Support to ${to.join(', ')}` }),
        }
      : { author: 'customer' }),
  }))
}

const privately = ({ actionId: id, text, at: createdAt, to }: Answer): Word => ({
  id,
  isOurs: true,
  text,
  createdAt,
  to: [to],
})

function wordsIn(row: ThreadRow, words: Words): Word[] {
  const { text, at } = listedOf(row)
  if (words.kind === 'mention' || (words.kind === 'conversation' && !words.messages.length))
    return [{ id: row.external_id, isOurs: false, text, createdAt: at }]
  if (words.kind === 'conversation')
    return words.messages.map(one => ({
      ...one,
      isOurs: one.direction === 'out',
      to: isNotice(one, words.messages) ? [] : undefined,
    }))
  return words.comments.flatMap(comment => {
    const talk = everyComment([comment]).map(one => ({ ...one, createdAt: one.createdAt ?? at }))
    // Whoever joins later wasn't answered by it.
    const othersBefore = (answer: Heard) => [
      ...new Set(talk.filter(one => !one.own && momentOf(one) <= momentOf(answer)).map(nameOf)),
    ]
    return talk.map(one => ({
      ...one,
      isOurs: one.own,
      ...(one.own ? { to: one === talk[0] ? undefined : othersBefore(one) } : { by: nameOf(one) }),
    }))
  })
}

/** Whoever complained waits also where others under the post were answered; the customer of a case may be several of them. */
const isWaiting = (customers: string[], words: Word[]) =>
  words.some(
    ({ isOurs, by, hidden }, at) =>
      !isOurs &&
      !hidden &&
      (by === undefined || customers.includes(by)) &&
      !words.slice(at).some(one => one.isOurs && (!one.to || one.to.includes(by ?? ''))),
  )

/** Whoever writes again is heard in the case, open or closed; what was answered in the thread needs no look any more. */
export function feedCase(store: Store, touch: Touch, row: ThreadRow) {
  if (!row.case_id) return
  const known = findCase(store, row.workspace_id, row.case_id)
  const isUnanswered = () => awaitsAnswer(messagesOfCase(store, known.id))
  const wasUnanswered = isUnanswered()
  const messages = saidIn(store, row, known.customer_ref)
  const isChanged = keepConversation(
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
      messages,
    },
    { wakes: true },
  )
  // Who still waits may change though nothing was said, as once a comment is hidden.
  if (!isChanged) keepMessages(store, known, messages)
  if (!wasUnanswered || isUnanswered()) return
  letGoOfWords(store, known)
  touch({ workspaceId: row.workspace_id, entity: 'case', id: known.id })
}
