import { readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { startService } from '../../testing/outside-service.ts'
import { fetchFile } from './fetch-file.ts'

it('follows a service to a file of its own, and nowhere into the founder’s network', async () => {
  const inside = await startService({ refusal: () => ({}), answer: async () => new Response('secret') })
  let next = '/film'
  const service = await startService({
    refusal: () => ({}),
    answer: async ({ url }) =>
      url.endsWith('/film')
        ? new Response('film')
        : new Response(null, { status: 302, headers: { location: next } }),
  })
  const path = join(tmpdir(), `quorvane-fetched-${process.pid}`)
  const fetched = (address: string) => fetchFile(address, path, service.address)
  expect(await fetched(service.address)).toBe(true)
  expect(await readFile(path, 'utf8')).toBe('film')
  await rm(path)
  for (next of [
    inside.address,
    inside.address.replace('127.0.0.1', 'localhost'),
    'https://[::1]/',
    'https://localhost/',
  ])
    for (const address of [service.address, next])
      await expect(fetched(address)).rejects.toMatchObject({
        cause: { message: expect.stringContaining('is no public address') },
      })
  expect(inside.requests).toEqual([])
  await Promise.all([inside.close(), service.close()])
})
