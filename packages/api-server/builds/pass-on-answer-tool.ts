// A founder answers a Build where they read of its question, which may be its initiative. Only the agent there hears that.
import { z } from 'zod'
import { openPromptsOf } from '../decisions/prompts.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { cut } from '../text.ts'
import { lastReply } from '../turns/last-reply.ts'
import { speak } from '../turns/speak.ts'
import { awaitsReply } from '../turns/tell-agent.ts'
import { IS_OPEN } from './build-status.ts'
import { BUILDS } from './own-record.ts'

/** What a Build waits for the founder to say. */
function questionOf(store: Store, buildId: string): string | undefined {
  const asked = openPromptsOf(store, buildId).filter(({ kind }) => kind === 'question')
  const questions = asked.flatMap(({ request }) => (request.input.questions ?? []) as { question: string }[])
  if (asked.length) return questions.map(({ question }) => question).join(' ')
  return awaitsReply(store, buildId) ? lastReply(store, buildId) : undefined
}

/** For the agent of its initiative. */
export function toldQuestion(store: Store, buildId: string): string | undefined {
  const question = questionOf(store, buildId)
  if (question !== undefined)
    return `waits for the founder’s answer to “${cut(question, 1000)}”. It doesn’t hear what they say here: where that answers it, call pass_on_answer`
  if (openPromptsOf(store, buildId).length)
    return 'waits for the founder’s leave to do something, which they give on its card under “Needs attention”, not in words'
}

export const passOnAnswer = agentTool({
  name: 'pass_on_answer',
  description:
    'Hand a Build that waits for the founder’s answer what they have written to you in this turn, word for word. It goes on from there.',
  input: z.object({ buildId: idOf('conversations') }),
  run({ services: { store }, accountId, run, conversation, touch }, { buildId }) {
    const isOwn = store.get(
      `SELECT 1 FROM ${BUILDS} WHERE b.id = ? AND b.initiative_id = ? AND ${IS_OPEN}`,
      buildId,
      conversation.id,
    )
    if (!isOwn || questionOf(store, buildId) === undefined)
      throw new Refusal('CONFLICT', 'No Build of this initiative with this id waits for an answer.')
    const said = store.all<{ content: string; media_ids: string }>(
      'SELECT content, media_ids FROM messages WHERE run_id = ? AND user_id IS NOT NULL ORDER BY rowid',
      run.id,
    )
    if (!said.length) throw new Refusal('CONFLICT', 'The founder has written nothing in this turn.')
    const content = said.map(one => one.content).join('\n\n')
    const mediaIds = said.flatMap(one => JSON.parse(one.media_ids) as string[])
    speak(store, touch, buildId, { userId: accountId, content, mediaIds })
    return { passedOn: content }
  },
})
