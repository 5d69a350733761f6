import { dayIn } from '@quorvane/operating-contracts'
import type { ObservationCheck, ObservationRecord } from './records.ts'

const BAD = ['needs_attention', 'worsening', 'measurement_failed']

/** Why a finding concerns the founder, or nothing. */
export function reasonToLook({ overall, attention, criteria, definition }: ObservationCheck): string {
  if (attention.reason) return attention.reason
  const breached = definition.observation.measures.filter(
    measure =>
      measure.role === 'guardrail' &&
      criteria.some(one => one.measureId === measure.id && one.status === 'not_met'),
  )
  if (breached.length) return `Guardrail breached: ${breached.map(measure => measure.label).join(', ')}`
  return BAD.includes(overall) ? 'The latest finding needs a look.' : ''
}

export function needsAttention(record: ObservationRecord, now: Date): boolean {
  const { config, latestCheck, latestRun } = record
  const { status, decideBy } = config.observation
  if (status !== 'active' && status !== 'paused') return false
  const failedSince =
    latestRun?.status === 'Failed' && !(latestCheck && latestCheck.checkedAt >= latestRun.createdAt)
  const isTimeToDecide = decideBy !== null && decideBy <= dayIn(now, config.timezone)
  return failedSince || isTimeToDecide || Boolean(latestCheck?.attention.reason)
}
