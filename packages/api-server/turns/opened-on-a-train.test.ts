// What rested while the laptop was closed begins where there is no network.
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'

let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>
let device: Awaited<ReturnType<typeof connectDevice>>

beforeEach(async () => {
  server = await startTestServer({ runnerLookMs: 50 })
  founder = await server.founder('ada@example.com')
  device = await connectDevice(founder.client)
})
afterEach(() => server.close())

const store = () => server.server.services.store
const OFFLINE = { message: 'No connection.', reason: 'tool-away', isOffline: true } as const
const ASLEEP = { message: 'Closed.', reason: 'device-gone' } as const

/** Ends the latest turn that the device has, and answers what its agent was to hear. */
async function end(how: typeof OFFLINE | typeof ASLEEP, { heard }: { heard: boolean }) {
  await until(() => device.turns.length)
  const { messages } = device.turns.pop()!
  const { executionId } = device.heard.findLast(item => item.kind === 'offer')!
  const messageIds = messages.map(({ id }) => id)
  const { client } = founder
  if (heard) await client.reportRunnerTurn.mutate({ executionId, entries: [{ kind: 'heard', messageIds }] })
  await client.answerRunnerWork.mutate({ executionId, outcome: { kind: 'failed', ...how }, deviceId: 'mac' })
  return messages.map(({ content }) => content)
}

async function closeAndOpen() {
  const { client, workspaceSlug } = founder
  await client.startMission.mutate({ workspaceSlug, objective: 'Sell more' })
  await until(() => device.turns.length)
  device.disconnect()
  await end(ASLEEP, { heard: true })
  device = await connectDevice(client)
}

const errorOfLast = () =>
  store().get<{ error: string }>('SELECT error FROM runs ORDER BY rowid DESC LIMIT 1')!.error

it('rests on without a word to the founder, and tries again until there is one', async () => {
  await closeAndOpen()
  const goOn = ['Quorvane is open again. Go on from where the work stands now.']
  for (let tries = 0; tries < 3; tries++) {
    expect(await end(OFFLINE, { heard: false })).toEqual(goOn)
    expect(errorOfLast()).toBe('No connection. It then begins by itself.')
  }
  await until(() => device.turns.length)
  const { items } = await founder.client.listNotifications.query({ workspaceId: founder.workspace.id })
  expect(items).toEqual([])
})

it('goes on as soon as something else got through', async () => {
  await closeAndOpen()
  const { now } = Date
  vi.spyOn(Date, 'now').mockImplementation(() => now() + 3_600_000)
  await end(OFFLINE, { heard: false })
  await new Promise(resolve => setTimeout(resolve, 200))
  expect(device.turns).toEqual([])
  const { client, workspaceSlug } = founder
  await client.startMission.mutate({ workspaceSlug, objective: 'Arrived' })
  await until(() => device.turns.length)
  const { executionId } = device.heard.findLast(item => item.kind === 'offer')!
  await client.answerRunnerWork.mutate({ executionId, outcome: { kind: 'completed' }, deviceId: 'mac' })
  await until(() => device.turns.length === 2)
})

it('repeats nothing that reached its agent before the network was gone', async () => {
  await closeAndOpen()
  await end(OFFLINE, { heard: true })
  expect(errorOfLast()).toBe('No connection. Send a message to go on.')
})

it('leaves to the founder what they began themselves', async () => {
  const { client, workspaceSlug } = founder
  await client.startMission.mutate({ workspaceSlug, objective: 'Sell more' })
  await end(OFFLINE, { heard: false })
  expect(errorOfLast()).toBe('No connection. Send a message to go on.')
})
