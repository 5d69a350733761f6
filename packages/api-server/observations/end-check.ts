import type { Store } from '../store/store.ts'
import type { TurnEnd } from '../turns/run.ts'
import { type CheckRow, observationOf } from './observation.ts'

/** A check without a finding has failed, whatever its agent thinks. */
export function endOfCheck(store: Store, runId: string, end: TurnEnd): TurnEnd {
  if (end.status !== 'Completed') return end
  const check = checkIn(store, runId)
  return check && !check.record
    ? { status: 'Failed', error: 'The agent ended this check without saying what it found.' }
    : end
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
