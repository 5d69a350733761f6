// What can be held against each other. A day that nobody recorded isn't a zero: it is unknown, and settles nothing.
import {
  addDays,
  counted,
  daysBetween,
  type InsightPeriod,
  insightDayCount,
  insightPeriodDates,
  type MetricDefinition,
  weekdayOf,
} from '@quorvane/operating-contracts'
import { daysOf, type ReadingRow } from './recorded-readings.ts'

/** How many days of a period are on record, and the weekdays of those that aren't. */
export interface Coverage {
  known: number
  days: number
  unknown: number[]
}

export function coverageOf(period: InsightPeriod, rows: ReadingRow[]): Coverage {
  const dates = insightPeriodDates(period)
  const isCovered = Array.from({ length: insightDayCount(dates) }, () => false)
  for (const row of rows) {
    const first = daysBetween(dates.from, daysOf(row, period.timezone).from)
    isCovered.fill(true, first, first + row.days)
  }
  const unknown = isCovered.flatMap((covered, day) => (covered ? [] : weekdayOf(addDays(dates.from, day))))
  return { known: isCovered.length - unknown.length, days: isCovered.length, unknown }
}

/**
 * Why two periods with unknown days can't be compared. Some numbers come on workdays only: what lacks as many days, and
 * the same weekdays, is alike.
 */
export function unlikeGaps(shown: Coverage, before: Coverage): string | null {
  const areIn = (some: number[], others: number[]) => some.every(weekday => others.includes(weekday))
  const areAsMany = shown.unknown.length === before.unknown.length
  if (areAsMany && areIn(shown.unknown, before.unknown) && areIn(before.unknown, shown.unknown)) return null
  const others = `${before.known}${areAsMany ? ' on other weekdays' : ''} of the ${before.days}`
  return `On record are ${shown.known} of these ${shown.days} days, and ${others} compared with.`
}

/** Shares and averages are of one size, however many days they cover. */
const isSum = ({ aggregation, format }: MetricDefinition) =>
  aggregation !== 'snapshot' && aggregation !== 'average' && format !== 'percentage'

/** Why a number of one period can't be compared with that of another; months and years count as equally long. */
export function unlikeLength(
  metric: MetricDefinition,
  shown: InsightPeriod,
  before: InsightPeriod,
): string | null {
  const daysIn = (period: InsightPeriod) => insightDayCount(insightPeriodDates(period))
  const [days, others] = [daysIn(shown), daysIn(before)]
  if (!isSum(metric) || Math.abs(days - others) <= Math.max(days, others) / 10) return null
  return `A sum of ${counted(days, 'day')} can’t be compared with one of ${others}.`
}

/** What a number of the metric says: it means the same under two definitions only when this is the same. */
export const meaningOf = ({ format, currency, unit, aggregation }: MetricDefinition) =>
  JSON.stringify([format, currency, unit, aggregation])

export const isReadAlike = (one: MetricDefinition, other: MetricDefinition) =>
  meaningOf(one) === meaningOf(other)
