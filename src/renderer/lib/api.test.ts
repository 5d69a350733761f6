import { TRPCClientError } from '@trpc/client'
import { expect, it } from 'vitest'
import { createQueryClient } from './api.ts'

const failure = (code: string) =>
  TRPCClientError.from({ error: { message: code, code: -32000, data: { code } } })

it.each([
  ['NOT_FOUND', 1],
  ['INTERNAL_SERVER_ERROR', 2],
])('a read that fails with %s is asked %i times', async (code, times) => {
  let asked = 0
  const read = createQueryClient().fetchQuery({
    queryKey: [code],
    retry: createQueryClient().getDefaultOptions().queries?.retry,
    retryDelay: 0,
    queryFn: () => {
      asked += 1
      throw failure(code)
    },
  })
  await expect(read).rejects.toThrow(code)
  expect(asked).toBe(times)
})
