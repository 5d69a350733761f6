// What a run has cost, counted here alone: the estimates of its videos, since fal reports no bill.
import { generateMediaAction } from '@quorvane/operating-contracts'
import { MAY_COST } from '../creative/spending.ts'
import type { Store } from '../store/store.ts'

/** Every video that was approved for a run and costs money, or may; `where` narrows the actions (a). */
const attemptsOf = (store: Store, runId: string, where = 'true', ...values: string[]) =>
  store.all<{ cents: number; isTakenOn: 0 | 1 }>(
    `SELECT json_extract(a.payload, '$.quote.estimatedCostCents') AS cents,
       g.request_id IS NOT NULL OR g.state IS 'succeeded' AS isTakenOn
     FROM actions a LEFT JOIN generations g ON g.action_id = a.id
     WHERE a.mission_id = ? AND a.type = ? AND ${MAY_COST} AND ${where}`,
    runId,
    generateMediaAction.type,
    ...values,
  )

const sum = (attempts: { cents: number }[]) => attempts.reduce((all, { cents }) => all + cents, 0)

export function costsOf(store: Store, runId: string) {
  const attempts = attemptsOf(store, runId)
  return {
    // fal may bill it even where no film came of it.
    accountedCents: sum(attempts.filter(({ isTakenOn }) => isTakenOn)),
    reservedCents: sum(attempts),
    actualCents: null,
  }
}

/** What went out within one allowance. Those before it, and what the founder approved by itself, are no part of it. */
export function usedOf(store: Store, runId: string, allowanceId: string) {
  const within = 'a.id IN (SELECT take_id FROM allowed_takes WHERE allowance_id = ?)'
  const attempts = attemptsOf(store, runId, within, allowanceId)
  return { cents: sum(attempts), videos: attempts.length }
}
