// The metrics that a company keeps in Quorvane itself: numbers that agents found, each with where it is from.
import {
  addDays,
  dayIn,
  type InsightPeriod,
  type InsightQuery,
  insightPeriodDates,
  insightPeriodLabel,
  inWholeUnits,
  type MetricDefinition,
  type MetricPoint,
  type MetricReading,
  periodOf,
  type SmallestUnits,
  toSmallest,
  type WholeUnits,
  withoutNoise,
} from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import { type Coverage, coverageOf, unlikeGaps, unlikeLength } from './like-with-like.ts'
import { comparedPeriod } from './metric-question.ts'
import { daysOf, isPointInTime, type ReadingRow, readingsWithin } from './recorded-readings.ts'

export interface MetricRow {
  id: string
  workspace_id: string
  definition: string
  created_at: string
}

export const definitionOf = (row: Pick<MetricRow, 'definition'>) =>
  JSON.parse(row.definition) as MetricDefinition

export const recordedMetrics = (store: Store, workspaceId: string): MetricDefinition[] =>
  store
    .all<MetricRow>('SELECT * FROM metrics WHERE workspace_id = ? ORDER BY rowid', workspaceId)
    .map(definitionOf)

export function recordedMetric(store: Store, id: string): MetricDefinition | null {
  const row = store.get<MetricRow>('SELECT * FROM metrics WHERE id = ?', id)
  return row ? definitionOf(row) : null
}

export const readRecorded = (
  store: Store,
  workspaceId: string,
  query: InsightQuery,
  isUpToNow = false,
): MetricReading[] =>
  recordedMetrics(store, workspaceId)
    .filter(metric => query.metricIds.includes(metric.id))
    .map(metric => readingOf(store, metric, query, isUpToNow))

/** Why a metric has no value. */
export const nothing = (metricId: string, note: string): MetricReading => ({
  metricId,
  value: null,
  status: 'unavailable',
  note,
  series: [],
})

function readingOf(
  store: Store,
  metric: MetricDefinition,
  { period, comparison, filters }: InsightQuery,
  isUpToNow: boolean,
): MetricReading {
  if (Object.keys(filters).length)
    return nothing(metric.id, 'This metric is recorded as a whole and can’t be filtered.')
  // What is measured at one moment is whole at once; anything else grows until the period is over.
  const isOver = ({ end }: { end: string }) => isPointInTime(metric) || new Date(end) <= store.now()
  const rows = readingsWithin(
    store,
    metric,
    isUpToNow && isPointInTime(metric) ? withToday(period, store.now()) : period,
  )
  const last = rows.at(-1)
  if (!last) return nothing(metric.id, whyNothing(store, metric, period))
  const before = comparedPeriod(period, comparison)
  const coverage = isPointInTime(metric) ? null : coverageOf(period, rows)
  const compared = before && comparedWith(store, metric, before, isOver(before), { period, coverage })
  const hasGaps = coverage !== null && coverage.known < coverage.days
  return {
    metricId: metric.id,
    ...summed(metric, rows),
    // With unknown days it is whole only beside a period that lacks the same.
    status: isOver(period) && (!hasGaps || compared?.status === 'complete') ? 'complete' : 'partial',
    ...(hasGaps && { knownDays: coverage.known }),
    asOf: last.observed_at,
    note: `Source: ${last.source}`,
    series: dailyPoints(metric, period, rows, isOver),
    ...(compared && { comparison: compared }),
  }
}

/** Who looks at the days up to yesterday wants to know how many customers there are, not how many there were. */
function withToday(period: InsightPeriod, now: Date): InsightPeriod {
  const day = dayIn(now, period.timezone)
  const { start, end } = periodOf({ from: day, to: day }, period.timezone)
  return Date.parse(period.end) === Date.parse(start) ? { ...period, end } : period
}

/** Whoever sees a number of today or of a whole month on the home screen looks for it under the last seven days. */
function whyNothing(store: Store, metric: MetricDefinition, { timezone }: InsightPeriod): string {
  const latest = latestRecorded(store, metric, timezone)
  if (!latest) return 'Nothing was recorded yet.'
  const days = insightPeriodLabel(latest.period)
  return `Nothing was recorded for this period alone. The latest number is for ${days}: choose a period that covers it.`
}

