import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { startLinear } from '../testing/linear-stand-in.ts'
import { type Client, startTestServer, type TestServer } from '../testing/test-server.ts'

const KEY = 'lin_api_secret'
let linear: Awaited<ReturnType<typeof startLinear>>
let server: TestServer
let founder: Client
let place: { workspaceId: string }
let workspaceSlug: string

beforeAll(async () => {
  linear = await startLinear(KEY)
  server = await startTestServer({ linearAddress: linear.address })
})
afterAll(() => Promise.all([server.close(), linear.close()]))

let founders = 0
beforeEach(async () => {
  linear.state.key = KEY
  linear.state.teams = ['harbour', 'office']
  linear.state.issues = []
  const { client, workspace } = await server.founder(`founder-${++founders}@example.com`)
  founder = client
  place = { workspaceId: workspace.id }
  workspaceSlug = workspace.slug
})
const connect = () => founder.saveLinearConnection.mutate({ ...place, key: KEY })
const preview = (teamIds: string[], more = {}) =>
  founder.previewLinearImport.query({ workspaceSlug, teamIds, ...more })
const items = () => founder.listWorkItems.query({ workspaceSlug })

async function take(issueIds: string[], operationId: string, teamIds = ['harbour']) {
  const { connectionRevision } = await preview(teamIds)
  return founder.importLinearWork.mutate({
    workspaceSlug,
    teamIds,
    issueIds,
    expectedConnectionRevision: connectionRevision,
    operationId,
  })
}

it('connects with a key that it never shows again, and tells when Linear no longer accepts it', async () => {
  await expect(founder.saveLinearConnection.mutate({ ...place, key: 'wrong' })).rejects.toThrow(
    'does not accept this API key',
  )
  expect(await founder.listConnectedIntegrations.query(place)).toEqual([])
  const saved = await connect()
  expect(saved).toMatchObject({
    provider: 'linear',
    state: 'ready',
    metadata: { resourceIds: ['harbour', 'office'], organization: 'Tidewater' },
  })
  const rows = server.server.services.store.all('SELECT * FROM connections')
  expect(JSON.stringify([saved, rows])).not.toContain(KEY)

  linear.state.key = 'another'
  expect(await founder.checkLinearConnection.mutate(place)).toMatchObject({ state: 'failed' })
  await expect(preview(['harbour'])).rejects.toThrow('not connected')
  linear.state.key = KEY
  linear.state.teams = ['harbour']
  expect(await founder.checkLinearConnection.mutate(place)).toMatchObject({
    state: 'ready',
    metadata: { resourceIds: ['harbour'] },
  })
  await founder.removeLinearConnection.mutate(place)
  expect(await founder.listConnectedIntegrations.query(place)).toEqual([])
})

it('shows the issues of the chosen teams page by page', async () => {
  linear.state.issues = [
    { id: 'har-1', title: 'Map', team: 'harbour', state: 'started', description: 'x'.repeat(100_007) },
    { id: 'off-1', title: 'Invoice', team: 'office' },
    { id: 'har-2', title: 'Berths', team: 'harbour' },
  ]
  await connect()
  const first = await preview(['harbour'], { limit: 1 })
  expect(first.issues).toEqual([
    {
      id: 'har-1',
      identifier: 'HAR-1',
      title: 'Map',
      stateType: 'started',
      omittedDescriptionCharacters: 7,
    },
  ])
  const second = await preview(['harbour'], { limit: 1, cursor: first.nextCursor })
  expect(second.issues.map(issue => issue.title)).toEqual(['Berths'])
  expect(second).not.toHaveProperty('nextCursor')
  await expect(preview(['harbour', 'strangers'])).rejects.toThrow('changed')
})

it('copies each issue once, however often it is asked to, and keeps what was edited here', async () => {
  linear.state.issues = [
    { id: 'a', title: 'Map', team: 'harbour', state: 'completed', priority: 1, assignee: 'Jonas' },
    { id: 'b', title: 'y'.repeat(200), team: 'harbour', state: 'unheard of' },
    { id: 'c', title: 'z'.repeat(200), team: 'harbour' },
    { id: 'd', title: 'Invoice', team: 'office' },
  ]
  await connect()
  const result = { imported: ['a', 'c'], alreadyImported: [], rejected: ['b', 'd', 'gone'] }
  const ids = ['a', 'b', 'c', 'd', 'gone']
  expect(await take(ids, 'one')).toEqual(result)
  // The answer was lost on its way, so the founder presses again.
  expect(await take(ids, 'one')).toEqual(result)
  const [map, long] = await items()
  expect(map!.document).toMatchObject({
    title: 'Map',
    status: 'done',
    priority: 'urgent',
    owner: 'Jonas',
    completionSummary: 'Completed in Linear.',
    evidence: [{ kind: 'url', ref: 'https://linear.app/tidewater/issue/a' }],
  })
  expect(long!.document.title).toHaveLength(160)
  expect(long!.document.description).toContain('z'.repeat(200))

  const document = { ...map!.document, title: 'Chart' }
  await founder.saveWorkItem.mutate({ workspaceSlug, recordId: map!.id, expectedRevision: 1, document })
  expect(await take(['a'], 'two')).toEqual({ imported: [], alreadyImported: ['a'], rejected: [] })
  expect((await items()).map(item => item.document.title.slice(0, 5))).toEqual(['Chart', 'zzzzz'])
})

it('imports nothing through another connection than the one that was previewed', async () => {
  linear.state.issues = [{ id: 'a', title: 'Map', team: 'harbour' }]
  await connect()
  const { connectionRevision } = await preview(['harbour'])
  linear.state.teams = ['harbour']
  await connect()
  const late = founder.importLinearWork.mutate({
    workspaceSlug,
    teamIds: ['harbour'],
    issueIds: ['a'],
    expectedConnectionRevision: connectionRevision,
    operationId: 'late',
  })
  await expect(late).rejects.toThrow('Preview the issues again')
  expect(await items()).toEqual([])
})

it('connects where Linear says for ever that there are more teams', async () => {
  const fault = { on: 'POST /graphql', does: 'endless', times: 1000 } as const
  linear.faults.push(fault)
  expect(await connect()).toMatchObject({ metadata: { resourceIds: ['harbour', 'office'] } })
  linear.faults.length = 0
})
