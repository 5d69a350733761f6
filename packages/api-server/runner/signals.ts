// What a device missed while it was away, read from the records.
import type { Store } from '../store/store.ts'
import type { Device } from './devices.ts'
import type { PromptAnswer, RunnerSignal } from './records.ts'

interface Answered {
  id: string
  run_id: string
  answer: string
}

export function missedSignals(
  store: Store,
  { accountId, info, inHand }: Device,
  asking: string[],
  isQuestion: (executionId: string) => boolean,
): RunnerSignal[] {
  const held = new Map(
    store
      .all<{ id: string; waits: number }>(
        `SELECT r.id, EXISTS (SELECT 1 FROM messages m WHERE m.conversation_id = r.conversation_id AND m.queued = 1)
           AS waits
         FROM runs r JOIN workspaces w ON w.id = r.workspace_id WHERE w.owner_id = ?
           AND r.finished_at IS NULL AND (r.device_id = ? OR r.status = 'Queued')
         UNION ALL SELECT d.id, 0 FROM design_jobs d JOIN workspaces w ON w.id = d.workspace_id WHERE w.owner_id = ?
           AND d.status IN ('queued', 'running')
         UNION ALL SELECT c.id, 0 FROM creative_renders c JOIN workspaces w ON w.id = c.workspace_id
           WHERE w.owner_id = ? AND c.status IN ('queued', 'running')`,
        accountId,
        info.deviceId,
        accountId,
        accountId,
      )
      .map(run => [run.id, run.waits]),
  )
  const answered = store.all<Answered>(
    `SELECT p.id, p.run_id, p.answer FROM prompts p JOIN workspaces w ON w.id = p.workspace_id
     WHERE w.owner_id = ? AND p.answer IS NOT NULL AND p.id IN (SELECT value FROM json_each(?))`,
    accountId,
    JSON.stringify(asking),
  )
  const running = [...inHand]
  return [
    ...running
      .filter(id => !held.has(id) && !isQuestion(id))
      .map((executionId): RunnerSignal => ({ kind: 'cancel', executionId })),
    ...answered.map(
      ({ id, run_id, answer }): RunnerSignal => ({
        kind: 'prompt-answer',
        executionId: run_id,
        promptId: id,
        answer: JSON.parse(answer) as PromptAnswer,
      }),
    ),
    ...running
      .filter(id => held.get(id))
      .map((executionId): RunnerSignal => ({ kind: 'steer', executionId })),
  ]
}
