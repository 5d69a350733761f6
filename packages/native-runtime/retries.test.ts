import { TRPCClientError } from '@trpc/client'
import { expect, it, vi } from 'vitest'
import { persist } from './retries.ts'

vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }))

const answered = (code: string) =>
  TRPCClientError.from({ error: { message: code, code: -32000, data: { code } } })

it.each([
  ['a lost connection', new TRPCClientError('fetch failed'), Infinity],
  ['a full disk', answered('SERVICE_UNAVAILABLE'), Infinity],
  ['a fault of the server', answered('INTERNAL_SERVER_ERROR'), 5],
  ['a refusal', answered('CONFLICT'), 1],
])('after %s a call is made again as long as that helps', async (_name, failure, most) => {
  const call = (times: number) => {
    let made = 0
    const once = async () => {
      if (++made < times) throw failure
      return made
    }
    return persist(once, new AbortController().signal)
  }
  const times = Math.min(most, 100)
  expect(await call(times)).toBe(times)
  if (most < 100) await expect(call(most + 1)).rejects.toBe(failure)
})
