import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DevToolsSession } from '../browser/devtools.ts'
import { stuckScriptsGuard } from './stuck-frames.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/** What the thread of two frames does in a second: whose script runs, and how much of the second it gets. */
type Second = 'a' | 'b' | 'promises' | 'starved'
const after = (count: number, second: Second) => Array<Second>(count).fill(second)
const inTurn = (count: number) => Array.from({ length: count }, (_, at): Second => (at % 2 ? 'b' : 'a'))

/** Gives the second in which a script was ended, and that of the next one. */
async function ends(seconds: Second[]): Promise<number[]> {
  const ended: number[] = []
  const told = new Set<string>()
  const work = { thread: 0, a: 0, b: 0 }
  let isFree = true
  let clock = 0
  const session = (name: 'a' | 'b') => {
    const metrics = () =>
      Object.entries({
        TaskDuration: work.thread,
        ScriptDuration: work[name],
        Timestamp: 100 + clock,
        NavigationStart: 100,
      }).map(([name, value]) => ({ name, value }))
    const send = async (method: string, params?: { expression: string }) => {
      if (method === 'Performance.getMetrics') return { metrics: metrics() }
      if (method === 'Runtime.terminateExecution') ended.push(clock)
      if (method === 'Runtime.evaluate') told.add(`${name} ${params?.expression}`)
      return isFree ? { id: 'thread' } : new Promise(() => {})
    }
    return { send, tell: send } as unknown as DevToolsSession
  }
  const guard = stuckScriptsGuard()
  for (const name of ['a', 'b'] as const) void guard(session(name))
  await vi.advanceTimersByTimeAsync(1)
  isFree = false
  for (const second of seconds) {
    const share = second === 'starved' ? 0.05 : 1
    clock++
    work.thread += share
    if (second !== 'promises') work[second === 'b' ? 'b' : 'a'] += share
    await vi.advanceTimersByTimeAsync(1000)
  }
  // Each frame learns of every end, and finds out by itself whose script it was.
  expect(told.size).toBe(ended.length * 2)
  return ended
}

test.each<[string, Second[], number[]]>([
  ['a script that never ends', after(10, 'a'), [8]],
  ['a chain of promises that never ends', after(10, 'promises'), [8]],
  ['one that hangs after others kept the thread busy', [...inTurn(20), ...after(7, 'a')], [26]],
  ['none of many that keep the thread busy', inTurn(60), []],
  ['none that waits for a busy or sleeping machine', after(60, 'starved'), []],
])('ends %s', async (_, seconds, expected) => expect(await ends(seconds)).toEqual(expected))
