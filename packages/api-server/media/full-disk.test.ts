/*
 * Uploads a film to a server whose file writes all fail, and expects an error that names the full
 * disk, sent only after the whole upload has gone out. The request is written by hand in pieces,
 * since the moment of the answer matters as much as its content.
 */
import { once } from 'node:events'
import fs from 'node:fs'
import { request } from 'node:http'
import { syncBuiltinESMExports } from 'node:module'
import { json } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, expect, it, vi } from 'vitest'

/**
 * The real function is kept both to open the failing device and to be put back after the test.
 */
const { createWriteStream } = fs
afterEach(() => {
  fs.createWriteStream = createWriteStream
  syncBuiltinESMExports()
})

it.skipIf(process.platform !== 'linux')('an upload on a full disk is answered with what to do', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Every write to this device fails as on a full disk.
  fs.createWriteStream = () => createWriteStream('/dev/full')
  // Named imports of node:fs see the replacement only after this call. The server is imported
  // below it, once the replacement is in place.
  syncBuiltinESMExports()
  const { startTestServer } = await import('../testing/test-server.ts')
  const server = await startTestServer()
  const founder = await server.founder('ada@example.com')
  const boundary = 'x'
  const part = (head: string, body = '') =>
    `--${boundary}\r\nContent-Disposition: form-data; ${head}\r\n\r\n${body}`
  const upload = request(`${server.address}/upload`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${founder.token}`,
      'content-type': `multipart/form-data; boundary=${boundary}`,
    },
  })
  // An answer while the file is still on its way looks like a lost connection to whoever sends it.
  let isSent = false
  // Reads isSent at the moment the response arrives, so an early answer is recorded as false.
  const answered = once(upload, 'response').then(([answer]) => ({ isSent, answer }))
  upload.write(
    `${part('name="workspaceSlug"', founder.workspaceSlug)}\r\n${part('name="kind"', 'media')}\r\n`,
  )
  upload.write(part('name="file"; filename="film.mp4"'))
  // Two megabytes in 20 pieces with pauses between them leave the server time to fail, and to
  // answer too early if it did.
  for (let pieces = 0; pieces < 20; pieces++) {
    upload.write(Buffer.alloc(100_000))
    await pause(10)
  }
  isSent = true
  upload.end(`\r\n--${boundary}--\r\n`)
  const { answer, ...when } = await answered
  expect(when).toEqual({ isSent: true })
  expect(answer.statusCode).toBe(500)
  expect(await json(answer)).toEqual({ error: expect.stringContaining('The disk is full') })
  await server.close()
})
