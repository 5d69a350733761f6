// Sends what the founder answers in a thread, and lets the draft go once it was delivered.
import { answerAction } from '@quorvane/operating-contracts'
import { type Dispatched, executor, type Settlement } from '../decisions/executor.ts'
import { requireSettled } from '../decisions/under-way.ts'
import { replyPrivately, replyUnderPost, sendMessage } from '../integrations/zernio/answers.ts'
import type { Sent, ZernioAccess } from '../integrations/zernio/ask-zernio.ts'
import { Refusal } from '../refusal.ts'
import { requirePublishing } from '../social/publishing.ts'
import { type AnswerPayload, answersByThread, STANDS_THERE, stands } from './answers.ts'
import { readWords, sentenceOf } from './read-networks.ts'
import { draftOf, findThread, putDraft, type Words } from './thread.ts'
import { feedCase } from './thread-case.ts'

const threadPath = (threadId: string) => `/growth/inbox/${threadId}`

/** Two private replies under two comments are two things. */
const subjectOf = ({ threadId, goesTo }: AnswerPayload) =>
  goesTo.kind === 'private' ? `${threadId} ${goesTo.commentId}` : threadId

export const networkAnswerer = executor(answerAction, {
  place: ({ threadId }) => threadPath(threadId),
  check: ({ services, action }, payload) =>
    requireSettled(
      services.store,
      action.workspace_id,
      answerAction,
      other => subjectOf(other) === subjectOf(payload),
      threadPath(payload.threadId),
    ),

  async outside(dispatched, payload) {
    const { services, action } = dispatched
    const tries = services.store.all('SELECT 1 FROM executions WHERE action_id = ?', action.id)
    if (tries.length === 1) return send(dispatched, payload)
    // That it is refused now doesn't tell what became of the first try.
    try {
      if (await isThere(dispatched, payload)) return STANDS_THERE
      const again = await send(dispatched, payload)
      return again.state === 'failed' ? unconfirmed(again.summary) : again
    } catch (cause) {
      return unconfirmed(sentenceOf(cause))
    }
  },

  settled({ services: { store }, action, touch }, { threadId, text, goesTo }, state) {
    const row = findThread(store, action.workspace_id, threadId)
    touch({ workspaceId: row.workspace_id, entity: 'inbox', id: threadId })
    // What an agent drafted meanwhile stays.
    if (state === 'succeeded' && goesTo.kind !== 'private' && draftOf(row)?.text.trim() === text)
      putDraft(store, touch, row, null)
    if (state === 'succeeded') feedCase(store, touch, row)
  },
})

const unconfirmed = (reason = ''): Settlement => ({
  state: 'unconfirmed',
  summary: `The network did not confirm the answer. ${reason}`.trim(),
})

async function send({ services, action, tryWrite }: Dispatched, payload: AnswerPayload): Promise<Settlement> {
  const { access } = requirePublishing(services, action.workspace_id)
  // The action's id stays the same when the founder sends an unconfirmed answer again.
  const sent = await tryWrite(() => deliver(access, payload, action.id))
  if (sent.state === 'done') return { state: 'succeeded', summary: 'The answer was sent.' }
  return sent.state === 'refused' ? { state: 'failed', summary: sent.reason } : unconfirmed()
}

/** Asked before it is sent again: the service forgets the key of a try at which it failed, even of one that arrived. */
async function isThere({ services, action }: Dispatched, { threadId }: AnswerPayload): Promise<boolean> {
  const { store } = services
  const row = findThread(store, action.workspace_id, threadId)
  const place = { kind: row.kind, accountId: row.account_id, externalId: row.external_id }
  const words = await readWords(requirePublishing(services, row.workspace_id), place)
  // What is answered was said there: an empty thread is one that could not be read.
  if (isEmpty(words))
    throw new Refusal('BAD_REQUEST', 'It shows nothing of this thread now, so nothing was sent again.')
  const answers = answersByThread(store, row.workspace_id).get(threadId)!
  return stands(answers.find(({ actionId }) => actionId === action.id)!, answers, words)
}

const isEmpty = (words: Words) =>
  words.kind === 'conversation' ? !words.messages.length : words.kind === 'comments' && !words.comments.length

function deliver(
  access: ZernioAccess,
  { accountId, text, goesTo }: AnswerPayload,
  requestKey: string,
): Promise<Sent> {
  switch (goesTo.kind) {
    case 'conversation':
      return sendMessage(access, { ...goesTo, accountId, text, requestKey })
    case 'comments':
      return replyUnderPost(access, { ...goesTo, accountId, text, requestKey })
    case 'private':
      return replyPrivately(access, { ...goesTo, accountId, text })
  }
}
