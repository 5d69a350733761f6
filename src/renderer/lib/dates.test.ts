import { describe, expect, test, vi } from 'vitest'
import { formatDate, formatDateTime } from './dates.ts'
import { displayCase } from './display-case.ts'

const at = (year: number, month: number, day: number, hour = 12, minute = 0) =>
  new Date(year, month - 1, day, hour, minute)
const NOW = at(2026, 3, 8, 0, 1)

describe('dates as founders read them', () => {
  test.each([
    [at(2026, 3, 8, 23, 59), 'Today'],
    // Two minutes ago, and yet another day.
    [at(2026, 3, 7, 23, 59), 'Yesterday'],
    [at(2026, 3, 9, 0, 1), 'Tomorrow'],
    [at(2026, 10, 3), 'Oct 3'],
    [at(2025, 10, 3), 'Oct 3, 2025'],
    [at(2027, 1, 1), 'Jan 1, 2027'],
  ])('%s reads %s', (value, text) => expect(formatDate(value, NOW)).toBe(text))

  test('with a time, in plain characters', () => {
    expect(formatDateTime(at(2026, 10, 3, 9, 5), NOW)).toBe('Oct 3 at 9:05 AM')
    expect(formatDateTime(at(2026, 3, 8, 13, 16).toISOString(), NOW)).toBe('Today at 1:16 PM')
  })
})

// 23:30 in Kolkata, 19:00 in Copenhagen and 11:00 in Los Angeles, on the day when its clocks went forward.
const EVENING = '2026-03-08T18:00:00Z'
test.each([
  ['Asia/Kolkata', '2026-03-08T18:45:00Z', 'Tomorrow at 12:15 AM'],
  ['Europe/Copenhagen', '2026-03-08T18:45:00Z', 'Today at 7:45 PM'],
  ['America/Los_Angeles', '2026-03-08T07:30:00Z', 'Yesterday at 11:30 PM'],
  ['America/Los_Angeles', '2026-03-08T10:00:00Z', 'Today at 3:00 AM'],
  ['UTC', '2027-01-01T00:00:00Z', 'Jan 1, 2027 at 12:00 AM'],
])('by the clock of %s, %s reads %s', (zone, value, text) =>
  expect(formatDateTime(value, EVENING, zone)).toBe(text),
)

test('a window that stays open over a flight shows the clock of the place where it landed', () => {
  const zone = vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions')
  vi.useFakeTimers({ now: new Date(EVENING) })
  const shown = ['Europe/Copenhagen', 'Asia/Kolkata'].map(timeZone => {
    zone.mockReturnValue({ timeZone } as Intl.ResolvedDateTimeFormatOptions)
    vi.advanceTimersByTime(2 * 60_000)
    return formatDateTime(EVENING)
  })
  expect(shown).toEqual(['Today at 7:00 PM', 'Today at 11:30 PM'])
  vi.restoreAllMocks()
  vi.advanceTimersByTime(2 * 60_000)
  formatDateTime(EVENING)
})

test.each([
  ['NOT MET', 'Not met'],
  ['NOT_MET', 'Not met'],
  ['CIC_REVIEW', 'CIC review'],
  ['SQL_QUERY_FAILED', 'SQL query failed'],
  ['API-KEY', 'API-key'],
  ['MRR/ARR', 'MRR/ARR'],
  ['OK_ID', 'Ok ID'],
  ['needsReview', 'Needs review'],
  ['ID', 'ID'],
  ['pending_approval', 'pending_approval'],
  ['Hello world', 'Hello world'],
  ['', ''],
])('the label %j shows as %j', (label, text) => expect(displayCase(label)).toBe(text))
