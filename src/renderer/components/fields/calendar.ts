// The days of a date range picker. A day is a "YYYY-MM-DD" text without any time zone.
import {
  addDays,
  type DateRange,
  dateKey,
  monthName,
  parseDate,
  weekdayOf,
} from '@quorvane/operating-contracts'

const inUtc = (parts: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat('en-US', { timeZone: 'UTC', year: 'numeric', ...parts })
const SHORT = inUtc({ month: 'short', day: 'numeric' })
const FULL = inUtc({ month: 'long', day: 'numeric' })
const MONTH = inUtc({ month: 'long' })

export const fullDate = (day: string) => FULL.format(parseDate(day))
export const monthLabel = (month: string) => MONTH.format(parseDate(month))
export const rangeLabel = ({ from, to }: DateRange) => SHORT.formatRange(parseDate(from), parseDate(to))

export const MONTHS = Array.from({ length: 12 }, (_, month) => {
  const value = String(month + 1).padStart(2, '0')
  return { value, label: monthName(`2026-${value}`) }
})
export const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

export const monthStart = (day: string) => `${day.slice(0, 7)}-01`

/** The same day of another month, or that month's last. */
export function addMonths(day: string, months: number): string {
  const date = parseDate(day)
  const target = new Date(Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + months, 1, 12))
  const last = new Date(Date.UTC(target.getUTCFullYear(), target.getUTCMonth() + 1, 0)).getUTCDate()
  target.setUTCDate(Math.min(date.getUTCDate(), last))
  return dateKey(target)
}

/** Six whole weeks, so that the grid never changes its height. */
export function weeksOf(month: string): string[][] {
  const first = addDays(month, -weekdayOf(month))
  return Array.from({ length: 6 }, (_, week) =>
    Array.from({ length: 7 }, (_, day) => addDays(first, week * 7 + day)),
  )
}

/** Where a key leads from a day; none for keys that mean nothing here. */
export function dayByKey(day: string, { key, shiftKey }: { key: string; shiftKey: boolean }): string | null {
  switch (key) {
    case 'ArrowLeft':
      return addDays(day, -1)
    case 'ArrowRight':
      return addDays(day, 1)
    case 'ArrowUp':
      return addDays(day, -7)
    case 'ArrowDown':
      return addDays(day, 7)
    case 'Home':
      return addDays(day, -weekdayOf(day))
    case 'End':
      return addDays(day, 6 - weekdayOf(day))
    case 'PageUp':
      return addMonths(day, shiftKey ? -12 : -1)
    case 'PageDown':
      return addMonths(day, shiftKey ? 12 : 1)
    default:
      return null
  }
}

/** The end is empty until it was chosen. */
export interface DraftRange {
  range: DateRange
  next: 'from' | 'to'
}

export function choose({ range, next }: DraftRange, day: string): DraftRange {
  if (next === 'from') return { range: { from: day, to: '' }, next: 'to' }
  const { from } = range
  return { range: day < from ? { from: day, to: from } : { from, to: day }, next: 'from' }
}
