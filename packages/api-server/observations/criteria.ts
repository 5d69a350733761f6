import { inWholeUnits, type Measure, withoutNoise } from '@quorvane/operating-contracts'
import type { CriterionStatus, ObservationReading } from './records.ts'

/** Whether a reading reaches the measure's target. Data that may still change settles nothing. */
export function criterionStatus(
  { criterion }: Measure,
  read: ObservationReading | undefined,
): CriterionStatus {
  if (criterion.kind === 'none' || !read?.reading || read.reading.status !== 'complete') return 'unresolved'
  const { reading, definition } = read
  const amount = criterion.of === 'value' ? reading.value : reading.denominator
  if (typeof amount !== 'number') return 'unresolved'
  // Targets are written in whole units, readings come in the smallest.
  const value = withoutNoise(
    criterion.of === 'value' && definition ? inWholeUnits(definition, amount) : amount,
  )
  const target = withoutNoise(criterion.value)
  const isMet = criterion.comparator === 'at_least' ? value >= target : value <= target
  return isMet ? 'met' : 'not_met'
}
