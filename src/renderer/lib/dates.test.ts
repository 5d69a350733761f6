import { describe, expect, test } from 'vitest'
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
