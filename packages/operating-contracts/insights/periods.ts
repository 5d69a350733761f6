// Reporting periods. A day is a "YYYY-MM-DD" text, counted at noon UTC, where no daylight saving can push it onto
// another day; a period is a pair of instants in a named time zone, and its end is exclusive.
import { z } from 'zod'

const DAY_MS = 86_400_000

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

export function isTimezone(name: string): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat('en-US', { timeZone: name }))
  } catch {
    return false
  }
}

export const parseDate = (day: string) => new Date(`${day}T12:00:00.000Z`)

export const dateKey = (at: Date) => at.toISOString().slice(0, 10)

export const addDays = (day: string, days: number) =>
  dateKey(new Date(parseDate(day).getTime() + days * DAY_MS))

/** Both ends included. */
export const insightDayCount = ({ from, to }: DateRange) =>
  (parseDate(to).getTime() - parseDate(from).getTime()) / DAY_MS + 1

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

/** The calendar day of an instant in a time zone. */
export const dayIn = (at: Date, timezone: string) =>
  new Intl.DateTimeFormat('en-CA', {
    timeZone: timezone,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
  }).format(at)

/** When a day begins in a time zone. */
export function startOfDay(day: string, timezone: string): Date {
  const wall = Date.parse(`${day}T00:00:00.000Z`)
  // The first guess may lie on the other side of a clock change.
  const guess = wall - offsetAt(wall, timezone)
  return new Date(wall - offsetAt(guess, timezone))
}

/** Making one takes far longer than using it. */
const clocks = new Map<string, Intl.DateTimeFormat>()

function clockOf(timeZone: string): Intl.DateTimeFormat {
  const known = clocks.get(timeZone)
  if (known) return known
  const clock = new Intl.DateTimeFormat('en-US', {
    timeZone,
    hourCycle: 'h23',
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    minute: 'numeric',
    second: 'numeric',
  })
  clocks.set(timeZone, clock)
  return clock
}

/** Milliseconds that a zone's clocks are ahead of UTC at an instant. */
export function offsetAt(instant: number, timeZone: string): number {
  const parts = clockOf(timeZone).formatToParts(instant)
  const value = (type: string) => Number(parts.find(part => part.type === type)!.value)
  const [hour, minute, second] = [value('hour'), value('minute'), value('second')]
  return Date.UTC(value('year'), value('month') - 1, value('day'), hour, minute, second) - instant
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
