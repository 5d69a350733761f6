// Dates and times read the same on every machine: US English, twelve hours, month first, local time zone.

export type Instant = string | number | Date

const TIME = new Intl.DateTimeFormat('en-US', { hour: 'numeric', minute: '2-digit', hour12: true })
const DAY = new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric' })
const DAY_AND_YEAR = new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric', year: 'numeric' })
const UNREADABLE = 'Unknown time'

/** Days between two calendar dates, whatever daylight saving did in between. */
const dayNumber = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / 86_400_000

// Newer ICU data parts "1:16" and "PM" by a narrow space; everything else here writes a plain one.
const plainSpaces = (text: string) => text.replace(/\u202f/g, ' ')

export function formatTime(value: Instant): string {
  const date = new Date(value)
  return Number.isNaN(date.getTime()) ? UNREADABLE : plainSpaces(TIME.format(date))
}

export function formatDate(value: Instant, now: Instant = Date.now()): string {
  const date = new Date(value)
  if (Number.isNaN(date.getTime())) return UNREADABLE
  const today = new Date(now)
  const days = dayNumber(date) - dayNumber(today)
  if (days === 0) return 'Today'
  if (days === -1) return 'Yesterday'
  if (days === 1) return 'Tomorrow'
  return (date.getFullYear() === today.getFullYear() ? DAY : DAY_AND_YEAR).format(date)
}

export function formatDateTime(value: Instant, now: Instant = Date.now()): string {
  const date = formatDate(value, now)
  return date === UNREADABLE ? date : `${date} at ${formatTime(value)}`
}