function comparedWith(
  store: Store,
  metric: MetricDefinition,
  period: InsightPeriod,
  isOver: boolean,
  shown: { period: InsightPeriod; coverage: Coverage | null },
): NonNullable<MetricReading['comparison']> {
  const rows = readingsWithin(store, metric, period)
  const { value } = summed(metric, rows)
  if (value === null) return { period, value, status: 'unavailable' }
  const unlike =
    unlikeLength(metric, shown.period, period) ??
    (shown.coverage && unlikeGaps(shown.coverage, coverageOf(period, rows)))
  return {
    period,
    value,
    status: isOver && !unlike ? 'complete' : 'partial',
    ...(unlike && { note: unlike }),
  }
}

/** The latest number that is on record: of a total or an average, what all sources say of the same days. */
export function latestRecorded(store: Store, metric: MetricDefinition, timezone: string) {
  const newest = store.get<ReadingRow>(
    'SELECT rowid AS place, * FROM readings WHERE metric_id = ? ORDER BY observed_at DESC, rowid DESC LIMIT 1',
    metric.id,
  )
  if (!newest) return null
  const { from, to } = daysOf(newest, timezone)
  const period = periodOf({ from: isPointInTime(metric) ? to : from, to }, timezone)
  const rows = readingsWithin(store, metric, period)
  return {
    period,
    last: rows.at(-1)!,
    value: inWholeUnits(metric, summed(metric, rows).value!),
    days: isPointInTime(metric) ? null : newest.days,
    isPartial: !isPointInTime(metric) && new Date(period.end) > store.now(),
  }
}

/** What the numbers of a period come to. */
function summed(metric: MetricDefinition, rows: ReadingRow[]) {
  const last = rows.at(-1)
  if (!last) return { value: null }
  // Counts that only some of the numbers have say nothing about the others.
  const countOf = (count: 'numerator' | 'denominator') =>
    rows.every(row => row[count] !== null) ? total(rows, row => row[count]!) : null
  const numerator = countOf('numerator')
  const denominator = countOf('denominator')
  const counts = denominator !== null && { numerator, denominator }
  switch (metric.aggregation) {
    case 'total':
      return {
        value: inSmallestUnit(
          metric,
          total(rows, row => row.value),
        ),
        ...counts,
      }
    case 'average': {
      // A day without any case has nothing to average.
      const cases = rows.filter(row => row.denominator !== 0)
      const weighed = cases.length ? cases : rows
      const value =
        metric.format === 'percentage' && numerator !== null && denominator
          ? (100 * numerator) / denominator
          : total(weighed, row => row.value * row.days) / total(weighed, row => row.days)
      return { value: inSmallestUnit(metric, value), ...counts }
    }
    default:
      return {
        value: inSmallestUnit(metric, last.value),
        ...(last.denominator !== null && { numerator: last.numerator, denominator: last.denominator }),
      }
  }
}

const total = (rows: ReadingRow[], of: (row: ReadingRow) => number) =>
  rows.reduce((sum, row) => sum + of(row), 0)

function dailyPoints(
  metric: MetricDefinition,
  period: InsightPeriod,
  rows: ReadingRow[],
  isOver: (day: { end: string }) => boolean,
): MetricPoint[] {
  const { from, to } = insightPeriodDates(period)
  const points: MetricPoint[] = []
  for (let day = from; day <= to; day = addDays(day, 1)) {
    const { start, end } = periodOf({ from: day, to: day }, period.timezone)
    const ofDay = rows.filter(row => row.days === 1 && row.observed_at >= start && row.observed_at < end)
    // Counted at nine in the morning a day lacks most, after closing time nothing: the reader can tell by the hour.
    const countedAt = isPointInTime(metric) ? undefined : ofDay.find(row => row.created_at < end)?.created_at
    points.push({
      start,
      end,
      value: summed(metric, ofDay).value,
      complete: ofDay.length > 0 && isOver({ end }),
      ...(countedAt && { countedAt }),
    })
  }
  return points
}

const inSmallestUnit = ({ format, currency }: MetricDefinition, value: WholeUnits): SmallestUnits =>
  format === 'currency' && currency ? toSmallest(value, currency) : withoutNoise(value)
