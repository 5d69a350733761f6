import { act, waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import { renderAccessor } from '../testing/render-screen.tsx'
import { useObservation } from './observations.data.ts'

const PAGE = 3
const page = (from: number, count = PAGE) => ({
  items: Array.from({ length: count }, (_, at) => ({ runId: `c${from - at}` })),
  ...(from > PAGE && { nextCursor: String(from - PAGE) }),
})

it.each([
  ['one new check', 8, 'c8 c7 c6 c5 c4 c3 c2'],
  // The pages in between were never read.
  ['more new checks than a page holds', 12, 'c12 c11 c10'],
])('loses no check when %s comes after earlier ones were loaded', async (_, latest, expected) => {
  let newest = 7
  const { result } = renderAccessor(() => useObservation('o1'), {
    getObservation: ({ cursor }) =>
      ({
        config: { observation: { revision: 1 } },
        checks: page(cursor ? Number(cursor) : newest),
      }) as never,
  })
  const history = () => result.current.history.map(check => check.runId).join(' ')
  await waitFor(() => expect(history()).toBe('c7 c6 c5'))
  await act(() => result.current.loadMore())
  expect(history()).toBe('c7 c6 c5 c4 c3 c2')
  newest = latest
  await act(async () => void (await result.current.retry()))
  await waitFor(() => expect(history()).toBe(expected))
  expect(result.current.hasMore).toBe(true)
})
