import { answeredQuestion } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { conversationById } from '../conversations/conversation.ts'
import { Refusal } from '../refusal.ts'
import { promptAnswers } from '../runner/signals.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import { signedIn } from '../trpc.ts'
import { answerPrompt } from '../turns/answer-prompt.ts'
import { saveAnswer } from '../turns/speak.ts'
import type { PromptRow } from './prompts.ts'

const answerInput = z.object({
  id: idOf('prompts'),
  decision: z.enum(['allow', 'allow_session', 'deny']),
  message: z.string().max(20_000).optional(),
  answers: z.record(z.string(), z.string()).optional(),
})

export const answerRunPrompt = signedIn.input(answerInput).mutation(({ ctx, input }): void => {
  const { store, account, runners } = ctx
  const { id, ...answer } = input
  store.write(touch => {
    const prompt = owned<PromptRow>(store, account.id, 'prompts', id)
    if (prompt.answered_at) throw new Refusal('CONFLICT', 'This question no longer waits for an answer.')
    // The conversation shows it like what the founder writes there: else it stands only in what the tool reports.
    const told = Object.entries(answer.answers ?? {}).map(([question, words]) =>
      answeredQuestion(question, words),
    )
    const conversation = conversationById(store, prompt.conversation_id)
    const saidIn = told.length
      ? saveAnswer(store, conversation, prompt.run_id, { userId: account.id, content: told.join('\n\n') })
      : null
    answerPrompt(store, touch, prompt, answer, saidIn)
  })
  for (const signal of promptAnswers(store, 'id = ?', id)) runners.signal(account.id, signal)
})
