import { dayIn } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import type { PromptAnswer } from '../runner/records.ts'
import type { Store } from '../store/store.ts'
import { localTime } from '../text.ts'
import type { PromptRow } from './prompts.ts'

/**
 * The founder's answer as its agent hears it. An agent was last told the time when its turn began: it would take what
 * hangs on the wall on Tuesday for what hung there on the Thursday when it asked.
 */
export function toldAnswer(
  store: Store,
  { workspace_id, created_at }: Pick<PromptRow, 'workspace_id' | 'created_at'>,
  answeredAt: string,
  answer: PromptAnswer,
): PromptAnswer {
  const timezone = timezoneOf(store, workspace_id)
  const dayOf = (at: string) => dayIn(new Date(at), timezone)
  if (!answer.answers || dayOf(created_at) === dayOf(answeredAt)) return answer
  const dated = Object.entries(answer.answers).map(([question, text]) => [
    question,
    text && `${text} (answered ${localTime(answeredAt, timezone)})`,
  ])
  return { ...answer, answers: Object.fromEntries(dated) }
}
