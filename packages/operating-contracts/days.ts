// Calendar days, the one way in which they are counted. A day is a "YYYY-MM-DD" text, reckoned with at noon UTC, where no
// daylight saving can push it onto another day; an instant belongs to a day only in a named time zone.
export const DAY_MS = 86_400_000

export const parseDate = (day: string) => new Date(`${day}T12:00:00.000Z`)

export const dateKey = (at: Date) => at.toISOString().slice(0, 10)

export const addDays = (day: string, days: number) =>
  dateKey(new Date(parseDate(day).getTime() + days * DAY_MS))

const SHORT = new Intl.DateTimeFormat('en-US', {
  timeZone: 'UTC',
  year: 'numeric',
  month: 'short',
  day: 'numeric',
})

/** As "Mar 8, 2026". */
export const dayLabel = (day: string) => SHORT.format(parseDate(day))

export function isTimezone(name: string): boolean {
  try {
    // A bare offset like "+01:00" is accepted too, but knows no summer time.
    return Boolean(new Intl.DateTimeFormat('en-US', { timeZone: name })) && /^[A-Za-z]/.test(name)
  } catch {
    return false
  }
}

/** The calendar day of an instant in a time zone. */
export function dayIn(at: Date, timezone: string): string {
  const { year, month, day } = wallClock(at.getTime(), timezone)
  return new Date(Date.UTC(year, month - 1, day)).toISOString().slice(0, 10)
}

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

function wallClock(instant: number, timeZone: string) {
  const parts = clockOf(timeZone).formatToParts(instant)
  const value = (type: string) => Number(parts.find(part => part.type === type)!.value)
  return {
    year: value('year'),
    month: value('month'),
    day: value('day'),
    hour: value('hour'),
    minute: value('minute'),
    second: value('second'),
  }
}

/** Milliseconds that a zone's clocks are ahead of UTC at an instant. */
export function offsetAt(instant: number, timeZone: string): number {
  const { year, month, day, hour, minute, second } = wallClock(instant, timeZone)
  return Date.UTC(year, month - 1, day, hour, minute, second) - instant
}
