// What an automation was to do but has not begun goes by what the founder says of the automation meanwhile.
import { builtInOf } from '@quorvane/operating-contracts'
import { chooseModel } from '../engine-models.ts'
import type { Store, Touch } from '../store/store.ts'
import { stopTurns } from '../turns/stop-turns.ts'
import { type AutomationRow, chosenTool, configOf } from './automation.ts'

interface Waiting {
  id: string
  conversation_id: string
  /** What was asked, while nobody has said more. */
  objective: string
}

/** Runs that no device has taken up yet. Later turns of a run answer the founder, who waits for them. */
const waitingRuns = (store: Store, { id }: AutomationRow) =>
  store.all<Waiting>(
    `SELECT r.id, r.conversation_id, c.objective FROM runs r JOIN conversations c ON c.id = r.conversation_id
     WHERE c.subject_id = ? AND r.status = 'Queued'
       AND NOT EXISTS (SELECT 1 FROM runs earlier WHERE earlier.conversation_id = c.id AND earlier.rowid < r.rowid)`,
    id,
  )

/** Switched off, it begins nothing; on again, it would work off a pile that nobody sees. */
export function letGo(store: Store, touch: Touch, row: AutomationRow) {
  for (const { conversation_id } of waitingRuns(store, row))
    stopTurns(store, touch, conversation_id, 'founder')
  store.run('DELETE FROM automation_events WHERE automation_id = ? AND conversation_id IS NULL', row.id)
  // Decisions on what an earlier run proposed, heard while it was at another one.
  store.run(
    `UPDATE messages SET queued = 0 WHERE queued = 1 AND conversation_id IN (
       SELECT c.id FROM conversations c WHERE c.subject_id = ?
         AND NOT EXISTS (SELECT 1 FROM runs r WHERE r.conversation_id = c.id AND r.finished_at IS NULL))`,
    row.id,
  )
  // Whether cases wait for the agent is shown with them.
  if (builtInOf(configOf(row)) === 'support') touch({ workspaceId: row.workspace_id, entity: 'case' })
}

/** What waits begins with the words and the agent tool that were chosen last, and only for events it still listens to. */
export function renewWaiting(store: Store, before: AutomationRow, row: AutomationRow) {
  const config = configOf(row)
  const tool = chosenTool(row)
  const { engine, model } = tool ?? chooseModel()
  for (const run of waitingRuns(store, row)) {
    store.run(
      'UPDATE conversations SET title = ?, objective = ?, engine = ?, model = ?, tool_chosen = ? WHERE id = ?',
      config.name,
      config.guidance,
      engine,
      model,
      tool ? 1 : 0,
      run.conversation_id,
    )
    store.run('UPDATE runs SET engine = ?, model = ? WHERE id = ?', engine, model, run.id)
    store.run(
      'UPDATE messages SET content = ? WHERE run_id = ? AND user_id IS NULL AND content = ?',
      config.guidance,
      run.id,
      run.objective,
    )
  }
  const known = configOf(before)
  if (known.kind !== 'reactive' || config.kind !== 'reactive') return
  const unwanted = known.eventTypes.filter(type => !config.eventTypes.includes(type))
  store.run(
    `DELETE FROM automation_events WHERE automation_id = ? AND conversation_id IS NULL
       AND type IN (SELECT value FROM json_each(?))`,
    row.id,
    JSON.stringify(unwanted),
  )
}
