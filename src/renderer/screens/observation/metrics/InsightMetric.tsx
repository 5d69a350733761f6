/*
 * Draws one metric as a card: its value, a line of status words, notes, then the split, the trend,
 * the evidence and links. Nothing is fetched or stored here; the reading comes from the parent,
 * and choices go back through the callbacks. Without a reading the card still stands, marked as
 * unavailable, with the definition in its evidence but no trend or split. The optional props each
 * switch on a part of the card, so the same card can serve with or without pinning, watching,
 * splitting and starting initiatives.
 */
import type { InsightPeriod, MetricDefinition, MetricReading } from '@quorvane/api-server'
import { insightPeriodLabel } from '@quorvane/operating-contracts'
import { Pin } from 'lucide-react'
import { Link } from 'react-router'
import { IconButton } from '../../../components/Button.tsx'
import { StudioSelect } from '../../../components/StudioSelect.tsx'
import { Toned } from '../../../components/Toned.tsx'
import { formatInsight, periodSpan } from '../../../data/insights.model.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import type { Tone } from '../../../lib/tone.ts'
import { MetricEvidence } from './MetricEvidence.tsx'
import { MetricSplit } from './MetricSplit.tsx'
import { MetricTrend } from './MetricTrend.tsx'
import { metricShape, readingChange } from './metric.model.ts'
import styles from './metrics.module.css'

/**
 * Stands for null in the select, whose option values are strings, and is turned back into null on
 * change. No dimension may have it as its id, or choosing that dimension would clear the split.
 */
const NO_SPLIT = 'none'

export interface InsightMetricProps {
  definition: MetricDefinition
  reading: MetricReading | undefined
  period: InsightPeriod
  /** With it, initiatives can be started from the metric. */
  snapshotId?: string
  watchHref?: string
  /**
   * `pinning` disables the button while a change is under way, so that a second click can't ask
   * for another. onPin takes no argument: the caller knows the present state and which way to turn
   * it.
   */
  pin?: { pinned: boolean; pinning: boolean; onPin(): void }
  /**
   * The select also needs at least one dimension in the definition. A null `value` is the unsplit
   * metric, and an error stands under the select while the rest of the card stays.
   */
  split?: {
    value: string | null
    loading: boolean
    error: string | null
    onChange(dimension: string | null): void
  }
}

/** One number metric of a saved measurement. */
export function InsightMetric(props: InsightMetricProps) {
  const { definition, reading, period, snapshotId, watchHref, pin, split } = props
  const { id, label, format, dimensions = [] } = definition
  // Called only where snapshotId is set; otherwise the word "undefined" would end up in the path.
  // The metric id is encoded because a character such as & would cut the parameter short: "a&b"
  // becomes "a%26b".
  const start = (intent: string) =>
    `/initiatives/new?measurement=${snapshotId}&intent=${intent}&metric=${encodeURIComponent(id)}`
  return (
    <article aria-label={label} className={styles.card}>
      <header>
        <h3>{label}</h3>
        {pin && (
          <IconButton
            label={pin.pinned ? `Unpin ${label} from CIC` : `Pin ${label} to CIC`}
            aria-pressed={pin.pinned}
            disabled={pin.pinning}
            onClick={pin.onPin}
          >
            <Pin fill={pin.pinned ? 'currentColor' : 'none'} />
          </IconButton>
        )}
        {watchHref && <Link to={watchHref}>Watch</Link>}
      </header>
      <p className={styles.value} data-words={format === 'summary' ? '' : undefined}>
        {formatInsight(definition, reading?.value)}
        {typeof reading?.value === 'number' && <span>{periodSpan(definition, reading, period)}</span>}
      </p>
      <Status definition={definition} reading={reading} />
      {reading?.note && <p className={styles.note}>{reading.note}</p>}
      {reading?.comparison?.note && <p className={styles.note}>{reading.comparison.note}</p>}
      {split && dimensions.length > 0 && (
        <>
          <StudioSelect
            size="chip"
            className={styles.split}
            ariaLabel={`Split ${label} by`}
            disabled={split.loading}
            value={split.value ?? NO_SPLIT}
            onChange={chosen => split.onChange(chosen === NO_SPLIT ? null : chosen)}
            options={[
              { value: NO_SPLIT, label: 'No split' },
              ...dimensions.map(one => ({ value: one.id, label: `By ${one.label}` })),
            ]}
          />
          {split.error && (
            <p role="alert" className={styles.crit}>
              {split.error}
            </p>
          )}
        </>
      )}
      {reading && metricShape(definition, reading) !== 'lines' && (
        <MetricTrend definition={definition} reading={reading} period={period} />
      )}
      {reading?.split && (
        <MetricSplit definition={definition} split={reading.split} timezone={period.timezone} />
      )}
      <MetricEvidence definition={definition} reading={reading} period={period} />
      {snapshotId && (
        <footer>
          <Link to={start('investigate')}>Investigate</Link>
          <Link to={start('experiment')}>Start Initiative</Link>
        </footer>
      )}
    </article>
  )
}

/**
 * Gathers the words in a fixed order: change or comparison, availability, partial data, age. They
 * can stand together: a partial reading with a value, a change and a time gives three. Without a
 * reading, only "Unavailable" is left.
 */
function Status({ definition, reading }: Pick<InsightMetricProps, 'definition' | 'reading'>) {
  // `good` has three states. Null means neither good nor bad and must be tested before truth, or a
  // neutral change would be shown as a bad one.
  const { change, good } = readingChange(definition, reading)
  const { comparison, status, asOf } = reading ?? {}
  const period = comparison && insightPeriodLabel(comparison.period)
  const parts: [Tone, string][] = []
  if (change) parts.push([good === null ? 'mut' : good ? 'ok' : 'crit', `${change} vs ${period}`])
  else if (comparison) {
    // Reached when there is a comparison but no change to state. A null value counts as missing
    // whatever the status says, and missing is tested before partial, so a partial comparison
    // without a value reads "Comparison unavailable".
    const isMissing = comparison.status === 'unavailable' || comparison.value === null
    const isPartial = comparison.status === 'partial'
    const words = isMissing
      ? 'Comparison unavailable'
      : isPartial
        ? 'Comparison has partial data'
        : 'Comparison'
    parts.push([isPartial ? 'amb' : 'mut', `${words} · ${period}`])
  }
  // Tests for null and not for falsiness, so a measured 0 isn't called unavailable.
  if (!reading || status === 'unavailable' || reading.value === null) parts.push(['mut', 'Unavailable'])
  if (status === 'partial') parts.push(['amb', 'Partial data'])
  if (asOf) parts.push(['mut', `As of ${formatDateTime(asOf)}`])
  return (
    <p className={styles.status}>
      {parts.map(([tone, words], at) => (
        <Toned key={at} tone={tone}>
          {words}
        </Toned>
      ))}
    </p>
  )
}
