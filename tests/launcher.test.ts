// `npm start` as founders run it, several times at once and beside programs that take our port.
import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { ended, findPage, freePort, startWithoutDisplay } from './open-application.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'quorvane-start-'))
const started: ChildProcess[] = []
afterEach(async () => {
  for (const launcher of started) launcher.kill('SIGKILL')
  await Promise.all(started.map(ended))
  rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
})

function start(port: number, environment?: Record<string, string>) {
  const opened = startWithoutDisplay(folder, port, environment)
  started.push(opened.launcher)
  return opened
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

test('a server whose launcher stops by a signal to all of a session serves until that lets it go', async () => {
  const port = await freePort()
  const server = spawn(process.execPath, ['dist/api-server/server.js'], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    env: { ...process.env, QUORVANE_DATA: path.join(folder, 'server'), QUORVANE_PORT: String(port) },
  })
  started.push(server)
  await once(server, 'message')
  const answer = () => fetch(`http://127.0.0.1:${port}`)
  await answer()
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) server.kill(signal)
  await wait(200)
  expect((await answer()).status).toBe(200)
  server.disconnect()
  expect(await ended(server)).toBe(0)
})

const preloaded = (script: string) => ({
  NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(script)}`,
})

const KEPT_PORT = `import { Server } from 'node:net'
Server.prototype.listen = function () {
  const refusal = Object.assign(new Error('listen EACCES'), { code: 'EACCES', syscall: 'listen' })
  process.nextTick(() => this.emit('error', refusal))
  return this
}`

test('a port that Windows keeps for itself counts as taken', () => {
  const { stderr } = spawnSync(process.execPath, ['dist/api-server/server.js'], {
    encoding: 'utf8',
    env: { ...process.env, ...preloaded(KEPT_PORT), QUORVANE_DATA: path.join(folder, 'server') },
  })
  expect(stderr).toContain('is taken by another program')
})

test('agents have their last word, however often a terminal says to stop', async () => {
  const port = await freePort()
  const { launcher, says } = start(port)
  await expect.poll(() => says.text, { timeout: 60_000 }).toContain('Open http://127.0.0.1')
  const processes = spawnSync('ps', ['-A', '-o', 'pid=,ppid=,args='], { encoding: 'utf8' }).stdout
  const application = Number(new RegExp(`(\\d+) +${launcher.pid} .*main\\.js`).exec(processes)?.[1])
  process.kill(application, 'SIGSTOP')
  for (let times = 0; times < 2; times++) {
    launcher.kill('SIGINT')
    await wait(200)
  }
  expect((await fetch(`http://127.0.0.1:${port}`)).status).toBe(200)
  process.kill(application, 'SIGCONT')
  expect(await ended(launcher)).toBe(0)
})

/** There `kill` ends a process at once, whatever the signal. */
const LIKE_WINDOWS = `import { ChildProcess } from 'node:child_process'
if (process.argv[1]?.endsWith('start.mjs')) {
  const { kill } = ChildProcess.prototype
  ChildProcess.prototype.kill = function () { return kill.call(this, 'SIGKILL') }
}`

test('on Windows, too, the application ends in its own time', async () => {
  const port = await freePort()
  const { launcher } = start(await freePort(), {
    ...preloaded(LIKE_WINDOWS),
    QUORVANE_HEADLESS: '1',
    QUORVANE_DEBUG_PORT: String(port),
  })
  await findPage(launcher, port)
  launcher.kill('SIGINT')
  expect(await ended(launcher)).toBe(0)
})

test('nothing is built over the parts of a Quorvane that is open', async () => {
  const { launcher, says } = start(await freePort())
  await expect.poll(() => says.text, { timeout: 60_000 }).toContain('Open http://127.0.0.1')
  const { status, stderr } = spawnSync(process.execPath, ['scripts/build.mjs', '--force'], {
    encoding: 'utf8',
  })
  expect([status, stderr]).toEqual([1, expect.stringContaining('Quorvane is open')])
  launcher.kill('SIGTERM')
  await ended(launcher)
})

test.each([
  [{ DISPLAY: ':987' }, 'No window can open on the display :987. Start '],
  [{ CHROMIUM: '/nowhere/chromium' }, 'draw no designs or films: The setting CHROMIUM names no program'],
])('with %j it serves browsers all the same, and says what is missing', async (environment, reason) => {
  const port = await freePort()
  const { launcher, says } = start(port, environment)
  for (const words of [reason, `Open http://127.0.0.1:${port} in a browser.`])
    await expect.poll(() => says.text, { timeout: 60_000 }).toContain(words)
  expect((await fetch(`http://127.0.0.1:${port}`)).status).toBe(200)
  launcher.kill('SIGTERM')
  expect(await ended(launcher)).toBe(0)
})

test.each(['127.0.0.1', '::1'])(
  'another program on our port at %s is not taken for our server',
  async host => {
    const other = createServer((_, response) => response.end('null'))
    await new Promise<void>(done => other.listen(0, host, done))
    const { launcher, says } = start((other.address() as AddressInfo).port)
    expect(await ended(launcher)).toBe(1)
    expect(says.text).toContain('is taken by another program')
    other.close()
  },
)
