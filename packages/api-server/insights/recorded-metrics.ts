// The metrics that a company keeps in Quorvane itself: numbers that agents found, each with where it is from.
import {
  addDays,
  dayIn,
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
} from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import { comparedPeriod } from './metric-question.ts'

export interface MetricRow {
  id: string
  workspace_id: string
  definition: string
  created_at: string
}

export interface ReadingRow {
  id: string
  workspace_id: string
  metric_id: string
  value: WholeUnits
  /** How many days a total or an average covers, up to that of `observed_at`. */
  days: number
  /** The counts behind a ratio. */
  numerator: number | null
  denominator: number | null
  source: string
  /** The document that shows the number. */
  evidence_id: string | null
  run_id: string | null
  observed_at: string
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
  const within = (of: InsightPeriod) => rowsWithin(store, metric, of)
  // What is measured at one moment is whole at once; anything else grows until the period is over.
  const isOver = ({ end }: { end: string }) => isPointInTime(metric) || new Date(end) <= store.now()
  const rows = within(period)
  const last = rows.at(-1)
  if (!last) return nothing(metric.id, 'Nothing was recorded in this period.')
  const before = comparedPeriod(period, comparison)
  const earlier = before && summed(metric, within(before))
  return {
    metricId: metric.id,
    ...summed(metric, rows),
    status: isOver(period) ? 'complete' : 'partial',
    asOf: last.observed_at,
    note: `Source: ${last.source}`,
    series: dailyPoints(metric, period, rows, isOver),
    ...(before && {
      comparison: {
        period: before,
        value: earlier!.value,
        status: earlier!.value === null ? 'unavailable' : isOver(before) ? 'complete' : 'partial',
      },
    }),
  }
}

export const isPointInTime = ({ aggregation }: MetricDefinition) => aggregation === 'snapshot'

/** The latest number that is on record: of a total, with all others of the same days. */
export function latestRecorded(store: Store, metric: MetricDefinition, timezone: string) {
  const last = store.get<ReadingRow>(
    'SELECT * FROM readings WHERE metric_id = ? ORDER BY observed_at DESC, rowid DESC LIMIT 1',
    metric.id,
  )
  if (!last) return null
  if (isPointInTime(metric)) return { last, value: last.value, days: null, isPartial: false }
  const day = dayIn(new Date(last.observed_at), timezone)
  const period = periodOf({ from: day, to: day }, timezone)
  const ofSameDays = recordedWithin(store, metric.id, period).filter(({ days }) => days === last.days)
  const { value } = summed(metric, ofSameDays)
  return {
    last,
    value: inWholeUnits(metric, value!),
    days: last.days,
    isPartial: new Date(period.end) > store.now(),
  }
}

/** What covers days before the period says nothing of it, and no day of a source counts twice. */
function rowsWithin(store: Store, metric: MetricDefinition, period: InsightPeriod): ReadingRow[] {
  const rows = recordedWithin(store, metric.id, period)
  if (isPointInTime(metric) || rows.every(({ days }) => days === 1)) return rows
  const daysOf = ({ observed_at, days }: ReadingRow) => {
    const to = dayIn(new Date(observed_at), period.timezone)
    return { from: addDays(to, 1 - days), to }
  }
  const { from } = insightPeriodDates(period)
  const kept: ReadingRow[] = []
  // The longest first, and of two alike the later one: it may correct the other.
  for (const row of rows.toReversed().sort((one, other) => other.days - one.days)) {
    const own = daysOf(row)
    const isTold = kept.some(other => {
      const told = daysOf(other)
      return (
        other.days > 1 && isSameSource(row.source, other.source) && own.from <= told.to && told.from <= own.to
      )
    })
    if (own.from >= from && !isTold) kept.push(row)
  }
  return rows.filter(row => kept.includes(row))
}

/** The same source speaks again of the same moment and days only to correct itself. */
function recordedWithin(store: Store, metricId: string, { start, end }: InsightPeriod): ReadingRow[] {
  // Instants are on record in this one form, and compared as text.
  const instant = (at: string) => new Date(at).toISOString()
  const rows = store.all<ReadingRow>(
    'SELECT * FROM readings WHERE metric_id = ? AND observed_at >= ? AND observed_at < ? ORDER BY observed_at, rowid',
    metricId,
    instant(start),
    instant(end),
  )
  return rows.filter((row, at) => {
    for (let next = at + 1; rows[next]?.observed_at === row.observed_at; next++)
      if (row.days === rows[next]!.days && isSameSource(row.source, rows[next]!.source)) return false
    return true
  })
}

const wordsOf = (source: string) => new Set(source.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [source])

/** Agents write "Stripe" today and "Stripe, payout list" tomorrow. */
function isSameSource(one: string, other: string): boolean {
  const [fewer, more] = [wordsOf(one), wordsOf(other)].sort((a, b) => a.size - b.size)
  return [...fewer!].every(word => more!.has(word))
}

/** What the numbers of a period come to. */
function summed(metric: MetricDefinition, rows: ReadingRow[]) {
  const last = rows.at(-1)
  if (!last) return { value: null }
  const total = (of: (row: ReadingRow) => number | null) => rows.reduce((sum, row) => sum + (of(row) ?? 0), 0)
  const counted = rows.filter(row => row.denominator !== null)
  const counts = counted.length > 0 && {
    numerator: counted.some(row => row.numerator !== null) ? total(row => row.numerator) : null,
    denominator: total(row => row.denominator),
  }
  switch (metric.aggregation) {
    case 'total':
      return {
        value: inSmallestUnit(
          metric,
          total(row => row.value),
        ),
        ...counts,
      }
    case 'average': {
      // Counts that only some of the numbers have say nothing about the others.
      const isCounted = rows.every(row => row.numerator !== null && row.denominator !== null)
      const value =
        metric.format === 'percentage' && counts && counts.denominator && isCounted
          ? (100 * counts.numerator!) / counts.denominator
          : total(row => row.value) / rows.length
      return { value: inSmallestUnit(metric, value), ...counts }
    }
    default:
      return {
        value: inSmallestUnit(metric, last.value),
        ...(last.denominator !== null && { numerator: last.numerator, denominator: last.denominator }),
      }
  }
}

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
  format === 'currency' && currency ? toSmallest(value, currency) : Number(value)
