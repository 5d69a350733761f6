// The reply field of a case that was made of a thread is that thread's own, which alone can send an answer.
import { type CaseRow, findCase, messagesOfCase } from '../cases/case.ts'
import type { NetworkComment } from '../integrations/zernio/inbox.ts'
import type { Store, Touch } from '../store/store.ts'
import { answersByThread, isPublished, openReply, stands } from './answers.ts'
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

const threadOf = (store: Store, caseId: string) =>
  store.get<ThreadRow>('SELECT * FROM inbox_threads WHERE case_id = ?', caseId)

/** What lies ready there, and whom it reaches; none for a case that is answered elsewhere. */
export function threadFieldOf(store: Store, caseId: string, asker?: string) {
  const row = threadOf(store, caseId)
  if (!row) return null
  const words = wordsOf(row)
  const customer_ref = asker ?? findCase(store, row.workspace_id, caseId).customer_ref
  return {
    draft: draftOf(row),
    /** Why nobody can answer there any more. */
    limit: hasLeft(store, { id: caseId, customer_ref }, words)
      ? `No comment of ${customer_ref}’s is left there that an answer could stand beneath.`
      : limitOf(listedOf(row).platform, words, store.now()),
    /** Who wrote under the post, where everybody reads an answer. */
    underPost: words.kind === 'comments' ? theirsIn(words.comments).map(nameOf) : null,
  }
}

const theirsIn = (comments: readonly NetworkComment[]) =>
  everyComment(comments).filter(({ own, hidden }) => !own && !hidden)

/** It is one person's case, and what they wrote under the post was deleted or hidden: an answer would reach somebody else. */
const hasLeft = (store: Store, { id, customer_ref }: Pick<CaseRow, 'id' | 'customer_ref'>, words: Words) =>
  words.kind === 'comments' &&
  !theirsIn(words.comments).some(one => nameOf(one) === customer_ref) &&
  messagesOfCase(store, id).some(({ writer }) => writer === customer_ref)

/** What an agent wrote there holds no longer. */
export function clearThread(store: Store, touch: Touch, caseId: string) {
  const row = threadOf(store, caseId)
  if (row && draftOf(row)?.by === 'agent') putDraft(store, touch, row, null)
}

/** What was written in the case, for this customer, stands in the thread, which alone can send it. */
export function offerInThread(
  store: Store,
  touch: Touch,
  known: CaseRow,
  text: string,
  by: 'agent' | 'founder',
) {
  const row = threadOf(store, known.id)
  const answers = (row && answersByThread(store, row.workspace_id).get(row.id)) ?? []
  if (!row || openReply(answers)) return
  const before = draftOf(row)
  if (before?.by === 'founder' && by === 'agent') return
  const words = wordsOf(row)
  if (words.kind === 'mention' || hasLeft(store, known, words)) return
  const theirs = words.kind === 'comments' ? theirsIn(words.comments) : []
  const own = theirs.filter(one => nameOf(one) === known.customer_ref)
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
