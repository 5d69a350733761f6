import { dayIn } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import type { PromptAnswer } from '../runner/records.ts'
import type { Store } from '../store/store.ts'
import { localTime } from '../text.ts'
import type { PromptRow } from './prompts.ts'

/**
 * The founder's answer as its agent hears it. An agent was last told the time when its turn began: it would take what
 * hangs on the wall on Tuesday for what hung there on the Thursday when it asked. Files come with a message of their own,
 * which it hears only after its next step.
 */
export function toldAnswer(
  store: Store,
  { workspace_id, conversation_id, created_at }: PromptRow,
  answeredAt: string,
  answer: PromptAnswer,
): PromptAnswer {
  const timezone = timezoneOf(store, workspace_id)
  const dayOf = (at: string) => dayIn(new Date(at), timezone)
  const hasFiles = store.get(
    `SELECT 1 FROM messages WHERE conversation_id = ? AND user_id IS NOT NULL AND queued = 1 AND media_ids <> '[]'`,
    conversation_id,
  )
  const asides = [
    ...(dayOf(created_at) === dayOf(answeredAt) ? [] : [`answered ${localTime(answeredAt, timezone)}`]),
    ...(hasFiles ? ['their files follow in a message'] : []),
  ]
  if (!answer.answers || !asides.length) return answer
  const told = Object.entries(answer.answers).map(([question, text]) => [
    question,
    text && `${text} (${asides.join('; ')})`,
  ])
  return { ...answer, answers: Object.fromEntries(told) }
}
