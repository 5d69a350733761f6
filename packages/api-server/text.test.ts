import { expect, test } from 'vitest'
import { byClock, unlinked } from './text.ts'

test('leaves the words of links', () => {
  const text = 'See [the plan](/initiatives/1), [[1]](/a) and [a shop](https://a.test/?b[]=1)'
  expect(unlinked(text)).toBe('See the plan, [[1]](/a) and a shop')
  expect(unlinked(text, address => address.startsWith('/'))).toBe(
    text.replace('[the plan](/initiatives/1)', 'the plan'),
  )
})

// Agents' replies are read inside a write: by the square of its length any of these would hold the server for minutes.
test.each(['[', '[a](', '[]('])('reads half a million letters of %j at once', piece => {
  const start = process.cpuUsage()
  unlinked(piece.repeat(480_000 / piece.length))
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(2000)
})

test.each([
  ['2026-03-04T01:30:00.000Z', '2026-03-03T17:30:00-08:00'],
  // As networks write it.
  ['2026-03-04T01:30:00+0000', '2026-03-03T17:30:00-08:00'],
  ['2026-03-04T03:30:00+02:00', '2026-03-03T17:30:00-08:00'],
  ['2026-03-04', '2026-03-04'],
  ['Since 2026-03-04T01:30:00Z', 'Since 2026-03-04T01:30:00Z'],
])('tells an agent in Los Angeles of %s as %s', (at, told) =>
  expect(byClock([{ at }], 'America/Los_Angeles')).toEqual([{ at: told }]),
)
