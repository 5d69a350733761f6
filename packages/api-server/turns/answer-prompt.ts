// An agent that asks stands still until it is answered, on the card or in whatever the founder writes to it.
import { conversationById } from '../conversations/conversation.ts'
import { settle } from '../notifications/notify.ts'
import type { PromptAnswer } from '../runner/records.ts'
import type { Store, Touch } from '../store/store.ts'
import { touchConversation } from './touch-conversation.ts'

interface Asked {
  id: string
  workspace_id: string
  conversation_id: string
  run_id: string
}

/** The founder's message `m` answered what an agent asks, which is on record with the question. */
export const IS_ANSWER = `EXISTS (SELECT 1 FROM prompts WHERE conversation_id = m.conversation_id AND said_in = m.id
  AND answer ->> '$.answers' <> '{}')`

/** Its device still has to be told. `saidIn` is the founder's message that says the same in the conversation. */
export function answerPrompt(
  store: Store,
  touch: Touch,
  prompt: Asked,
  answer: PromptAnswer,
  saidIn: string | null,
) {
  store.run(
    'UPDATE prompts SET decision = ?, answer = ?, said_in = ?, answered_at = ? WHERE id = ?',
    answer.decision,
    JSON.stringify(answer),
    saidIn,
    store.now().toISOString(),
    prompt.id,
  )
  const others = store.get('SELECT 1 FROM prompts WHERE run_id = ? AND answered_at IS NULL', prompt.run_id)
  if (!others)
    store.run(`UPDATE runs SET status = 'Running' WHERE id = ? AND status = 'AwaitingInput'`, prompt.run_id)
  touchConversation(store, touch, conversationById(store, prompt.conversation_id))
  touch({ workspaceId: prompt.workspace_id, entity: 'action' })
  settle(store, touch, prompt.workspace_id, prompt.id)
}

/** “Yes” to the question that the founder saw first is no yes to those below it. */
const TO_ALL = 'written once, to all that you asked: ask again whatever it doesn’t clearly answer'

/** Whether the agent had asked something that these words answer. They allow nothing that it wants to do. */
export function answerInWords(
  store: Store,
  touch: Touch,
  runId: string,
  words: string,
  messageId: string,
): boolean {
  const asked = store
    .all<Asked & { input: string }>(
      `SELECT * FROM prompts WHERE run_id = ? AND kind = 'question' AND answered_at IS NULL`,
      runId,
    )
    .map(prompt => ({ prompt, questions: questionsIn(prompt.input) }))
  const isOne = asked.flatMap(({ questions }) => questions).length === 1
  const answer = isOne ? words : `${words} (${TO_ALL})`
  for (const { prompt, questions } of asked) {
    const answers = Object.fromEntries(questions.map(question => [question, answer]))
    answerPrompt(store, touch, prompt, { decision: 'allow', answers }, messageId)
  }
  return asked.length > 0
}

const questionsIn = (input: string) =>
  ((JSON.parse(input) as { questions?: { question: string }[] }).questions ?? []).map(
    ({ question }) => question,
  )
