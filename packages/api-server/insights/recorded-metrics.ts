// The metrics that a company keeps in Quorvane itself: numbers that agents found, each with where it is from.
import {
  addDays,
  type InsightPeriod,
  type InsightQuery,
  insightPeriodDates,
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
import { comparedPeriod } from './metric-question.ts'
import {
  type Coverage,
  coverageOf,
  daysOf,
  isPointInTime,
  type ReadingRow,
  readingsWithin,
} from './recorded-readings.ts'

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

export const readRecorded = (store: Store, workspaceId: string, query: InsightQuery): MetricReading[] =>
  recordedMetrics(store, workspaceId)
    .filter(metric => query.metricIds.includes(metric.id))
    .map(metric => readingOf(store, metric, query))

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
): MetricReading {
  if (Object.keys(filters).length)
    return nothing(metric.id, 'This metric is recorded as a whole and can’t be filtered.')
  // What is measured at one moment is whole at once; anything else grows until the period is over.
  const isOver = ({ end }: { end: string }) => isPointInTime(metric) || new Date(end) <= store.now()
  const rows = readingsWithin(store, metric, period)
  const last = rows.at(-1)
  if (!last) return nothing(metric.id, 'Nothing was recorded in this period.')
  const before = comparedPeriod(period, comparison)
  return {
    metricId: metric.id,
    ...summed(metric, rows),
    status: isOver(period) ? 'complete' : 'partial',
    asOf: last.observed_at,
    note: `Source: ${last.source}`,
    series: dailyPoints(metric, period, rows, isOver),
    ...(before && { comparison: comparedWith(store, metric, before, isOver(before), { period, rows }) }),
  }
}

function comparedWith(
  store: Store,
  metric: MetricDefinition,
  period: InsightPeriod,
  isOver: boolean,
  shown: { period: InsightPeriod; rows: ReadingRow[] },
): NonNullable<MetricReading['comparison']> {
  const rows = readingsWithin(store, metric, period)
  const { value } = summed(metric, rows)
  if (value === null) return { period, value, status: 'unavailable' }
  const gap = isPointInTime(metric)
    ? null
    : gapBetween(coverageOf(shown.period, shown.rows), coverageOf(period, rows))
  return { period, value, status: isOver && !gap ? 'complete' : 'partial', ...(gap && { note: gap }) }
}

/**
 * Why two periods can't be held against each other. Some numbers come on workdays only, or once a week: a pause is no
 * gap when the other period has pauses like it.
 */
function gapBetween(shown: Coverage, before: Coverage): string | null {
  const [shorter, longer] = [shown.longestPause, before.longestPause].sort((one, other) => one - other)
  if (longer! <= 2 * shorter!) return null
  return `On record are ${shown.known} of these ${shown.days} days, and ${before.known} of the ${before.days} compared with.`
}

/** The latest number that is on record: of a total or an average, what all sources say of the same days. */
export function latestRecorded(store: Store, metric: MetricDefinition, timezone: string) {
  const last = store.get<ReadingRow>(
    'SELECT * FROM readings WHERE metric_id = ? ORDER BY observed_at DESC, rowid DESC LIMIT 1',
    metric.id,
  )
  if (!last) return null
  if (isPointInTime(metric)) return { last, value: last.value, days: null, isPartial: false }
  const period = periodOf(daysOf(last, timezone), timezone)
  const { value } = summed(metric, readingsWithin(store, metric, period))
  return {
    last,
    value: inWholeUnits(metric, value!),
    days: last.days,
    isPartial: new Date(period.end) > store.now(),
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
      const value =
        metric.format === 'percentage' && numerator !== null && denominator
          ? (100 * numerator) / denominator
          : total(rows, row => row.value * row.days) / total(rows, row => row.days)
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
    points.push({
      start,
      end,
      value: summed(metric, ofDay).value,
      complete: ofDay.length > 0 && isOver({ end }),
    })
  }
  return points
}

const inSmallestUnit = ({ format, currency }: MetricDefinition, value: WholeUnits): SmallestUnits =>
  format === 'currency' && currency ? toSmallest(value, currency) : withoutNoise(value)
