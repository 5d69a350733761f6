import { expect, test } from 'vitest'
import { unlinked } from './text.ts'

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
