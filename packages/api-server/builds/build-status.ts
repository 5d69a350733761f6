import type { RunStatus } from '../records.ts'
import type { BuildStatus } from './records.ts'

const STATUS: Record<RunStatus, BuildStatus> = {
  Queued: 'BUILDING',
  Running: 'BUILDING',
  AwaitingInput: 'AWAITING_INPUT',
  Completed: 'READY_FOR_REVIEW',
  Failed: 'FAILED',
  Stopped: 'STOPPED',
}

/** A Build stands where its latest turn left it, until the founder marks it complete. */
export const buildStatus = (completedAt: string | null, latestRun: RunStatus | null): BuildStatus =>
  completedAt ? 'COMPLETED' : STATUS[latestRun ?? 'Queued']

/** The status of a Build's latest turn, for a query that calls the Build `b`. */
export const LATEST_RUN = `(SELECT status FROM runs r WHERE r.conversation_id = b.id
  ORDER BY r.rowid DESC LIMIT 1) AS run_status`
