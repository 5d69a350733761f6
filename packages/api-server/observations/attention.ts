import { dayIn, type Measure } from '@quorvane/operating-contracts'
import type { ObservationCheck, ObservationConfig, ObservationRecord, ObservationRun } from './records.ts'

export const BAD = ['needs_attention', 'worsening', 'measurement_failed']

export const BREACHED = 'Guardrail breached: '

/** Names the guardrails that don't hold; empty when all do. */
export function breached(measures: Measure[], criteria: ObservationCheck['criteria']): string {
  const names = measures
    .filter(
      ({ id, role }) =>
        role === 'guardrail' && criteria.some(one => one.measureId === id && one.status === 'not_met'),
    )
    .map(({ label }) => label)
  return names.length ? BREACHED + names.join(', ') : ''
}

/** Why a finding concerns the founder, or nothing. */
export function reasonToLook(check: ObservationCheck): string {
  const { overall, headline, attention, criteria, definition } = check
  if (attention.reason) return attention.reason
  const words = breached(definition.observation.measures, criteria)
  return words || (BAD.includes(overall) ? headline || 'The latest finding needs a look.' : '')
}

/** Of a latest run that failed: no check has found anything since. */
export const failedSince = (
  run: Pick<ObservationRun, 'status' | 'createdAt'> | null | undefined,
  check: ObservationCheck | null,
) => run?.status === 'Failed' && !(check && check.checkedAt >= run.createdAt)

export const isTimeToDecide = ({ timezone, observation: { decideBy } }: ObservationConfig, now: Date) =>
  decideBy !== null && decideBy <= dayIn(now, timezone)

export function needsAttention(record: ObservationRecord, now: Date, isDecided: boolean): boolean {
  const { config, latestCheck, latestRun } = record
  const { status } = config.observation
  if (status !== 'active' && status !== 'paused') return false
  return (
    failedSince(latestRun, latestCheck) ||
    (!isDecided && isTimeToDecide(config, now)) ||
    Boolean(latestCheck?.attention.reason)
  )
}
