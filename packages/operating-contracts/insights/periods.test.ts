import { expect, it } from 'vitest'
import {
  comparisonDates,
  completedDays,
  insightDayCount,
  insightPeriod,
  insightPeriodDates,
  insightPeriodLabel,
  periodOf,
} from './periods.ts'

it.each(['2026-01-11T23:05:00Z', '2026-01-12T22:55:00Z'])('never counts today, at %s', now => {
  const week = completedDays(7, new Date(now), 'Europe/Berlin')
  expect(week).toEqual({
    start: '2026-01-04T23:00:00.000Z',
    end: '2026-01-11T23:00:00.000Z',
    timezone: 'Europe/Berlin',
  })
  expect(insightPeriodDates(week)).toEqual({ from: '2026-01-05', to: '2026-01-11' })
})

it.each([
  ['America/New_York', '2026-03-02', '2026-03-08', '2026-03-02T05:00:00.000Z', '2026-03-09T04:00:00.000Z'],
  // Midnight doesn't exist on the seventh.
  ['America/Santiago', '2025-09-06', '2025-09-06', '2025-09-06T04:00:00.000Z', '2025-09-07T04:00:00.000Z'],
  ['Asia/Tokyo', '2026-01-01', '2026-01-01', '2025-12-31T15:00:00.000Z', '2026-01-01T15:00:00.000Z'],
])('holds whole days of %s, whatever its clocks do', (timezone, from, to, start, end) => {
  const period = periodOf({ from, to }, timezone)
  expect(period).toEqual({ start, end, timezone })
  expect(insightPeriodDates(period)).toEqual({ from, to })
})

it.each([
  ['2026-01-02T00:00:00Z', '2026-01-01T00:00:00Z', 'after it begins'],
  ['0001-01-01T00:00:00Z', '9999-01-01T00:00:00Z', 'ten years'],
])('is no period from %s to %s', (start, end, fault) => {
  expect(insightPeriod.safeParse({ start, end, timezone: 'UTC' }).error?.issues[0]?.message).toContain(fault)
})

it.each([
  ['previous_period', '2026-03-01', '2026-03-31', '2026-01-29', '2026-02-28'],
  ['previous_year', '2024-02-23', '2024-02-29', '2023-02-23', '2023-02-28'],
  ['previous_year', '2025-03-01', '2025-03-01', '2024-03-01', '2024-03-01'],
] as const)('compares with the %s of %s to %s', (mode, from, to, before, until) => {
  expect(comparisonDates({ from, to }, mode)).toEqual({ from: before, to: until })
})

it('counts both ends of a range', () => {
  expect(insightDayCount({ from: '2026-03-02', to: '2026-03-08' })).toBe(7)
})

it.each([
  ['2026-01-28', '2026-02-03', 'Jan 28 – Feb 3, 2026'],
  ['2025-12-29', '2026-01-04', 'Dec 29, 2025 – Jan 4, 2026'],
  ['2026-01-05', '2026-01-05', 'Jan 5, 2026'],
])('writes %s to %s for people', (from, to, label) => {
  expect(insightPeriodLabel(periodOf({ from, to }, 'UTC')).replace(/\s/g, ' ')).toBe(label)
})
