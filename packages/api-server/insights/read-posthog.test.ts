// Agents read what the company's PostHog counts, as much of it as fits into a turn.
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { startPosthog } from '../testing/posthog-stand-in.ts'
import { connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'

const many = Array.from({ length: 150 }, (_, at) => `event ${at}`)
let server: TestServer
let posthog: Awaited<ReturnType<typeof startPosthog>>
let founder: Awaited<ReturnType<TestServer['founder']>>
let executionId: string
let place: { workspaceId: string }

beforeAll(async () => {
  posthog = await startPosthog(many)
  server = await startTestServer()
  founder = await server.founder('ada@example.com')
  await connectDevice(founder.client)
  const { client, workspaceSlug, workspace } = founder
  place = { workspaceId: workspace.id }
  const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Sell more' })
  executionId = (await client.getMission.query({ sessionId })).run!.id
})
afterAll(async () => {
  await server.close()
  await posthog.close()
})
beforeEach(() => Object.assign(posthog.state, { events: many, failure: null, waitFor: null }))

let count = 0
const read = async (query: string, values = {}) => {
  const { answer } = await founder.client.callRunnerTool.mutate({
    executionId,
    callId: `call ${count++}`,
    name: 'read_posthog',
    input: { query, values },
  })
  return answer
}
const connect = (changes = {}) =>
  founder.client.savePosthogConnection.mutate({
    ...place,
    host: posthog.address,
    projectId: 7,
    key: 'phx_reader',
    ...changes,
  })

it('is connected only by a key that may read, and never shows it', async () => {
  await expect(read('select 1')).rejects.toThrow('not connected')
  await expect(connect({ key: 'phc_public' })).rejects.toThrow('public key')
  await expect(connect({ key: 'phx_other' })).rejects.toThrow('query:read')
  await expect(connect({ projectId: 8 })).rejects.toThrow('project’s number')
  await expect(connect({ host: 'http://posthog.example.com' })).rejects.toThrow('https://')
  await connect({ host: `${posthog.address}/project/7` })
  const listed = await founder.client.listConnectedIntegrations.query(place)
  expect(listed).toMatchObject([{ state: 'ready', metadata: { host: posthog.address, projectId: 7 } }])
  expect(JSON.stringify(listed)).not.toContain('phx_')
})

it('binds values, names the types, and says what is missing', async () => {
  await connect()
  expect(await read('select event where event = {name}', { name: "event 3' or 1" })).toMatchObject({
    columns: [{ type: 'text' }, { type: 'integer' }, { type: 'timestamp' }],
    rows: [],
    coverage: { state: 'complete' },
  })
  expect(posthog.state.asked.at(-1)!.query).toBe('select event where event = {name}')
  for (const query of ['select event', 'select event limit 120'])
    expect(await read(query)).toMatchObject({
      rows: { length: 100 },
      coverage: { state: 'partial', reasons: ['row_limit'] },
    })
  posthog.state.events = ['a', 'b', 'c'].map(letter => letter.repeat(15_000))
  expect(await read('select event')).toMatchObject({
    rows: { length: 2 },
    coverage: { state: 'partial', reasons: ['byte_limit'] },
  })
})

it.each([
  [400, 'Unknown function f', 'Unknown function f'],
  [400, 'Query timed out', 'took too long'],
  [429, 'Throttled', 'too often'],
  [502, '', 'could not be reached'],
])('says in a sentence what %i “%s” means', async (status, detail, sentence) => {
  await connect()
  posthog.faults.push({ on: '', does: status, times: 1, body: { detail } })
  await expect(read('select f()')).rejects.toThrow(sentence)
})

it('asks no more than two things at once', async () => {
  await connect()
  let go = () => {}
  posthog.state.waitFor = new Promise(resolve => (go = resolve))
  const before = posthog.state.asked.length
  const first = [read('select 1'), read('select 2')]
  await until(() => posthog.state.asked.length === before + 2)
  await expect(read('select 3')).rejects.toThrow('too often')
  go()
  await Promise.all(first)
  await read('select 3')
})
