/*
 * Plots the points of a reading that have a value as a small line drawing, with three scale labels
 * and the first and last day of the period below. Times and values are first turned into drawing
 * coordinates; the segments, dots and labels then use the same edges and range, so they agree.
 * Without a value to draw, it renders nothing.
 */
import type { InsightPeriod, MetricDefinition, MetricReading } from '@quorvane/api-server'
import { inWholeUnits } from '@quorvane/operating-contracts'
import { formatTick } from '../../../components/chart/scales.ts'
import { formatInsight } from '../../../data/insights.model.ts'
import styles from './metrics.module.css'

/**
 * In units of the 300 by 100 viewBox. Because the height is 100, a y also serves as the percentage
 * that places a scale label beside its guide.
 */
const EDGE = { left: 8, right: 292, top: 16, bottom: 88 }

/**
 * From top to bottom, at 16, 52 and 88. The labels count on this order: index 0 is the high value,
 * 1 the middle, 2 the low.
 */
const GUIDES = [EDGE.top, (EDGE.top + EDGE.bottom) / 2, EDGE.bottom]

/**
 * Three significant digits: 1234 becomes "1.23e+3", which Number turns back into 1230 for the
 * tick.
 */
const scaleLabel = (value: number) => formatTick(Number(value.toPrecision(3)))

/** The days of a reading at a glance. */
export function MetricTrend({
  definition,
  reading,
  period,
}: {
  definition: MetricDefinition
  reading: MetricReading
  period: InsightPeriod
}) {
  // Drops points without a value but keeps zeros. The line then joins the neighbours straight
  // across the gap.
  const drawn = reading.series.flatMap(point =>
    point.value === null ? [] : { ...point, value: point.value },
  )
  if (!drawn.length) return null
  const start = Date.parse(period.start)
  const length = Date.parse(period.end) - start
  const low = Math.min(0, ...drawn.map(point => point.value))
  // At least 1 above `low`, so the division by the range can't be by zero. Values 5 and 20 give 0
  // to 20; all zeros give 0 to 1 and lie on the bottom guide.
  const high = Math.max(low + 1, ...drawn.map(point => point.value))
  // A point sits at the middle of its span: the first of four equal days is an eighth along, at x
  // = 8 + 284 / 8 = 43.5. A value of 5 in a range of 0 to 20 gets y = 88 - 72 / 4 = 70.
  const points = drawn.map(point => ({
    ...point,
    x:
      EDGE.left +
      ((EDGE.right - EDGE.left) * ((Date.parse(point.start) + Date.parse(point.end)) / 2 - start)) / length,
    y: EDGE.bottom - ((EDGE.bottom - EDGE.top) * (point.value - low)) / (high - low),
  }))
  const inZone = (parts: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat('en-US', { ...parts, timeZone: period.timezone })
  // The caption formats one millisecond before the period's end, so a period that ends at midnight
  // on 8 May is labelled 7 May.
  const day = inZone({ month: 'short', day: 'numeric' })
  const exact = inZone({})
  return (
    <figure className={styles.trend}>
      <div className={styles.plot}>
        {/* Points are dots of no length, so that the stretched drawing leaves them round. */}
        <svg
          role="img"
          aria-label={`${definition.label} trend. Exact values are in Definition and evidence.`}
          viewBox="0 0 300 100"
          preserveAspectRatio="none"
        >
          {GUIDES.map(y => (
            <line key={y} x1={EDGE.left} x2={EDGE.right} y1={y} y2={y} className={styles.guide} />
          ))}
          {points.slice(1).map((point, at) => {
            // `slice(1)` shifts the index by one, so `points[at]` is the point before this one and
            // always exists. A segment is dashed if either of its ends is partial.
            const before = points[at]!
            return (
              <line
                key={point.start}
                x1={before.x}
                y1={before.y}
                x2={point.x}
                y2={point.y}
                strokeDasharray={before.complete && point.complete ? undefined : '4 4'}
                className={styles.course}
              />
            )
          })}
          {points.map(point => (
            <path
              key={point.start}
              d={`M${point.x} ${point.y}h0`}
              data-partial={point.complete ? undefined : ''}
              className={styles.dot}
            >
              <title>
                {`${exact.format(new Date(point.start))}: ${formatInsight(definition, point.value)}${point.complete ? '' : ' (partial)'}`}
              </title>
            </path>
          ))}
        </svg>
        <div aria-hidden="true" className={styles.scale}>
          {GUIDES.map((y, at) => (
            <span key={y} style={{ top: `${y}%` }}>
              {scaleLabel(inWholeUnits(definition, high - (at * (high - low)) / 2))}
            </span>
          ))}
        </div>
      </div>
      <figcaption>
        <span>{day.format(new Date(period.start))}</span>
        <span>{day.format(new Date(Date.parse(period.end) - 1))}</span>
      </figcaption>
      {points.some(point => !point.complete) && (
        <p className={styles.dim}>Dashed segments contain partial data.</p>
      )}
    </figure>
  )
}
