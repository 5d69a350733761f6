import type { RunStatus } from '../records.ts'
import type { OwnRecord } from './own-record.ts'
import type { BuildStatus } from './records.ts'

const STATUS: Record<RunStatus, BuildStatus> = {
  Queued: 'BUILDING',
  Running: 'BUILDING',
  AwaitingInput: 'AWAITING_INPUT',
  Completed: 'READY_FOR_REVIEW',
  Failed: 'FAILED',
  Stopped: 'STOPPED',
}

type Build = Pick<OwnRecord, 'completed_at' | 'cancelled_at'> & { run_status: RunStatus | null }

/** A Build stands where its latest turn left it, until the founder marks it complete or it is cancelled. */
export const buildStatus = ({ completed_at, cancelled_at, run_status }: Build): BuildStatus =>
  completed_at ? 'COMPLETED' : cancelled_at ? 'CANCELLED' : run_status ? STATUS[run_status] : 'WAITING'

/** Neither complete nor cancelled, for a query over `BUILDS`. */
export const IS_OPEN = 'own.completed_at IS NULL AND own.cancelled_at IS NULL'

/** The status of a Build's latest turn, for a query that calls the Build `b`. */
export const LATEST_STATUS = `(SELECT status FROM runs r WHERE r.conversation_id = b.id
  ORDER BY r.rowid DESC LIMIT 1)`
export const LATEST_RUN = `${LATEST_STATUS} AS run_status`
