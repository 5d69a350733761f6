import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { afterEach, expect, it, vi } from 'vitest'

const { createWriteStream } = fs
afterEach(() => {
  fs.createWriteStream = createWriteStream
  syncBuiltinESMExports()
})

it.skipIf(process.platform !== 'linux')('an upload on a full disk is answered with what to do', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Every write to this device fails as on a full disk.
  fs.createWriteStream = () => createWriteStream('/dev/full')
  syncBuiltinESMExports()
  const { startTestServer } = await import('../testing/test-server.ts')
  const server = await startTestServer()
  const founder = await server.founder('ada@example.com')
  const form = new FormData()
  form.append('workspaceSlug', founder.workspaceSlug)
  form.append('kind', 'media')
  form.append('file', new Blob([new Uint8Array(5_000_000)]), 'film.mp4')
  const answer = await fetch(`${server.address}/upload`, {
    method: 'POST',
    body: form,
    headers: { authorization: `Bearer ${founder.token}` },
  })
  expect(answer.status).toBe(500)
  expect(await answer.json()).toEqual({ error: expect.stringContaining('The disk is full') })
  await server.close()
})
