// `npm start` as founders run it, several times at once and beside programs that take our port.
import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { ended, freePort } from './open-application.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'quorvane-start-'))
const started: ChildProcess[] = []
afterEach(async () => {
  for (const launcher of started) launcher.kill('SIGKILL')
  await Promise.all(started.map(ended))
  rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
})

/** Without a display, so that it serves a plain browser. */
function start(port: number) {
  const { DISPLAY: _, WAYLAND_DISPLAY: __, QUORVANE_HEADLESS: ___, ...environment } = process.env
  const launcher = spawn(process.execPath, ['scripts/start.mjs'], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...environment, QUORVANE_PORT: String(port), QUORVANE_DATA: folder },
  })
  started.push(launcher)
  const says = { text: '' }
  for (const stream of [launcher.stdout, launcher.stderr])
    stream.on('data', piece => {
      says.text += piece
    })
  return { launcher, says }
}

test('two starts at the same moment share one server, and both end when they are told to', async () => {
  const port = await freePort()
  const both = [start(port), start(port)]
  for (const { says } of both)
    await expect.poll(() => says.text, { timeout: 60_000 }).toContain('Open http://127.0.0.1')
  for (const { launcher } of both) launcher.kill('SIGTERM')
  await Promise.all(both.map(({ launcher }) => ended(launcher)))
  await expect(fetch(`http://127.0.0.1:${port}`)).rejects.toThrow()
})

test('a second start gets a server of its own when the first one ends', async () => {
  const port = await freePort()
  const ready = { timeout: 60_000 }
  const first = start(port)
  await expect.poll(() => first.says.text, ready).toContain('Open http://127.0.0.1')
  const second = start(port)
  await expect.poll(() => second.says.text, ready).toContain('Open http://127.0.0.1')
  first.launcher.kill('SIGTERM')
  await ended(first.launcher)
  await expect.poll(() => second.says.text, ready).toContain('API server is ready')
  expect((await fetch(`http://127.0.0.1:${port}`)).status).toBe(200)
  second.launcher.kill('SIGTERM')
  await ended(second.launcher)
  await expect(fetch(`http://127.0.0.1:${port}`)).rejects.toThrow()
})

test('another program on our port is not taken for our server', async () => {
  const other = createServer((_, response) => response.end('null'))
  await new Promise<void>(done => other.listen(0, '127.0.0.1', done))
  const { launcher, says } = start((other.address() as AddressInfo).port)
  expect(await ended(launcher)).toBe(1)
  expect(says.text).toContain('is taken by another program')
  other.close()
})
