// What a device missed while it was away, read from the records.
import type { PromptRow } from '../decisions/prompts.ts'
import { toldAnswer } from '../decisions/told-answer.ts'
import type { Store } from '../store/store.ts'
import type { Device } from './devices.ts'
import { openWork, waits } from './open-work.ts'
import type { PromptAnswer, RunnerSignal } from './records.ts'

type Answered = PromptRow & { answer: string; answered_at: string; message_id: string | null }

/** The founder's answers as signals for whoever asked. */
export const promptAnswers = (store: Store, where: string, ...values: string[]) =>
  store
    .all<Answered>(
      `SELECT *, (SELECT id FROM messages WHERE id = said_in AND media_ids = '[]') AS message_id
       FROM prompts WHERE answer IS NOT NULL AND ${where}`,
      ...values,
    )
    .map(
      (prompt): RunnerSignal => ({
        kind: 'prompt-answer',
        executionId: prompt.run_id,
        promptId: prompt.id,
        answer: toldAnswer(store, prompt, prompt.answered_at, JSON.parse(prompt.answer) as PromptAnswer),
        messageId: prompt.message_id,
      }),
    )

export function missedSignals(
  store: Store,
  { accountId, info, inHand }: Device,
  asking: string[],
  isQuestion: (executionId: string) => boolean,
): RunnerSignal[] {
  const held = new Map(
    openWork(store, 'w.owner_id = ?', accountId)
      .filter(open => waits(open) || open.row.device_id === info.deviceId)
      .map(open => [open.row.id, open]),
  )
  const unheard = (id: string) => {
    const open = held.get(id)
    return open?.work.hasWords?.(store, open.row)
  }
  const running = [...inHand]
  return [
    ...running
      .filter(id => !held.has(id) && !isQuestion(id))
      .map((executionId): RunnerSignal => ({ kind: 'cancel', executionId })),
    ...promptAnswers(
      store,
      `id IN (SELECT value FROM json_each(?))
       AND workspace_id IN (SELECT id FROM workspaces WHERE owner_id = ?)`,
      JSON.stringify(asking),
      accountId,
    ),
    ...running.filter(unheard).map((executionId): RunnerSignal => ({ kind: 'steer', executionId })),
  ]
}
