// What becomes of a bug that the support agent verified: a Build that the founder approves, or one that starts by itself.
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { beginDueRuns } from '../automations/begin-due-runs.ts'
import { connectSampleDevice } from '../sample/sample-agent.ts'
import { type Caller, caller } from '../testing/fill-workspace.ts'
import { type SupportDesk, startSupportDesk } from '../testing/support-tool-server.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'

let now = new Date()
let server: TestServer
let desk: SupportDesk
let founder: Caller
let own: { workspaceSlug: string }

beforeAll(async () => {
  server = await startTestServer({ now: () => now })
})
afterAll(() => server.close())

beforeEach(async () => {
  // In Kiritimati it is half past eleven at night.
  now = new Date('2030-03-05T09:30:00Z')
  founder = caller(server.server.services, `${randomUUID()}@example.com`)
  await connectSampleDevice(founder, null)
  const workspace = await founder.createWorkspace({ name: 'Harbour', timezone: 'Pacific/Kiritimati' })
  own = { workspaceSlug: workspace.slug }
  desk = await startSupportDesk()
  await founder.saveCompanyMcpConnection({ workspaceId: workspace.id, url: desk.url, token: desk.token })
  return () => desk.close()
})

async function allowBuilds(dailyLimit: number) {
  const { automations } = await founder.listAutomations(own)
  const { id, revision, config } = automations.find(({ config }) => config.name === 'Support')!
  const bugBuilds = { support: { version: 1 as const, bugBuilds: { dailyLimit } } }
  await founder.saveAutomation({
    ...own,
    id,
    expectedRevision: revision,
    enabled: true,
    config: { ...config, ...bugBuilds } as never,
  })
}
const addFolder = () => founder.startWorkspaceSetup({ ...own, workingDirectories: ['/code/harbour'] })

/** A customer writes, and the agent looks into it; answers what it said of the Build. */
async function investigate(title: string, ...diagnoses: ('suspected_bug' | 'verified_bug')[]) {
  desk.writes(title, title, { subject: title })
  const connectionId = (await founder.getCxConnection(own))!.id
  await founder.syncCxConnection({ ...own, connectionId })
  const caseId = (await founder.listCases({ ...own, filter: 'open' })).items.find(
    one => one.title === title,
  )!.id
  const read = () => founder.getCase({ caseId })
  // The agent looks by itself into what is written after the first import.
  if ((await read()).investigation) beginDueRuns(server.server.services.store)
  else await founder.investigateCase({ ...own, caseId })
  const executionId = (await read()).investigation!.href!.split('/').at(-1)!
  await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  for (const diagnosis of diagnoses)
    await founder.callRunnerTool({
      executionId,
      callId: randomUUID(),
      name: 'report_case',
      input: {
        summary: 'Both booked at once.',
        nextStep: 'Fix the lock.',
        disposition: 'needs_work',
        verification: { status: 'verified' },
        diagnosis,
        productWork: { title, description: `As of ${diagnosis}.`, acceptanceCriteria: 'No doubles.' },
      },
    })
  await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
  return (await read()).triage!.groups![0]!.bugBuild
}
const waiting = async () => (await founder.listDecisionQueue(own)).length

it('starts as many a day as the founder allows, by their clock, and asks for the others', async () => {
  await addFolder()
  await allowBuilds(1)
  const first = await investigate('Berths', 'verified_bug')
  expect(first).toEqual({ state: 'started', route: expect.stringMatching(/^\/build\//) })
  const build = await founder.getBuildSession({ sessionId: first!.route!.split('/').at(-1)! })
  expect(build).toMatchObject({ title: 'Berths', workingDirectory: '/code/harbour' })
  expect(await waiting()).toBe(0)

  expect(await investigate('Prices', 'verified_bug')).toMatchObject({
    state: 'proposed',
    note: 'Today’s limit is reached: 1.',
  })
  expect(await waiting()).toBe(1)

  now = new Date('2030-03-05T10:30:00Z')
  expect(await investigate('Letters', 'verified_bug')).toMatchObject({ state: 'started' })
})

it.each([
  ['where the founder didn’t allow it', null, true, undefined],
  ['without a folder to build in', 3, false, 'The workspace has no working folder yet.'],
])('starts none %s', async (_, limit, hasFolder, note) => {
  if (hasFolder) await addFolder()
  if (limit) await allowBuilds(limit)
  expect(await investigate('Berths', 'verified_bug')).toEqual({
    state: 'proposed',
    route: '/decisions',
    note,
  })
  expect(await waiting()).toBe(1)
})

it('builds a bug that was only suspected at first, once and by the verified words', async () => {
  expect(await investigate('Berths', 'suspected_bug', 'verified_bug', 'verified_bug')).toMatchObject({
    state: 'proposed',
  })
  expect(await founder.listDecisionQueue(own)).toMatchObject([
    { payload: { description: 'As of verified_bug.' } },
  ])
  expect(await founder.listWorkItems(own)).toHaveLength(1)
})
