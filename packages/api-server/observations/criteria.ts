import { inWholeUnits, type Measure, type MetricReading, withoutNoise } from '@quorvane/operating-contracts'
import type { CriterionStatus, ObservationReading } from './records.ts'

/** Whether a reading reaches the measure's target. Data that may still change settles nothing, nor do unknown days. */
export function criterionStatus(
  { criterion }: Measure,
  read: ObservationReading | undefined,
): CriterionStatus {
  if (criterion.kind === 'none' || !read?.reading) return 'unresolved'
  const { reading, definition } = read
  const hasUnknownDays = reading.knownDays !== undefined
  const amount = criterion.of === 'value' ? reading.value : reading.denominator
  if (typeof amount !== 'number' || (reading.status !== 'complete' && !hasUnknownDays)) return 'unresolved'
  const isShareOfNothing = definition?.format === 'percentage' && reading.denominator === 0
  if (criterion.of === 'value' && isShareOfNothing) return 'unresolved'
  // Targets are written in whole units, readings come in the smallest.
  const value = withoutNoise(
    criterion.of === 'value' && definition ? inWholeUnits(definition, amount) : amount,
  )
  const target = withoutNoise(criterion.value)
  const isAtLeast = criterion.comparator === 'at_least'
  const isPassed = isAtLeast ? value >= target : value > target
  const onlyGrows = criterion.of === 'denominator' || (definition?.aggregation === 'total' && adds(reading))
  // What is over the line already stays there, whatever the unknown days would add.
  if (hasUnknownDays && !(isPassed && onlyGrows)) return 'unresolved'
  return isPassed === isAtLeast ? 'met' : 'not_met'
}

/** None of its days takes anything away. */
const adds = ({ series }: MetricReading) => series.every(({ value }) => (value ?? 0) >= 0)
