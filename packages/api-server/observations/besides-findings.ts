import type { AutomationRow } from '../automations/automation.ts'
import { conversationById, isClosed } from '../conversations/conversation.ts'
import type { Store } from '../store/store.ts'
import { failedSince, isTimeToDecide } from './attention.ts'
import { observationOf } from './observation.ts'
import type { ObservationCheck, ObservationRun } from './records.ts'

/** Why home lists an observation, whatever its latest check found: for agents that report to the founder. */
export function besidesFindings(store: Store, row: AutomationRow, check: ObservationCheck | null): string[] {
  const config = observationOf(row)
  const { decideBy, missionId } = config.observation
  const run = store.get<Pick<ObservationRun, 'status' | 'createdAt' | 'errorMessage'>>(
    `SELECT r.status, r.created_at AS createdAt, r.error AS errorMessage
     FROM runs r JOIN conversations c ON c.id = r.conversation_id WHERE c.subject_id = ? ORDER BY r.rowid DESC LIMIT 1`,
    row.id,
  )
  // What its machine was closed on begins again by itself.
  const isDue = row.next_run_at !== null && row.next_run_at <= store.now().toISOString()
  const isDecided = missionId !== null && isClosed(conversationById(store, missionId))
  return [
    ...(failedSince(run, check) && !isDue ? [`the latest check failed: ${run!.errorMessage}`] : []),
    ...(!isDecided && isTimeToDecide(config, store.now())
      ? [`the founder wanted to decide by ${decideBy}`]
      : []),
  ]
}
