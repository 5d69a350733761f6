// A case that was made of a thread. It is answered where it was written, and the thread goes on feeding it.
import { type CaseRow, findCase, isSaidIn, lastWordIn } from '../cases/case.ts'
import { INBOX } from '../cases/known-sources.ts'
import { keepConversation } from '../cases/receive-case.ts'
import { letGoOfWords } from '../cases/wake-support.ts'
import type { Store, Touch } from '../store/store.ts'
import {
  answersByThread,
  isPrivate,
  isPublished,
  likeSent,
  openReply,
  stands,
  withAnswers,
} from './answers.ts'
import { limitOf } from './network-limits.ts'
import {
  draftOf,
  everyComment,
  lastHeard,
  lastThere,
  listedOf,
  nameOf,
  putDraft,
  type ThreadRow,
  type Words,
  wordsOf,
} from './thread.ts'

interface Said {
  id: string
  author: 'support' | 'customer'
  writer?: string
  content: string
  at: string
}

/**
 * For the case of this customer, the oldest first. An answer stays the same one when its network shows it, under an id of
 * its own.
 */
export function saidIn(store: Store, row: ThreadRow, customer: string): Said[] {
  const answers = answersByThread(store, row.workspace_id).get(row.id) ?? []
  const sent = answers.filter(isPublished)
  const told = toldIn(row, withAnswers(wordsOf(row), answers, store.now())).map(one => {
    const at = one.author === 'support' ? sent.findLastIndex(own => likeSent(own)(one.content, one.at)) : -1
    return at < 0 ? one : { ...one, id: sent.splice(at, 1)[0]!.actionId }
  })
  const alone = answers.filter(isPrivate).map(
    ({ actionId: id, to, text: content, at }): Said => ({
      id,
      author: 'support',
      // Who complained still waits.
      ...(!customer.includes(to) && { writer: `Support to ${to}` }),
      content,
      at,
    }),
  )
  return alone.length ? [...told, ...alone].sort(byTime) : told
}

const byTime = (one: Said, other: Said) => Date.parse(one.at) - Date.parse(other.at)

function toldIn(row: ThreadRow, words: Words): Said[] {
  const { text, at } = listedOf(row)
  const said = (id: string, isOurs: boolean, content: string, at: string): Said => ({
    id,
    author: isOurs ? 'support' : 'customer',
    content,
    at,
  })
  if (words.kind === 'mention' || (words.kind === 'conversation' && !words.messages.length))
    return [said(row.external_id, false, text, at)]
  if (words.kind === 'conversation')
    return words.messages.map(one => said(one.id, one.direction === 'out', one.text, one.createdAt))
  return everyComment(words.comments)
    .map(one =>
      said(one.id, one.own, one.own ? one.text : `${nameOf(one)}: ${one.text}`, one.createdAt ?? at),
    )
    .sort(byTime)
}

/** Whoever writes again is heard in the case, open or closed; what was answered in the thread needs no look any more. */
export function feedCase(store: Store, touch: Touch, row: ThreadRow) {
  if (!row.case_id) return
  const known = findCase(store, row.workspace_id, row.case_id)
  const said = saidIn(store, row, known.customer_ref)
  const last = lastWordIn(said)
  const isAnswered = last?.author === 'support' && !isSaidIn(store, known.id, last)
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
      messages: said,
    },
    { wakes: true },
  )
  if (isAnswered) letGoOfWords(store, known)
}

const threadOf = (store: Store, caseId: string) =>
  store.get<ThreadRow>('SELECT * FROM inbox_threads WHERE case_id = ?', caseId)

/** The founder answers in the case's thread already: no answer of the agent takes its place. */
export function isFounderAnswering(store: Store, caseId: string): boolean {
  const row = threadOf(store, caseId)
  return Boolean(row && draftOf(row)?.by === 'founder')
}

/** Why the network of a case's thread lets nobody answer there any more. */
export function limitOfCase(store: Store, caseId: string): string | null {
  const row = threadOf(store, caseId)
  return row ? limitOf(listedOf(row).platform, wordsOf(row), store.now()) : null
}

/** Others read what is answered there. */
export const isUnderPost = (store: Store, caseId: string) => threadOf(store, caseId)?.kind === 'comments'

/** What support answers goes to the case's customer, also where somebody else asks under the same post. */
export function hasOthersBeside(store: Store, { id, customer_ref }: CaseRow): boolean {
  const row = threadOf(store, id)
  const words = row && wordsOf(row)
  return (
    words?.kind === 'comments' &&
    everyComment(words.comments).some(one => !one.own && !one.hidden && nameOf(one) !== customer_ref)
  )
}

/** What an agent wrote there holds no longer. */
export function clearThread(store: Store, touch: Touch, caseId: string) {
  const row = threadOf(store, caseId)
  if (row && draftOf(row)?.by === 'agent') putDraft(store, touch, row, null)
}

/** What was written in the case stands in the thread, which alone can send it. */
export function offerInThread(
  store: Store,
  touch: Touch,
  { id, customer_ref }: CaseRow,
  text: string,
  by: 'agent' | 'founder',
) {
  const row = threadOf(store, id)
  const answers = (row && answersByThread(store, row.workspace_id).get(row.id)) ?? []
  if (!row || openReply(answers)) return
  const before = draftOf(row)
  if (before?.by === 'founder' && by === 'agent') return
  const words = wordsOf(row)
  if (words.kind === 'mention') return
  const comments = words.kind === 'comments' ? everyComment(words.comments) : []
  const theirs = comments.filter(({ own, hidden }) => !own && !hidden)
  const own = theirs.filter(one => nameOf(one) === customer_ref)
  // Networks put an answer beneath its comment, whenever it was written.
  const asked = lastHeard(own.length ? own : theirs)?.id ?? null
  // The founder's words correct the draft that stands there, unless that answers somebody else under the post.
  const isCorrected =
    by === 'founder' && before && (!own.length || own.some(({ id }) => id === before.target))
  const target = isCorrected ? before.target : asked
  // An answer from before, which the network has yet to show, doesn't overtake this one.
  const isShown = answers.every(one => !isPublished(one) || stands(one, answers, words))
  const last = isShown ? lastThere(words, target) : undefined
  putDraft(store, touch, row, { text, target, by, ...(by === 'agent' && { answers: last }) })
}
