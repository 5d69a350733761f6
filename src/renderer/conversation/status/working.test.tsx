import { act, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { QUIET_MS, WorkingPill } from './Working.tsx'

afterEach(() => vi.useRealTimers())

const ago = (ms: number) => new Date(Date.now() - ms).toISOString()
const pill = () => screen.getByRole('status')

it('says when a turn has been quiet too long, until the founder waits on or something comes', () => {
  vi.useFakeTimers()
  const { rerender } = render(<WorkingPill since={ago(QUIET_MS + 30_000)} />)
  expect(pill()).toHaveTextContent('No activity for 3 min')
  expect(screen.queryByRole('button', { name: 'Stop' })).toBeNull()
  act(() => screen.getByRole('button', { name: 'Keep waiting' }).click())
  expect(pill()).toHaveTextContent('Working')
  act(() => vi.advanceTimersByTime(QUIET_MS + 10_000))
  expect(pill()).toHaveTextContent('No activity for 3 min')
  rerender(<WorkingPill since={ago(0)} />)
  expect(pill()).toHaveTextContent('Working')
})
