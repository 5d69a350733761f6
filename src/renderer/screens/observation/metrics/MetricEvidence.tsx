/*
 * Renders a closed disclosure with the definition of a metric and the figures behind its card:
 * numerator and denominator, the comparison, and a table with one row for each point of the
 * series. Each block depends on its own data, so without a reading only the definition is left.
 * The trend drawing refers its readers here for exact values, and points without a value, which
 * the drawing leaves out, keep their row.
 */
import type { InsightPeriod, MetricDefinition, MetricReading } from '@quorvane/api-server'
import { insightPeriodLabel } from '@quorvane/operating-contracts'
import { formatInsight } from '../../../data/insights.model.ts'
import { grouped } from '../../../lib/counted.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import styles from './metrics.module.css'

/** What the metric means, and every number behind it. */
export function MetricEvidence({
  definition,
  reading,
  period,
}: {
  definition: MetricDefinition
  reading: MetricReading | undefined
  period: InsightPeriod
}) {
  const { id, label, description, aggregation, version } = definition
  // The null defaults let one test cover both a missing and a null numerator, while a numerator of
  // 0 is still shown. A missing denominator is named as not supplied.
  const { numerator = null, denominator = null, comparison, series = [] } = reading ?? {}
  // Days are named in the period's zone, not the reader's: a point that starts at midnight in
  // Tokyo would be dated a day early if it were formatted in UTC.
  const day = new Intl.DateTimeFormat('en-US', { timeZone: period.timezone })
  return (
    <details className={styles.evidence}>
      <summary>Definition and evidence</summary>
      {description && <p>{description}</p>}
      <p className={styles.dim}>
        {aggregation === 'snapshot' ? 'Point-in-time measurement' : 'Total or rate for the selected period'} ·{' '}
        {id} · version {version}
      </p>
      {numerator !== null && (
        <p>
          Numerator: {grouped(numerator)} · Denominator:{' '}
          {denominator === null ? 'Not supplied' : grouped(denominator)}
        </p>
      )}
      {comparison && (
        <p>
          Comparison: {insightPeriodLabel(comparison.period)} ({comparison.period.timezone}) ·{' '}
          {formatInsight(definition, comparison.value)} · {comparison.status}
          {comparison.generatedAt && ` · Source updated ${formatDateTime(comparison.generatedAt)}`}
        </p>
      )}
      {series.length > 0 && (
        <table className={styles.days}>
          <caption className="only-read-aloud">{label} daily measurements</caption>
          <thead>
            <tr>
              <th scope="col">Date ({period.timezone})</th>
              <th scope="col">Value</th>
              <th scope="col">Coverage</th>
            </tr>
          </thead>
          <tbody>
            {series.map(point => (
              <tr key={point.start}>
                <td>{day.format(new Date(point.start))}</td>
                <td>{formatInsight(definition, point.value)}</td>
                <td>{point.complete ? 'Complete' : 'Partial'}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </details>
  )
}
