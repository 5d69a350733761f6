// Reporting periods: a pair of instants in a named time zone; the end is exclusive.
import { z } from 'zod'
import { addDays, DAY_MS, dateKey, dayIn, daysBetween, isTimezone, parseDate, startOfDay } from '../days.ts'

const instant = z.iso.datetime({ offset: true })

/** Metrics are read day by day, and each day costs time. */
const MOST_DAYS = 10 * 366

export const insightPeriod = z
  .object({
    start: instant.meta({ examples: ['2026-01-01T00:00:00Z'] }),
    end: instant.meta({ examples: ['2026-01-08T00:00:00Z'] }),
    timezone: z
      .string()
      .refine(isTimezone, 'This time zone is not known.')
      .meta({ examples: ['UTC'] }),
  })
  .refine(({ start, end }) => Date.parse(start) < Date.parse(end), 'A period must end after it begins.')
  .refine(
    ({ start, end }) => Date.parse(end) - Date.parse(start) <= MOST_DAYS * DAY_MS,
    'A period can’t be longer than ten years.',
  )
export type InsightPeriod = z.infer<typeof insightPeriod>

export interface DateRange {
  from: string
  /** Included. */
  to: string
}

export const COMPARISON_MODES = ['previous_period', 'previous_year', 'custom', 'none'] as const
export type ComparisonMode = (typeof COMPARISON_MODES)[number]

/** Both ends included. */
export const insightDayCount = ({ from, to }: DateRange) => daysBetween(from, to) + 1

export function comparisonDates(
  range: DateRange,
  mode: ComparisonMode,
  custom?: DateRange,
): DateRange | null {
  switch (mode) {
    case 'none':
      return null
    case 'custom':
      return custom ?? null
    case 'previous_year':
      return { from: yearBefore(range.from), to: yearBefore(range.to) }
    case 'previous_period':
      return { from: addDays(range.from, -insightDayCount(range)), to: addDays(range.from, -1) }
  }
}

function yearBefore(day: string): string {
  const date = parseDate(day)
  const month = date.getUTCMonth()
  date.setUTCFullYear(date.getUTCFullYear() - 1)
  // Only 29 February moves on into March.
  if (date.getUTCMonth() !== month) date.setUTCDate(0)
  return dateKey(date)
}

export const periodOf = ({ from, to }: DateRange, timezone: string): InsightPeriod => ({
  start: startOfDay(from, timezone).toISOString(),
  end: startOfDay(addDays(to, 1), timezone).toISOString(),
  timezone,
})

/** That many whole days before today. */
export function completedDays(count: number, now: Date, timezone: string): InsightPeriod {
  const today = dayIn(now, timezone)
  return periodOf({ from: addDays(today, -count), to: addDays(today, -1) }, timezone)
}

export const insightPeriodDates = ({ start, end, timezone }: InsightPeriod): DateRange => ({
  from: dayIn(new Date(start), timezone),
  to: dayIn(lastMoment(end), timezone),
})

const lastMoment = (end: string) => new Date(new Date(end).getTime() - 1)

/** Its days as they were in the period's own time zone. */
export const insightPeriodLabel = ({ start, end, timezone }: InsightPeriod): string =>
  new Intl.DateTimeFormat('en-US', {
    month: 'short',
    day: 'numeric',
    year: 'numeric',
    timeZone: timezone,
  }).formatRange(new Date(start), lastMoment(end))
