// Dates and times read the same on every machine: US English, twelve hours, month first. What happened is told by the
// device's clock, what a schedule plans by the clock that it follows.
import { addDays, dayIn, offsetAt } from '@quorvane/operating-contracts'

export type Instant = string | number | Date

const REREAD_MS = 60_000
let device = { zone: '', readAt: Number.NEGATIVE_INFINITY }

/** A window stays open over a flight. To ask each time takes far longer than to write a date. */
export function deviceZone(): string {
  if (Math.abs(Date.now() - device.readAt) >= REREAD_MS)
    device = { zone: Intl.DateTimeFormat().resolvedOptions().timeZone, readAt: Date.now() }
  return device.zone
}

const UNREADABLE = 'Unknown time'

/** Making one takes far longer than using it. */
const formats = new Map<
  string,
  { time: Intl.DateTimeFormat; day: Intl.DateTimeFormat; year: Intl.DateTimeFormat }
>()
function formatsIn(timeZone: string) {
  const known = formats.get(timeZone)
  if (known) return known
  const format = (parts: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat('en-US', { ...parts, timeZone })
  const made = {
    time: format({ hour: 'numeric', minute: '2-digit', hour12: true }),
    day: format({ month: 'short', day: 'numeric' }),
    year: format({ month: 'short', day: 'numeric', year: 'numeric' }),
  }
  formats.set(timeZone, made)
  return made
}

// Newer ICU data parts "1:16" and "PM" by a narrow space; everything else here writes a plain one.
const plainSpaces = (text: string) => text.replace(/\u202f/g, ' ')

export function formatTime(value: Instant, zone = deviceZone()): string {
  const date = new Date(value)
  return Number.isNaN(date.getTime()) ? UNREADABLE : plainSpaces(formatsIn(zone).time.format(date))
}

export function formatDate(value: Instant, now: Instant = Date.now(), zone = deviceZone()): string {
  const date = new Date(value)
  if (Number.isNaN(date.getTime())) return UNREADABLE
  const day = dayIn(date, zone)
  const today = dayIn(new Date(now), zone)
  if (day === today) return 'Today'
  if (day === addDays(today, -1)) return 'Yesterday'
  if (day === addDays(today, 1)) return 'Tomorrow'
  const { day: short, year } = formatsIn(zone)
  return (day.slice(0, 4) === today.slice(0, 4) ? short : year).format(date)
}

export function formatDateTime(value: Instant, now: Instant = Date.now(), zone = deviceZone()): string {
  const date = formatDate(value, now, zone)
  return date === UNREADABLE ? date : `${date} at ${formatTime(value, zone)}`
}

/** "Europe/Copenhagen" as "Copenhagen". */
export const placeOf = (zone: string) => zone.split('/').at(-1)!.replaceAll('_', ' ')

/** Names the clock of a schedule; empty while the device shows the same time. */
export function otherClock(zone: string, at: Instant = Date.now()): string {
  const instant = new Date(at).getTime()
  return offsetAt(instant, zone) === offsetAt(instant, deviceZone()) ? '' : `${placeOf(zone)} time`
}

/** When a schedule comes next, by its own clock. */
export const formatPlanned = (value: Instant, zone: string) =>
  [formatDateTime(value, Date.now(), zone), otherClock(zone, value)].filter(Boolean).join(', ')
