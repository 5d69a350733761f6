import { expect, it } from 'vitest'
import { addDays, dayIn, startOfDay, weekStartOf, zonedInstant } from './days.ts'

it.each([
  ['2024-02-28', 1, '2024-02-29'],
  ['2024-02-28', 2, '2024-03-01'],
  ['2025-01-01', -1, '2024-12-31'],
  // An address can name any day.
  ['2025-13-40', 0, '2026-02-09'],
])('%s and %i days is %s', (day, days, shifted) => expect(addDays(day, days)).toBe(shifted))

it.each([
  ['2026-03-08', '2026-03-02'],
  ['2026-03-09', '2026-03-09'],
])('the week of %s starts on %s', (day, monday) => expect(weekStartOf(day)).toBe(monday))

it.each([
  // The clocks go forward at midnight there, and back at one.
  ['America/Havana', '2026-03-08', '2026-03-08T05:00Z'],
  ['America/Havana', '2026-11-01', '2026-11-01T04:00Z'],
  ['Atlantic/Azores', '2026-03-29', '2026-03-29T01:00Z'],
  // Back at midnight, so that the evening before is an hour longer.
  ['America/Santiago', '2026-04-05', '2026-04-05T04:00Z'],
  ['Europe/Copenhagen', '2026-03-29', '2026-03-28T23:00Z'],
  ['Asia/Kolkata', '2026-03-29', '2026-03-28T18:30Z'],
])('a day of %s begins at its first moment: %s', (zone, day, instant) => {
  const start = startOfDay(day, zone)
  expect(start).toEqual(new Date(instant))
  expect([-1, 0].map(ms => dayIn(new Date(start.getTime() + ms), zone))).toEqual([addDays(day, -1), day])
})

it.each([
  ['America/New_York', '2025-03-09', '02:30', '2025-03-09T02:30:00-04:00'],
  ['America/New_York', '2025-03-09', '03:00', '2025-03-09T03:00:00-04:00'],
  ['America/New_York', '2025-11-02', '01:30', '2025-11-02T01:30:00-04:00'],
  ['Europe/Berlin', '2025-03-30', '02:30', '2025-03-30T02:30:00+01:00'],
  ['Europe/Berlin', '2025-10-26', '02:30', '2025-10-26T02:30:00+01:00'],
  ['Asia/Kolkata', '2025-06-01', '09:00', '2025-06-01T09:00:00+05:30'],
])('in %s on %s, %s is %s', (zone, day, time, instant) => expect(zonedInstant(day, time, zone)).toBe(instant))
