// Sends what the founder answers in a thread, and lets the draft go once it was delivered.
import { answerAction } from '@quorvane/operating-contracts'
import { executor } from '../decisions/executor.ts'
import { requireSettled } from '../decisions/under-way.ts'
import { replyPrivately, replyUnderPost, sendMessage } from '../integrations/zernio/answers.ts'
import type { Sent, ZernioAccess } from '../integrations/zernio/ask-zernio.ts'
import { requirePublishing } from '../social/publishing.ts'
import type { AnswerPayload } from './answers.ts'
import { draftOf, findThread, putDraft } from './thread.ts'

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

  async outside({ services, action, tryWrite }, payload) {
    const { access } = requirePublishing(services, action.workspace_id)
    // The action's id stays the same when the founder sends an unconfirmed answer again.
    const sent = await tryWrite(() => deliver(access, payload, action.id))
    if (sent.state === 'done') return { state: 'succeeded', summary: 'The answer was sent.' }
    const tries = services.store.all('SELECT 1 FROM executions WHERE action_id = ?', action.id)
    // That it was refused now doesn't tell what became of the first try.
    if (sent.state === 'refused' && tries.length === 1) return { state: 'failed', summary: sent.reason }
    return {
      state: 'unconfirmed',
      summary: `The network did not confirm the answer.${sent.state === 'refused' ? ` ${sent.reason}` : ''}`,
    }
  },

  settled({ services: { store }, action, touch }, { threadId, text, goesTo }, state) {
    const row = findThread(store, action.workspace_id, threadId)
    touch({ workspaceId: row.workspace_id, entity: 'inbox', id: threadId })
    // What an agent drafted meanwhile stays.
    if (state === 'succeeded' && goesTo.kind !== 'private' && draftOf(row)?.text.trim() === text)
      putDraft(store, touch, row, null)
  },
})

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
