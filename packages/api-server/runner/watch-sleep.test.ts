import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { watchSleep } from './watch-sleep.ts'

const MINUTE = 60_000

let sleep: ReturnType<typeof watchSleep>
beforeEach(() => {
  vi.useFakeTimers()
  sleep = watchSleep()
})
afterEach(() => {
  sleep.stop()
  vi.useRealTimers()
})

const jump = (ms: number) => vi.setSystemTime(Date.now() + ms)
const isAwake = () => sleep.awakeMs() >= MINUTE

it('takes a machine for awake from the start, and after a night once it stayed awake', () => {
  expect(isAwake()).toBe(true)
  for (let moment = 0; moment < 10; moment++) {
    jump(45 * MINUTE)
    expect(isAwake()).toBe(false)
    vi.advanceTimersByTime(MINUTE * 0.75)
    expect(isAwake()).toBe(false)
  }
  jump(45 * MINUTE)
  vi.advanceTimersByTime(MINUTE / 2)
  jump(-60 * MINUTE)
  vi.advanceTimersByTime(MINUTE * 0.7)
  expect(isAwake()).toBe(true)
})
