import { expect, it } from 'vitest'
import { adPeriod, spendDays, versusPrevious } from './report.ts'

it.each([
  [150, 100, '+50%'],
  [0, 100, '−100%'],
  [205, 200, '+3%'],
  [195, 200, '−2%'],
  [239, 40, '+498%'],
  [200, 200, '0%'],
  [5, 0, null],
])('compares %d with %d before', (now, before, words) => expect(versusPrevious(now, before)).toBe(words))

it('knows three periods', () => expect(['90', '30', null].map(adPeriod)).toEqual([90, 28, 28]))

it('has every day of a period, in one currency', () =>
  expect(
    spendDays(
      { fromDate: '2026-02-27', toDate: '2026-03-01' },
      [
        { date: '2026-02-28', currency: 'EUR', spendCents: 5 },
        { date: '2026-02-28', currency: 'USD', spendCents: 9 },
      ],
      'EUR',
    ).map(({ date, spendCents }) => [date, spendCents]),
  ).toEqual([
    ['2026-02-27', 0],
    ['2026-02-28', 5],
    ['2026-03-01', 0],
  ]))
