// What a run has cost, counted here alone: the estimates of its videos, since fal reports no bill.
import { generateMediaAction } from '@quorvane/operating-contracts'
import type { JobProgress } from '../creative/generation.ts'
import type { Store } from '../store/store.ts'

interface Attempt {
  cents: number
  status: string
  state: JobProgress | null
  request_id: string | null
}

/** Every video that was approved for a run, whatever became of it. */
const attemptsOf = (store: Store, runId: string) =>
  store.all<Attempt>(
    `SELECT json_extract(a.payload, '$.quote.estimatedCostCents') AS cents, a.status, g.state, g.request_id
     FROM actions a LEFT JOIN generations g ON g.action_id = a.id
     WHERE a.mission_id = ? AND a.type = ? AND a.status IN ('Approved', 'Executed', 'Failed')`,
    runId,
    generateMediaAction.type,
  )

/** fal took it on; it may be billed even where no film came of it. */
const isAccounted = ({ request_id }: Attempt) => request_id !== null
/** Refused before fal took it on, so it costs nothing. */
const isFree = ({ request_id, state, status }: Attempt) =>
  request_id === null && (state === 'failed' || (state === null && status === 'Failed'))

const sum = (attempts: Attempt[]) => attempts.reduce((all, { cents }) => all + cents, 0)

export function costsOf(store: Store, runId: string) {
  const attempts = attemptsOf(store, runId)
  return {
    accountedCents: sum(attempts.filter(isAccounted)),
    reservedCents: sum(attempts.filter(attempt => !isFree(attempt))),
    actualCents: null,
  }
}

export const paidAttempts = (store: Store, runId: string) =>
  attemptsOf(store, runId).filter(attempt => !isFree(attempt)).length
