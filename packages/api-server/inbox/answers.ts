// What the founder answered from here. Networks show an answer late, or confirm it only by showing it.
import { answerAction, type OperationExecutionState } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import type { Settlement } from '../decisions/executor.ts'
import type { NetworkComment } from '../integrations/zernio/inbox.ts'
import type { Store } from '../store/store.ts'
import { everyComment, type Words } from './thread.ts'

export type AnswerPayload = z.output<typeof answerAction.payload>

export interface Answer extends AnswerPayload {
  actionId: string
  executionId: string
  state: OperationExecutionState
  /** When it was first sent. */
  at: string
}

/** The oldest first; each with the latest try. */
export function answersByThread(store: Store, workspaceId: string): Map<string, Answer[]> {
  const rows = store.all<{
    id: string
    payload: string
    at: string
    executionId: string
    state: Answer['state']
  }>(
    `SELECT a.id, a.payload, a.created_at AS at, e.id AS executionId, e.state
     FROM actions a JOIN executions e ON e.rowid = (SELECT max(rowid) FROM executions WHERE action_id = a.id)
     WHERE a.workspace_id = ? AND a.type = ? ORDER BY a.rowid`,
    workspaceId,
    answerAction.type,
  )
  const answers = rows.map(
    ({ id, payload, ...row }): Answer => ({
      ...(JSON.parse(payload) as AnswerPayload),
      ...row,
      actionId: id,
    }),
  )
  const byThread = new Map<string, Answer[]>()
  for (const answer of answers)
    byThread.set(answer.threadId, [...(byThread.get(answer.threadId) ?? []), answer])
  return byThread
}

export const isOpen = ({ state }: Pick<Answer, 'state'>) =>
  state === 'queued' || state === 'running' || state === 'unconfirmed'

/** A public reply of which nobody knows yet whether it stands there. */
export const isOpenReply = (one: Answer) => one.goesTo.kind !== 'private' && isOpen(one)
export const openReply = (answers: readonly Answer[]) => answers.find(isOpenReply)

/** Networks take one private reply for each comment. */
export const hasAnsweredPrivately = (answers: readonly Answer[], commentId: string) =>
  answers.some(
    ({ goesTo, state }) => goesTo.kind === 'private' && goesTo.commentId === commentId && state !== 'failed',
  )

/** It stands in the thread itself, whether its network shows it yet or not. */
export const isPublished = ({ state, goesTo }: Pick<Answer, 'state' | 'goesTo'>) =>
  state === 'succeeded' && goesTo.kind !== 'private'

/** It went to who wrote a comment, and stands nowhere under the post. */
export const isPrivate = ({ state, goesTo }: Pick<Answer, 'state' | 'goesTo'>) =>
  state === 'succeeded' && goesTo.kind === 'private'

const KEY_MS = 23 * 60 * 60 * 1000
/** For a day, the same reply asked for again is still known as the same. */
export const canRepeat = ({ state, at }: Answer, now: Date) =>
  state === 'unconfirmed' && now.getTime() - Date.parse(at) < KEY_MS

const CLOCKS_MS = 2 * 60 * 1000

/** Tells whether something that was said at a moment can be the words that were sent. */
export const likeSent =
  ({ text, at }: Pick<Answer, 'text' | 'at'>) =>
  (said: string, moment: string | null) =>
    said.trim() === text.trim() && moment !== null && Date.parse(moment) >= Date.parse(at) - CLOCKS_MS

/**
 * Whether a thread as its network tells it holds this answer. Founders thank several people in the same words, so those
 * of an earlier answer prove nothing.
 */
export function stands(answer: Answer, answers: readonly Answer[], words: Words): boolean {
  const isAlike = likeSent(answer)
  const shown =
    words.kind === 'conversation'
      ? words.messages.filter(one => one.direction === 'out' && isAlike(one.text, one.createdAt))
      : words.kind === 'comments'
        ? everyComment(words.comments).filter(one => one.own && isAlike(one.text, one.createdAt))
        : []
  const before = answers
    .slice(
      0,
      answers.findIndex(one => one.actionId === answer.actionId),
    )
    .filter(one => isPublished(one) && isAlike(one.text, one.at))
  return shown.length > before.length
}

export const STANDS_THERE: Settlement = { state: 'succeeded', summary: 'The answer stands there.' }

/** How long comments are told as they were before. */
export const LATE_MS = 15 * 60 * 1000

/** A thread with the answers that were delivered and that its network doesn't show yet. */
export function withAnswers(words: Words, answers: readonly Answer[], now: Date): Words {
  const late = answers.filter(
    one => isPublished(one) && now.getTime() - Date.parse(one.at) < LATE_MS && !stands(one, answers, words),
  )
  if (words.kind === 'conversation')
    return {
      ...words,
      messages: [
        ...words.messages,
        ...late.map(({ actionId, text, at }) => ({
          id: actionId,
          direction: 'out' as const,
          senderName: '',
          createdAt: at,
          heardAt: at,
          text,
        })),
      ],
    }
  return words.kind === 'comments'
    ? { ...words, comments: late.reduce(withReply, words.comments.map(withPrivate(answers))) }
    : words
}

const withPrivate =
  (answers: readonly Answer[]) =>
  (one: NetworkComment): NetworkComment => {
    const sent = answers.find(
      answer => isPrivate(answer) && 'commentId' in answer.goesTo && answer.goesTo.commentId === one.id,
    )
    return {
      ...one,
      ...(sent && { answeredPrivately: sent.text }),
      replies: one.replies.map(withPrivate(answers)),
    }
  }

function withReply(comments: NetworkComment[], { actionId, text, at, goesTo }: Answer): NetworkComment[] {
  const commentId = goesTo.kind === 'comments' ? goesTo.commentId : null
  const reply: NetworkComment = {
    id: actionId,
    own: true,
    authorName: '',
    authorHandle: '',
    createdAt: at,
    hidden: false,
    text,
    canReply: false,
    canHide: false,
    replies: [],
  }
  if (!commentId) return [...comments, reply]
  const under = (one: NetworkComment): NetworkComment =>
    one.id === commentId
      ? { ...one, replies: [...one.replies, reply] }
      : { ...one, replies: one.replies.map(under) }
  return comments.map(under)
}
