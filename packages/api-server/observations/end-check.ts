import type { Store } from '../store/store.ts'
import { lastRun } from '../turns/current-run.ts'
import { DEVICE_GONE, type TurnEnd } from '../turns/run.ts'
import { type CheckRow, observationOf } from './observation.ts'

/** A check without a finding has failed, whatever its agent thinks. */
export function endOfCheck(store: Store, runId: string, end: TurnEnd): TurnEnd {
  if (end.status !== 'Completed') return end
  const check = checkIn(store, runId)
  return check && !check.record
    ? { status: 'Failed', error: 'The agent ended this check without saying what it found.' }
    : end
}

/** Whether its latest turn is a check; any later one answers the founder. */
export const isCheck = (store: Store, conversationId: string) =>
  !!checkIn(store, lastRun(store, conversationId)!.id)

/**
 * What its device was closed on is due again, and read anew. Only once in a row: a check that ends the application each
 * time would do so with every start. Answers whether it is.
 */
export function checkAgain(store: Store, runId: string, end: TurnEnd): boolean {
  const check = checkIn(store, runId)
  if (end.status !== 'Failed' || end.reason !== DEVICE_GONE || !check || check.kind === 'exploratory')
    return false
  const before = store.get<CheckRow>(
    'SELECT * FROM observation_checks WHERE automation_id = ? AND run_id <> ? ORDER BY rowid DESC LIMIT 1',
    check.automation_id,
    runId,
  )
  if (before && !before.record) return false
  return !!store.run(
    'UPDATE automations SET next_run_at = ? WHERE id = ? AND enabled = 1 AND next_run_at IS NOT NULL',
    store.now().toISOString(),
    check.automation_id,
  )
}

const checkIn = (store: Store, runId: string) =>
  store.get<CheckRow>('SELECT * FROM observation_checks WHERE run_id = ?', runId)

/** A check that was reported told the founder itself, as far as he wants to hear of it. */
export function isQuiet(store: Store, runId: string, { status }: TurnEnd): boolean {
  const check = checkIn(store, runId)
  if (!check) return false
  const { notifications } = observationOf({ config: check.definition }).observation
  return status === 'Completed' || notifications === 'none'
}
