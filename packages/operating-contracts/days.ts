// Calendar days, the one way in which they are counted. A day is a "YYYY-MM-DD" text, reckoned with at noon UTC, where no
// daylight saving can push it onto another day; an instant belongs to a day only in a named time zone.
export const DAY_MS = 86_400_000

/** A day or month beyond its range rolls over, as an address may hold one. */
export function parseDate(day: string): Date {
  const [year = NaN, month = NaN, date = NaN] = day.split('-').map(Number)
  const noon = new Date(0)
  noon.setUTCFullYear(year, month - 1, date)
  noon.setUTCHours(12)
  return noon
}

export const dateKey = (at: Date) => at.toISOString().slice(0, 10)

export const addDays = (day: string, days: number) =>
  dateKey(new Date(parseDate(day).getTime() + days * DAY_MS))

export const daysBetween = (from: string, to: string) =>
  Math.round((parseDate(to).getTime() - parseDate(from).getTime()) / DAY_MS)

/** Sunday is 0. */
export const weekdayOf = (day: string) => parseDate(day).getUTCDay()

/** The Monday before, or the day itself. */
export const weekStartOf = (day: string) => addDays(day, -((weekdayOf(day) + 6) % 7))

const written = (parts: Intl.DateTimeFormatOptions) => {
  const format = new Intl.DateTimeFormat('en-US', { ...parts, timeZone: 'UTC' })
  return (day: string) => format.format(parseDate(day))
}

/** As "Mar 8, 2026". */
export const dayLabel = written({ year: 'numeric', month: 'short', day: 'numeric' })
/** As "Mar 8". */
export const shortDay = written({ month: 'short', day: 'numeric' })
/** As "Sun, Mar 8". */
export const weekdayLabel = written({ weekday: 'short', month: 'short', day: 'numeric' })

export function isTimezone(name: string): boolean {
  try {
    // A bare offset like "+01:00" is accepted too, but knows no summer time.
    return Boolean(new Intl.DateTimeFormat('en-US', { timeZone: name })) && /^[A-Za-z]/.test(name)
  } catch {
    return false
  }
}

/** The calendar day of an instant in a time zone. */
export const dayIn = (at: Date, timezone: string) =>
  dateKey(new Date(at.getTime() + offsetAt(at.getTime(), timezone)))

/** When a day begins in a time zone: at its first midnight, or after it where the clocks skip that. */
export function startOfDay(day: string, timezone: string): Date {
  const wall = Date.parse(`${dateKey(parseDate(day))}T00:00:00.000Z`)
  const before = offsetAt(wall - DAY_MS, timezone)
  const after = offsetAt(wall + DAY_MS, timezone)
  const isAt = (offset: number) => offsetAt(wall - offset, timezone) === offset
  return new Date(wall - (isAt(before) || !isAt(after) ? before : after))
}

/** What a zone's clocks are ahead of UTC at an instant, as "+02:00". */
function offsetText(instant: number, timeZone: string): string {
  const minutes = Math.round(offsetAt(instant, timeZone) / 60_000)
  const two = (number: number) => String(number).padStart(2, '0')
  const ahead = Math.abs(minutes)
  return `${minutes < 0 ? '-' : '+'}${two(Math.floor(ahead / 60))}:${two(ahead % 60)}`
}

/** A clock time of a zone as an instant. Where the clocks change, the second look at the offset decides. */
export function zonedInstant(day: string, time: string, zone: string): string {
  const clock = `${day}T${time}:00`
  const first = offsetText(Date.parse(`${clock}Z`), zone)
  return clock + offsetText(Date.parse(clock + first), zone)
}

/** An instant as a zone's clocks show it, to the second: "2026-03-03T20:15:00-05:00". */
export const clockText = (at: Date, zone: string) =>
  new Date(at.getTime() + offsetAt(at.getTime(), zone)).toISOString().slice(0, 19) +
  offsetText(at.getTime(), zone)

/** When the clocks of another zone show what those of the first did at an instant. */
export const sameClockIn = (at: Date, from: string, to: string) =>
  new Date(at.getTime() + offsetAt(at.getTime(), from) - offsetAt(at.getTime(), to))

/** Wherever clocks change, they do so on one of these. */
const QUARTER_HOUR = 900_000
const MOST_KEPT = 10_000

/** What a zone's clocks were ahead in each quarter of an hour: asking them takes long, and a room has thousands of times. */
const zones = new Map<string, { clock: Intl.DateTimeFormat; ahead: Map<number, number> }>()

function zoneOf(timeZone: string) {
  const known = zones.get(timeZone)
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
  const zone = { clock, ahead: new Map<number, number>() }
  zones.set(timeZone, zone)
  return zone
}

/** Milliseconds that a zone's clocks are ahead of UTC at an instant. */
export function offsetAt(instant: number, timeZone: string): number {
  const { clock, ahead } = zoneOf(timeZone)
  const quarter = Math.floor(instant / QUARTER_HOUR) * QUARTER_HOUR
  const known = ahead.get(quarter)
  if (known !== undefined) return known
  const parts = clock.formatToParts(quarter)
  const value = (type: string) => Number(parts.find(part => part.type === type)!.value)
  const wall = Date.UTC(
    value('year'),
    value('month') - 1,
    value('day'),
    value('hour'),
    value('minute'),
    value('second'),
  )
  if (ahead.size >= MOST_KEPT) ahead.clear()
  ahead.set(quarter, wall - quarter)
  return wall - quarter
}
