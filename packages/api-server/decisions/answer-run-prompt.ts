import { z } from 'zod'
import { conversationById } from '../conversations/conversation.ts'
import { settle } from '../notifications/notify.ts'
import { Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import { signedIn } from '../trpc.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import type { PromptRow } from './prompts.ts'
import { toldAnswer } from './told-answer.ts'

const answerInput = z.object({
  id: idOf('prompts'),
  decision: z.enum(['allow', 'allow_session', 'deny']),
  message: z.string().max(20_000).optional(),
  answers: z.record(z.string(), z.string()).optional(),
})

export const answerRunPrompt = signedIn.input(answerInput).mutation(({ ctx, input }): void => {
  const { store, account, runners } = ctx
  const { id, ...answer } = input
  const at = store.now().toISOString()
  const prompt = store.write(touch => {
    const prompt = owned<PromptRow>(store, account.id, 'prompts', id)
    if (prompt.answered_at) throw new Refusal('CONFLICT', 'This question no longer waits for an answer.')
    store.run(
      'UPDATE prompts SET decision = ?, answer = ?, answered_at = ? WHERE id = ?',
      answer.decision,
      JSON.stringify(answer),
      at,
      id,
    )
    const others = store.get('SELECT 1 FROM prompts WHERE run_id = ? AND answered_at IS NULL', prompt.run_id)
    if (!others)
      store.run(`UPDATE runs SET status = 'Running' WHERE id = ? AND status = 'AwaitingInput'`, prompt.run_id)
    touchConversation(store, touch, conversationById(store, prompt.conversation_id))
    touch({ workspaceId: prompt.workspace_id, entity: 'action' })
    settle(store, touch, prompt.workspace_id, id)
    return prompt
  })
  runners.signal(account.id, {
    kind: 'prompt-answer',
    executionId: prompt.run_id,
    promptId: id,
    answer: toldAnswer(store, prompt, at, answer),
  })
})
