import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { failDesign } from '../api-server/designs/design-work.ts'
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
  vi.waitFor(() => expect(reports.filter(report => report === 'connected')).toHaveLength(times), 60_000)

const accountId = () => server.server.services.store.get<{ id: string }>('SELECT id FROM accounts')!.id

/** A design job as an agent's request leaves it. */
function orderDesign(workspaceId: string) {
  const common = { workspace_id: workspaceId, created_at: '2026-01-01', updated_at: '2026-01-01' }
  const mission = { id: 'm1', kind: 'initiative', objective: 'Sell', engine: 'claude', model: 'x' }
  const job = { id: 'd1', mission_id: 'm1', title: 'Home', prompt: 'Draw it', status: 'queued' }
  const { store } = server.server.services
  store.write(() => {
    store.insert('conversations', { ...common, ...mission })
    store.insert('design_jobs', { ...common, ...job })
    const call = { workspaceId, work: job.id }
    // Offered twice, as when a device connects at that moment.
    store.callDevices(call)
    store.callDevices(call)
  })
  return job.id
}

async function ask(payload: { path: string }) {
  return server.server.services.runners.ask(accountId(), executionId => ({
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
  await expect.poll(() => runner?.isBusy()).toBe(true)
  await runner?.stop()
  runner = undefined
})

it('comes back after the server was away', async () => {
  const { token } = await server.founder('ada@example.com')
  start(token)
  await connected()
  const port = Number(new URL(server.address).port)
  await server.server.close()
  await vi.waitFor(() => expect(reports.at(-1)).toBe('disconnected'), 60_000)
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
  await vi.waitFor(() => expect(reports.at(-1)).toMatch(/^update_required: ./), 60_000)
  await runner?.stop()
  await strict.close()
})

it('draws a design that is asked for again before this device has let go of it', async () => {
  const { token, workspace, client } = await server.founder('ada@example.com')
  const { store } = server.server.services
  const clearings: (() => void)[] = []
  start(token, {
    studio: async function* () {
      await new Promise<void>(done => clearings.push(done))
      yield { type: 'terminated', outcome: { kind: 'failed', message: 'The plan is used up.' } }
    },
  })
  await connected()
  const jobId = orderDesign(workspace.id)
  await expect.poll(() => clearings.length).toBe(1)
  failDesign(store, jobId, 'The plan is used up.')
  await client.retryInitiativeDesign.mutate({ jobId })
  clearings[0]!()
  await expect.poll(() => clearings.length).toBe(2)
  clearings[1]!()
})

it.each(['stopping the runner', 'a cancellation'])('%s ends a design in hand', async cause => {
  const { token, workspace } = await server.founder('ada@example.com')
  let [begun, aborted] = [0, false]
  start(token, {
    studio: async function* (_job, { signal }) {
      begun++
      await new Promise(done => signal.addEventListener('abort', done))
      aborted = true
      yield { type: 'terminated', outcome: { kind: 'failed', message: 'Stopped.' } }
    },
  })
  await connected()
  const job = orderDesign(workspace.id)
  await expect.poll(() => begun).toBe(1)
  if (cause === 'a cancellation') server.server.services.runners.cancel(accountId(), [job])
  else await runner?.stop()
  await expect.poll(() => [aborted, runner?.isBusy()]).toEqual([true, false])
  expect(begun).toBe(1)
})
