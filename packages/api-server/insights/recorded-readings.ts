// Which of the numbers on record count for a period: home, Metrics, observations and agents all take them from here.
import {
  addDays,
  dayIn,
  daysBetween,
  type InsightPeriod,
  insightPeriodDates,
  type MetricDefinition,
  type WholeUnits,
} from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import { isSameSource } from './reading-source.ts'

export interface ReadingRow {
  /** They are numbered as they were recorded. */
  place: number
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
  /** Which source that is, see `isSameSource`. */
  source_key: string
  /** The document that shows the number. */
  evidence_id: string | null
  run_id: string | null
  observed_at: string
  created_at: string
}

export const isPointInTime = ({ aggregation }: MetricDefinition) => aggregation === 'snapshot'

/** The days that a number covers, where it was counted. */
export function daysOf({ observed_at, days }: Pick<ReadingRow, 'observed_at' | 'days'>, timezone: string) {
  const to = dayIn(new Date(observed_at), timezone)
  return { from: addDays(to, 1 - days), to }
}

/**
 * What covers days before the period says nothing of it, and no day of a source counts twice: a number covers its whole
 * days so far, so one that is recorded again replaces the earlier one, whatever hour it names.
 */
export function readingsWithin(store: Store, metric: MetricDefinition, period: InsightPeriod): ReadingRow[] {
  const rows = recordedWithin(store, metric.id, period)
  const { from } = insightPeriodDates(period)
  const covered = rows.map(row => {
    const length = isPointInTime(metric) ? 1 : row.days
    return { row, length, first: daysBetween(from, daysOf(row, period.timezone).to) + 1 - length }
  })
  const kept = new Set<ReadingRow>()
  const sourcesOfDay = new Map<number, string[]>()
  // The longest first, then the latest days, and of the same days what was recorded last.
  covered.sort(
    (one, other) => other.length - one.length || other.first - one.first || other.row.place - one.row.place,
  )
  for (const { row, length, first } of covered) {
    const days = Array.from({ length }, (_, n) => first + n)
    const isTold = days.some(day => sourcesOfDay.get(day)?.some(key => isSameSource(key, row.source_key)))
    if (first < 0 || isTold) continue
    kept.add(row)
    for (const day of days) sourcesOfDay.set(day, [...(sourcesOfDay.get(day) ?? []), row.source_key])
  }
  return rows.filter(row => kept.has(row))
}

/** Whether agents put more of the period on record since. */
export const isRecordedSince = (
  store: Store,
  metricIds: string[],
  period: InsightPeriod,
  at: string,
): boolean => metricIds.some(id => recordedWithin(store, id, period).some(row => row.created_at > at))

/** How long a number stands alone before anybody can tell when the next one is due. */
const MONTH_DAYS = 31

/** The days of the latest number before the end of a period, and how many may pass from one number to the next. */
export function latestDays(store: Store, metric: MetricDefinition, { end, timezone }: InsightPeriod) {
  const latest = store.get<ReadingRow>(
    'SELECT * FROM readings WHERE metric_id = ? AND observed_at < ? ORDER BY observed_at DESC, rowid DESC LIMIT 1',
    metric.id,
    instant(end),
  )
  if (!latest) return null
  const { from, to } = daysOf(latest, timezone)
  if (!isPointInTime(metric)) return { from, to, every: latest.days }
  // Some look every hour. Somebody may have looked in between, so the longest of the latest pauses counts.
  const days = store
    .all<{ at: string }>(
      `SELECT max(observed_at) AS at FROM readings WHERE metric_id = ? AND observed_at < ?
       GROUP BY substr(observed_at, 1, 10) ORDER BY at DESC LIMIT 10`,
      metric.id,
      instant(end),
    )
    .map(({ at }) => dayIn(new Date(at), timezone))
  const pauses = days.slice(1).map((day, nth) => daysBetween(day, days[nth]!))
  return { from: to, to, every: Math.max(0, ...pauses) || MONTH_DAYS }
}

// Instants are on record in this one form, and compared as text.
const instant = (at: string) => new Date(at).toISOString()

/** Oldest first. */
function recordedWithin(store: Store, metricId: string, { start, end }: InsightPeriod): ReadingRow[] {
  return store.all<ReadingRow>(
    `SELECT rowid AS place, * FROM readings WHERE metric_id = ? AND observed_at >= ? AND observed_at < ?
     ORDER BY observed_at, rowid`,
    metricId,
    instant(start),
    instant(end),
  )
}
