import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestServer, type TestServer } from '../api-server/testing/test-server.ts'
import { startDesktopRunner } from './runner.ts'
import type { DesktopRunner, DesktopRunnerOptions } from './runtime.ts'

let server: TestServer
let runner: DesktopRunner | undefined
let reports: string[]

beforeEach(async () => {
  server = await startTestServer()
  reports = []
})
afterEach(async () => {
  await runner?.stop()
  await server.close()
})

function start(sessionToken: string, options: Partial<DesktopRunnerOptions> = {}) {
  runner = startDesktopRunner({
    apiUrl: server.address,
    sessionToken,
    deviceId: 'device-1',
    appVersion: '0.1.0',
    capabilities: ['studio'],
    onOperation: async (operation, payload, { workspaceId }) => ({ operation, payload, workspaceId }),
    turnNotice: async () => null,
    studio: async function* () {},
    onStatus: (status, detail) => reports.push(detail ? `${status}: ${detail}` : status),
    ...options,
  })
}
const connected = (times = 1) =>
  vi.waitFor(() => expect(reports.filter(report => report === 'connected')).toHaveLength(times), 15_000)

async function ask(payload: { path: string }) {
  const { runners, store } = server.server.services
  const account = store.get<{ id: string }>('SELECT id FROM accounts')!
  return runners.ask(account.id, executionId => ({
    kind: 'operation',
    executionId,
    workspaceId: 'w1',
    operation: 'list',
    payload,
  }))
}

it('performs what the server asks and reports a refusal with its sentence', async () => {
  const { token } = await server.founder('ada@example.com')
  start(token, {
    onOperation: async (operation, payload, scope) => {
      if ((payload as { path: string }).path === 'elsewhere') throw new Error('Not in this workspace.')
      return { operation, ...scope }
    },
  })
  await connected()
  expect(await ask({ path: '' })).toEqual({ operation: 'list', workspaceId: 'w1' })
  await expect(ask({ path: 'elsewhere' })).rejects.toThrow('Not in this workspace.')
})

it('stops although something in hand never ends', async () => {
  const { token } = await server.founder('ada@example.com')
  start(token, { onOperation: () => new Promise(() => {}) })
  await connected()
  ask({ path: '' }).catch(() => {})
  await vi.waitFor(() => expect(runner?.isBusy()).toBe(true))
  await runner?.stop()
  runner = undefined
})

it('comes back after the server was away', async () => {
  const { token } = await server.founder('ada@example.com')
  start(token)
  await connected()
  const port = Number(new URL(server.address).port)
  await server.server.close()
  await vi.waitFor(() => expect(reports.at(-1)).toBe('disconnected'), 10_000)
  const again = await startTestServer({ folder: server.folder, port })
  await connected(2)
  await runner?.stop()
  await again.close()
})

it('says which version is asked for when this one is refused, and stops trying', async () => {
  const { token } = await server.founder('ada@example.com')
  await server.server.close()
  const strict = await startTestServer({ folder: server.folder, minimumClientVersion: '9.0.0' })
  start(token, { apiUrl: strict.address })
  await vi.waitFor(() => expect(reports.at(-1)).toMatch(/^update_required: ./), 10_000)
  await runner?.stop()
  await strict.close()
})

it.each(['stopping the runner', 'a cancellation'])('%s ends a design in hand', async cause => {
  const { token } = await server.founder('ada@example.com')
  let aborted = false
  start(token, {
    studio: async function* (_job, { signal }) {
      await new Promise(done => signal.addEventListener('abort', done))
      aborted = true
      yield { type: 'terminated', outcome: { kind: 'failed', message: 'Stopped.' } }
    },
  })
  await connected()
  const { runners, store } = server.server.services
  const account = store.get<{ id: string }>('SELECT id FROM accounts')!
  runners.tell(account.id, { kind: 'design', executionId: 'e1', workspaceSlug: 'harbour', jobId: 'e1' })
  await vi.waitFor(() => expect(runner?.isBusy()).toBe(true))
  if (cause === 'a cancellation') runners.tell(account.id, { kind: 'cancel', executionId: 'e1' })
  else await runner?.stop()
  await vi.waitFor(() => expect([aborted, runner?.isBusy()]).toEqual([true, false]))
})
