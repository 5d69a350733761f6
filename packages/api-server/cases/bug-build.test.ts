// What becomes of a bug that the support agent verified: a Build that the founder approves, or one that starts by itself.
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { beginDueRuns } from '../automations/begin-due-runs.ts'
import { connectSampleDevice } from '../sample/sample-agent.ts'
import { type Caller, caller } from '../testing/fill-workspace.ts'
import { type SupportDesk, startSupportDesk } from '../testing/support-tool-server.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'
import type { WorkItem } from '../work/records.ts'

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

type Diagnosis = 'suspected_bug' | 'verified_bug'

/** A customer writes, and the agent looks into it; answers what it said of the Build. */
async function investigate(title: string, ...diagnoses: Diagnosis[]) {
  return (await look(title, title, ...diagnoses)).bugBuild
}

/** Answers what the agent found, as the case tells it at that moment. */
async function look(conversation: string, title: string, ...diagnoses: Diagnosis[]) {
  return lookAgain({ conversation, title }, ...diagnoses)
}

interface Seen {
  conversation: string
  title: string
  /** As the agent names the work that it goes on with. */
  workItemId?: string | null
  workingDirectory?: string
  description?: string
}

async function lookAgain({ conversation, ...work }: Seen, ...diagnoses: Diagnosis[]) {
  const { title } = work
  desk.writes(conversation, title, { subject: conversation })
  const connectionId = (await founder.getCxConnection(own))!.id
  await founder.syncCxConnection({ ...own, connectionId })
  const caseId = (await founder.listCases({ ...own, filter: 'open' })).items.find(
    one => one.title === conversation,
  )!.id
  const read = () => founder.getCase({ caseId })
  // The agent looks by itself into what is written after the first import.
  if ((await read()).investigation) beginDueRuns(server.server.services.store)
  else await founder.investigateCase({ ...own, caseId })
  const executionId = (await read()).investigation!.href!.split('/').at(-1)!
  const { turn } = await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  const answers: unknown[] = []
  for (const diagnosis of diagnoses) {
    const { answer } = await founder.callRunnerTool({
      executionId,
      callId: randomUUID(),
      name: 'report_case',
      input: {
        summary: 'Both booked at once.',
        nextStep: 'Fix the lock.',
        disposition: 'needs_work',
        verification: { status: 'verified' },
        diagnosis,
        productWork: { description: `As of ${diagnosis}.`, ...work, acceptanceCriteria: 'No doubles.' },
      },
    })
    answers.push(answer)
  }
  await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
  const found = async () => (await read()).triage!.groups![0]!
  return { ...(await found()), found, answers, told: turn!.situation }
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

it('begins no Build unasked that the founder rejected', async () => {
  await addFolder()
  const { productWorkItem } = await look('Ida', 'Harbour', 'verified_bug')
  const [row] = await founder.listDecisionQueue(own)
  const { id: actionId, actionHash } = row as { id: string; actionHash: string }
  await founder.decideAction({ actionId, decision: 'reject', expectedActionHash: actionHash })
  await allowBuilds(3)
  const same = { conversation: 'Bo', title: 'Harbour', workItemId: productWorkItem!.id }
  expect((await lookAgain(same, 'verified_bug')).bugBuild).toMatchObject({ state: 'proposed' })
  expect(await waiting()).toBe(1)
})

it.each([
  ['names no earlier work', {}],
  ['names it with nothing, as models do that fill in every field', { workItemId: '' }],
])(
  'builds a bug that was only suspected at first, once and by the verified words: its agent %s',
  async (_, named) => {
    const seen = { conversation: 'Berths', title: 'Berths', ...named }
    const { bugBuild } = await lookAgain(seen, 'suspected_bug', 'verified_bug', 'verified_bug')
    expect(bugBuild).toMatchObject({ state: 'proposed' })
    expect(await founder.listDecisionQueue(own)).toMatchObject([
      { payload: { description: 'As of verified_bug.' } },
    ])
    expect(await founder.listWorkItems(own)).toHaveLength(1)
  },
)

it('makes a task of what the founder had ranked while it was only suspected', async () => {
  const { productWorkItem } = await look('Ida', 'Harbour', 'suspected_bug')
  const [{ id: recordId, document }] = (await founder.listWorkItems(own)) as [WorkItem]
  const ranked = { ...document, priority: 'urgent' as const }
  await founder.saveWorkItem({ ...own, recordId, expectedRevision: document.revision, document: ranked })
  await lookAgain({ conversation: 'Bo', title: 'Doubled', workItemId: productWorkItem!.id }, 'verified_bug')
  expect(await founder.listWorkItems(own)).toMatchObject([
    { document: { kind: 'task', title: 'Harbour', priority: 'urgent' } },
  ])
})

it('follows the bug that it mends: its words before it is approved, and its end', async () => {
  await addFolder()
  await investigate('Berths', 'verified_bug')
  const bug = async () => (await founder.listWorkItems(own))[0]!
  const { id: recordId, document } = await bug()
  const corrected = { ...document, description: 'Only at night.' }
  await founder.saveWorkItem({ ...own, recordId, expectedRevision: document.revision, document: corrected })
  const [row] = await founder.listDecisionQueue(own)
  const { id: actionId, actionHash } = row as { id: string; actionHash: string }
  await founder.decideAction({ actionId, decision: 'approve', expectedActionHash: actionHash })
  const [build] = await founder.listBuildSessions(own)
  const { messages } = await founder.getBuildSession({ sessionId: build!.id })
  expect(messages[0]!.content).toContain('Only at night.')
  const { run } = await founder.getMission({ sessionId: build!.id })
  const { turn } = await founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  expect(turn!.situation).toContain('Berths')
  await founder.updateBuildSession({ sessionId: build!.id, completed: true })
  expect((await bug()).document.status).toBe('done')
})

it('asks for a Build by what the agent learnt since, until the founder says it otherwise', async () => {
  const { productWorkItem } = await look('Ida', 'Harbour', 'suspected_bug', 'verified_bug')
  const same = { conversation: 'Ida', title: 'Harbour', workItemId: productWorkItem!.id }
  const asked = async () => {
    const [row, ...more] = await founder.listDecisionQueue(own)
    expect(more).toEqual([])
    return row as unknown as { id: string; actionHash: string; payload: { description: string } }
  }
  const said = async (description: string) =>
    (await lookAgain({ ...same, description }, 'verified_bug')).answers
  expect(await said('Only at night.')).toEqual([
    expect.not.objectContaining({ descriptionKept: expect.anything() }),
  ])
  const { id: actionId, actionHash, payload } = await asked()
  expect(payload.description).toBe('Only at night.')

  const reason = 'On Sundays as well.'
  await founder.decideAction({
    actionId,
    decision: 'reject',
    expectedActionHash: actionHash,
    reason,
  })
  const { told } = await lookAgain({ ...same, description: 'At night and on Sundays.' }, 'verified_bug')
  expect(told).toContain(`"buildRejected":"${reason}"`)
  expect((await asked()).payload.description).toBe('At night and on Sundays.')

  const [{ id: recordId, document }] = (await founder.listWorkItems(own)) as [WorkItem]
  const corrected = { ...document, description: 'Always.' }
  await founder.saveWorkItem({ ...own, recordId, expectedRevision: document.revision, document: corrected })
  expect(await said('On Mondays.')).toMatchObject([{ descriptionKept: expect.stringContaining('founder') }])
  expect((await asked()).payload.description).toBe('Always.')
})

it('asks for a rejected Build in the agent’s new words, whichever customer they came of', async () => {
  const { productWorkItem } = await look('Ida', 'Harbour', 'suspected_bug', 'verified_bug')
  const same = { title: 'Harbour', workItemId: productWorkItem!.id }
  for (const [conversation, description] of [
    ['Bo', 'On Sundays as well.'],
    ['Ida', 'Always.'],
  ] as const) {
    const [row] = await founder.listDecisionQueue(own)
    const { id: actionId, actionHash } = row as { id: string; actionHash: string }
    await founder.decideAction({ actionId, decision: 'reject', expectedActionHash: actionHash })
    await lookAgain({ ...same, conversation, description }, 'verified_bug')
    expect(await founder.listDecisionQueue(own)).toMatchObject([{ payload: { description } }])
  }
})

it.each([{ status: 'cancelled' as const }, { archived: true }])(
  'tells the next customer’s look what the founder decided against (%o)',
  async dropped => {
    await look('Ida', 'Berths for campers', 'verified_bug')
    const [{ id: recordId, document }] = (await founder.listWorkItems(own)) as [WorkItem]
    await founder.saveWorkItem({
      ...own,
      recordId,
      expectedRevision: document.revision,
      document: { ...document, ...dropped },
    })
    const caseId = (await founder.listCases({ ...own, filter: 'open' })).items[0]!.id
    const { told } = await look('Bo', 'Campers', 'verified_bug')
    expect(told).toContain(
      `"workThatTheFounderDropped":${JSON.stringify([{ title: 'Berths for campers', caseId }])}`,
    )
  },
)

it('makes work of its own of another problem in the same conversation', async () => {
  await look('Ida', 'Harbour', 'verified_bug')
  expect(await look('Ida', 'Lengths', 'verified_bug')).toMatchObject({
    productWorkItem: { title: 'Lengths' },
  })
  expect((await founder.listWorkItems(own)).map(({ document }) => document.title).toSorted()).toEqual([
    'Harbour',
    'Lengths',
  ])
  expect(await waiting()).toBe(2)
})

it('hands the work of a case to the initiative that begins with it', async () => {
  await look('Ida', 'Doubled berths', 'suspected_bug')
  const caseId = (await founder.listCases({ ...own, filter: 'open' })).items[0]!.id
  // The founder may give it up, and begin anew.
  for (const objective of ['One boat a berth', 'A lock on each berth']) {
    const { sessionId } = await founder.startMission({ ...own, objective, caseId })
    expect(await founder.listWorkItems(own)).toMatchObject([{ document: { missionId: sessionId } }])
    await founder.closeMission({ sessionId })
  }
})

it('tells in the case what became of the Build, and proposes a rejected one again after a new look', async () => {
  await addFolder()
  const decide = async (decision: 'approve' | 'reject') => {
    const [row] = await founder.listDecisionQueue(own)
    const { id: actionId, actionHash } = row as { id: string; actionHash: string }
    await founder.decideAction({ actionId, decision, expectedActionHash: actionHash })
  }
  const { found, productWorkItem } = await look('Ida', 'Harbour', 'verified_bug')
  await decide('reject')
  expect(await found()).toMatchObject({ bugBuild: { state: 'failed', note: 'You rejected it.' } })
  const again = { conversation: 'Ida', title: 'The harbour.', workItemId: productWorkItem!.id }
  expect((await lookAgain(again, 'verified_bug')).bugBuild).toMatchObject({ state: 'proposed' })
  expect(await founder.listWorkItems(own)).toHaveLength(1)
  await decide('approve')
  const { bugBuild } = await found()
  expect(bugBuild).toEqual({ state: 'started', route: expect.stringMatching(/^\/build\//) })
  await founder.updateBuildSession({ sessionId: bugBuild!.route!.split('/').at(-1)!, completed: true })
  expect(await found()).toMatchObject({ bugBuild: { state: 'started', note: 'Complete' } })
  // The same again, after it was mended, is new work; but who waits for the repair has to hear of it.
  const { told } = await look('Ida', 'Harbour', 'verified_bug')
  expect(told).toContain('"finishedWorkThatCameOfIt":[{"title":"The harbour."')
  expect(await founder.listWorkItems(own)).toHaveLength(2)
})

it('starts no second Build of a bug that is being mended, whatever the agent calls it now', async () => {
  await addFolder()
  await allowBuilds(3)
  const first = await look('Ida', 'Doubled berths', 'verified_bug')
  expect(first.bugBuild).toMatchObject({ state: 'started' })
  // It didn't say whether it is the same: the founder does.
  expect(await look('Ida', 'Doubled berths.', 'verified_bug')).toMatchObject({
    bugBuild: { state: 'proposed' },
  })
  const same = { conversation: 'Ida', title: 'Berths', workItemId: first.productWorkItem!.id }
  expect(await lookAgain(same, 'verified_bug')).toMatchObject({
    productWorkItem: { id: same.workItemId, title: 'Doubled berths' },
    bugBuild: first.bugBuild,
  })
  const other = { conversation: 'Ida', title: 'Doubled berths', workItemId: null }
  expect(await lookAgain(other, 'verified_bug')).toMatchObject({ bugBuild: { state: 'started' } })
})

it('says that a Build has finished, whose bug came back in another way', async () => {
  await addFolder()
  await allowBuilds(3)
  const first = await look('Ida', 'Doubled berths', 'verified_bug')
  const again = { conversation: 'Ida', title: 'Doubled at night', workItemId: first.productWorkItem!.id }
  const atWork = await lookAgain(again, 'verified_bug')
  expect(atWork.answers).toEqual([expect.not.objectContaining({ buildHasDelivered: expect.anything() })])
  const { run } = await founder.getMission({ sessionId: first.bugBuild!.route!.split('/').at(-1)! })
  await founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  await founder.answerRunnerWork({ executionId: run!.id, outcome: { kind: 'completed' } })
  const { answers } = await lookAgain(again, 'verified_bug')
  // Another customer may meet it before the founder has looked at the change.
  const told = expect.stringMatching(/waits for the founder’s review.*no other Build.*null as workItemId/)
  expect(answers).toMatchObject([{ buildHasDelivered: told }])
  expect(await lookAgain({ ...again, workItemId: null }, 'verified_bug')).toMatchObject({
    productWorkItem: { title: 'Doubled at night' },
    bugBuild: { state: 'started' },
  })
})

it('mends a fault once that two customers report', async () => {
  await addFolder()
  await allowBuilds(3)
  const first = await look('Ida', 'Doubled berths', 'verified_bug')
  const same = { conversation: 'Bo', title: 'Two boats', workItemId: first.productWorkItem!.id }
  expect(await lookAgain(same, 'verified_bug')).toMatchObject({
    productWorkItem: { id: same.workItemId, title: 'Doubled berths' },
    bugBuild: first.bugBuild,
  })
  const [item, ...more] = await founder.listWorkItems(own)
  expect(more).toEqual([])
  expect(item!.document.evidence.map(({ label }) => label)).toEqual(['Ida', 'Bo'])
  expect(await founder.listBuildSessions(own)).toHaveLength(1)
})

it('leaves the Build of a planned task to its initiative, where another customer has the same bug', async () => {
  const first = await look('Ida', 'Doubled berths', 'suspected_bug')
  const { sessionId } = await founder.startMission({ ...own, objective: 'One boat a berth' })
  const [{ id: recordId, document }] = (await founder.listWorkItems(own)) as [WorkItem]
  await founder.saveWorkItem({
    ...own,
    recordId,
    expectedRevision: document.revision,
    document: { ...document, missionId: sessionId },
  })
  const same = { conversation: 'Bo', title: 'Two boats', workItemId: first.productWorkItem!.id }
  const { answers, productWorkItem, productHandoffError, bugBuild } = await lookAgain(same, 'verified_bug')
  expect(answers).toEqual([expect.not.objectContaining({ descriptionKept: expect.anything() })])
  expect({ productWorkItem, productHandoffError, bugBuild }).toEqual({
    productWorkItem: { id: recordId, title: 'Doubled berths' },
  })
  expect(await waiting()).toBe(0)
  // Its task holds what was suspected.
  const { events } = await founder.getMission({ sessionId })
  expect(events).toMatchObject([
    { title: 'Bug verified: Doubled berths', description: 'As of verified_bug.' },
  ])
})

it('builds by the words of the customer whose report verified what another one’s only suspected', async () => {
  const first = await look('Ida', 'Doubled berths', 'suspected_bug')
  const same = { conversation: 'Bo', title: 'Two boats on a berth', workItemId: first.productWorkItem!.id }
  await lookAgain(same, 'suspected_bug', 'verified_bug')
  const [item] = await founder.listWorkItems(own)
  expect(item!.document).toMatchObject({ title: 'Two boats on a berth', evidence: [{}, {}] })
  expect(await waiting()).toBe(1)
})

it('builds in the folder of the product that has the bug, and asks where nobody said which', async () => {
  await founder.startWorkspaceSetup({ ...own, workingDirectories: ['/code/harbour', '/code/shop'] })
  await allowBuilds(3)
  expect(await investigate('Berths', 'verified_bug')).toMatchObject({ state: 'proposed' })
  const seen = { conversation: 'Till', title: 'Till', workingDirectory: '/code/shop' }
  const { route } = (await lookAgain(seen, 'verified_bug')).bugBuild!
  const build = await founder.getBuildSession({ sessionId: route!.split('/').at(-1)! })
  expect(build.workingDirectory).toBe('/code/shop')
})
