// Which of the numbers on record count for a period: home, Metrics, observations and agents all take them from here.
import {
  addDays,
  dayIn,
  daysBetween,
  type InsightPeriod,
  insightDayCount,
  insightPeriodDates,
  type MetricDefinition,
  type WholeUnits,
} from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'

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

export const isPointInTime = ({ aggregation }: MetricDefinition) => aggregation === 'snapshot'

/** The days that a number covers, where it was counted. */
export function daysOf({ observed_at, days }: ReadingRow, timezone: string) {
  const to = dayIn(new Date(observed_at), timezone)
  return { from: addDays(to, 1 - days), to }
}

/**
 * What covers days before the period says nothing of it, and no day of a source counts twice: a number covers its whole
 * days so far, so one that is read again replaces the earlier one.
 */
export function readingsWithin(store: Store, metric: MetricDefinition, period: InsightPeriod): ReadingRow[] {
  const rows = recordedWithin(store, metric.id, period)
  if (isPointInTime(metric)) return rows
  const { from } = insightPeriodDates(period)
  const kept = new Set<ReadingRow>()
  const sourcesOfDay = new Map<number, string[]>()
  // The longest first, and of two alike the later one.
  for (const row of rows.toReversed().sort((one, other) => other.days - one.days)) {
    const first = daysBetween(from, daysOf(row, period.timezone).from)
    const days = Array.from({ length: row.days }, (_, n) => first + n)
    const isTold = days.some(day => sourcesOfDay.get(day)?.some(source => isSameSource(source, row.source)))
    if (first < 0 || isTold) continue
    kept.add(row)
    for (const day of days) sourcesOfDay.set(day, [...(sourcesOfDay.get(day) ?? []), row.source])
  }
  return rows.filter(row => kept.has(row))
}

/** Oldest first. */
function recordedWithin(store: Store, metricId: string, { start, end }: InsightPeriod): ReadingRow[] {
  // Instants are on record in this one form, and compared as text.
  const instant = (at: string) => new Date(at).toISOString()
  return store.all<ReadingRow>(
    'SELECT * FROM readings WHERE metric_id = ? AND observed_at >= ? AND observed_at < ? ORDER BY observed_at, rowid',
    metricId,
    instant(start),
    instant(end),
  )
}

const wordsOf = (source: string) => new Set(source.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [source])

/** Agents write "Stripe" today and "Stripe, payout list" tomorrow. */
function isSameSource(one: string, other: string): boolean {
  const [fewer, more] = [wordsOf(one), wordsOf(other)].sort((a, b) => a.size - b.size)
  return [...fewer!].every(word => more!.has(word))
}

/** How many days of a period are on record, and the longest stretch that isn't. */
export interface Coverage {
  known: number
  days: number
  longestPause: number
}

export function coverageOf(period: InsightPeriod, rows: ReadingRow[]): Coverage {
  const dates = insightPeriodDates(period)
  const isCovered = Array.from({ length: insightDayCount(dates) }, () => false)
  for (const row of rows) {
    const first = daysBetween(dates.from, daysOf(row, period.timezone).from)
    isCovered.fill(true, first, first + row.days)
  }
  let longestPause = 0
  let pause = 0
  for (const covered of isCovered) {
    pause = covered ? 0 : pause + 1
    longestPause = Math.max(longestPause, pause)
  }
  return { known: isCovered.filter(Boolean).length, days: isCovered.length, longestPause }
}
