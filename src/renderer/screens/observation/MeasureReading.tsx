/*
 * Renders the latest reading of one measure: its value, the change against a comparison period,
 * notes on incomplete data and a trend. Without a definition or a reading, it says why no number
 * is there. The compact form leaves out the period, the comparison's name and the trend.
 */
import type { ObservationReading } from '@quorvane/api-server'
import { insightPeriodLabel } from '@quorvane/operating-contracts'
import { Toned } from '../../components/Toned.tsx'
import { formatInsight, periodSpan } from '../../data/insights.model.ts'
import { grouped } from '../../lib/counted.ts'
import styles from './MeasureReading.module.css'
import { MetricTrend } from './metrics/MetricTrend.tsx'
import { readingChange } from './metrics/metric.model.ts'

/** What a measure reads now, without any judgement of it. */
export function MeasureReading({
  reading: read,
  compact = false,
}: {
  /**
   * Left out when the measure was never read, which gives a different text from a read that saved
   * nothing.
   */
  reading?: ObservationReading
  compact?: boolean
}) {
  const { definition, reading, period, sourceError } = read ?? {}
  // An error from the source hides nothing as long as a reading exists; it only explains a missing
  // one.
  if (!definition || !reading)
    return (
      <p className={styles.none}>
        {sourceError ? 'Measurement failed' : read ? 'No reading saved' : 'Not read yet'}
      </p>
    )
  const { value, status, numerator, denominator, comparison, series } = reading
  const { change, good } = readingChange(definition, reading)
  // Tests for null and undefined rather than for truth, so 0 of 40 is still shown. One missing
  // part hides the pair.
  const counted = (numerator ?? null) !== null && (denominator ?? null) !== null
  // The compact form also drops changes that begin with "from ". A good of null gives the neutral
  // tone, so that a change without a known direction isn't coloured as bad.
  return (
    <div className={styles.reading}>
      <p
        className={styles.value}
        data-words={definition.format === 'summary' ? '' : undefined}
        data-compact={compact ? '' : undefined}
      >
        {formatInsight(definition, value)}
        {period && typeof value === 'number' && <span>{periodSpan(definition, reading, period)}</span>}
        {counted && (
          <span>
            {grouped(numerator!)} of {grouped(denominator!)}
          </span>
        )}
      </p>
      <p className={styles.status}>
        {change && comparison && !(compact && change.startsWith('from ')) && (
          <Toned tone={good === null ? 'mut' : good ? 'ok' : 'crit'}>
            {change}
            {!compact && ` vs ${insightPeriodLabel(comparison.period)}`}
          </Toned>
        )}
        {status === 'partial' && <Toned tone="amb">Partial data</Toned>}
        {status === 'unavailable' && <Toned tone="mut">Unavailable</Toned>}
        {!compact && period && <span>{insightPeriodLabel(period)}</span>}
      </p>
      {!compact && period && series.length > 0 && (
        <MetricTrend definition={definition} reading={reading} period={period} />
      )}
    </div>
  )
}
