// The laptop is closed on whatever agents are at, and opened again.
import { afterEach, beforeEach, expect, it } from 'vitest'
import { beginDueRuns } from '../automations/begin-due-runs.ts'
import { companySituation } from '../automations/situation/company-situation.ts'
import { receiveCase } from '../cases/receive-case.ts'
import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import { filmBrief } from '../testing/film-brief.ts'
import { measureOf, observationOfMeasures } from '../testing/observation-config.ts'
import { connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'

const EVENING = new Date('2026-03-04T18:00:00Z')

let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>
let device: Awaited<ReturnType<typeof connectDevice>>
let time: Date

beforeEach(async () => {
  time = EVENING
  server = await startTestServer({ now: () => time, clocks: false })
  founder = await server.founder('ada@example.com')
  await founder.client.finishWorkspaceSetup.mutate({
    workspaceSlug: founder.workspaceSlug,
    profile: 'We rent berths.',
    workingDirectories: [],
  })
  device = await connectDevice(founder.client)
})
afterEach(() => server.close())

const store = () => server.server.services.store
const automation = async (name: string) =>
  (await founder.client.listAutomations.query({ workspaceSlug: founder.workspaceSlug })).automations.find(
    one => one.config.name === name,
  )!.id

const begin = {
  async initiative() {
    const { client, workspaceSlug } = founder
    return client.startMission.mutate({ workspaceSlug, objective: 'Sell more' })
  },
  async talk() {
    const { client, workspaceSlug } = founder
    return client.startWorkspaceDiscussion.mutate({
      workspaceSlug,
      title: 'Talk',
      openingMessage: 'Hello',
      requestId: 'talk',
    })
  },
  async film() {
    const { client, workspaceSlug } = founder
    const { runId } = await client.createCreativeRun.mutate({
      workspaceSlug,
      brief: filmBrief,
      requestKey: 'film',
    })
    await client.resumeCreativeRun.mutate({ workspaceSlug, runId, expectedRevision: 0 })
  },
  /** A customer writes. */
  async look() {
    const messages = [{ author: 'customer' as const, content: 'It broke.', at: time.toISOString() }]
    const said = { title: 'Broken', customerRef: 'Ida', topic: 'x', messages }
    store().write(touch => receiveCase(store(), touch, founder.workspace.id, said))
    beginDueRuns(store())
  },
  /** By its clock. */
  async brief() {
    time = new Date('2026-03-05T07:00:00Z')
    beginDueRuns(store())
  },
}

async function askSomething(id: string) {
  const executionId = store().get<{ id: string }>('SELECT id FROM runs WHERE finished_at IS NULL')!.id
  await founder.client.reportRunnerTurn.mutate({
    executionId,
    entries: [
      { kind: 'heard', messageIds: device.turns[0]!.messages.map(message => message.id) },
      { kind: 'prompt', id, asks: 'question', toolName: 'Ask', input: {} },
    ],
  })
  return executionId
}

/** The device takes up the one turn there is, its agent asks something, and the laptop is closed. */
async function closeDuring(began: keyof typeof begin) {
  await begin[began]()
  await until(() => device.turns.length)
  const { sessionId } = device.turns[0]!
  const executionId = await askSomething('p1')
  device.disconnect()
  const outcome = { kind: 'failed', message: 'Closed.', reason: 'device-gone' } as const
  await founder.client.answerRunnerWork.mutate({ executionId, outcome, deviceId: 'mac' })
  return sessionId
}

it.each(Object.keys(begin) as (keyof typeof begin)[])('goes on with %s, and asks again', async began => {
  const sessionId = await closeDuring(began)
  time = new Date(time.getTime() + 14 * 60 * 60_000)
  const back = await connectDevice(founder.client)
  await until(() => back.turns.length)
  expect(back.turns.map(turn => [turn.sessionId, turn.messages.map(({ content }) => content)])).toEqual([
    [
      sessionId,
      [
        'Quorvane is open again. Go on from where the work stands now. What you had asked the founder could not be answered: ask it again if it is still open.',
      ],
    ],
  ])
  const { items } = await founder.client.listNotifications.query({ workspaceId: founder.workspace.id })
  expect(items.filter(({ kind }) => kind === 'run_failed')).toEqual([])
})

it('tells the morning’s brief of a question that the laptop was closed over', async () => {
  const sessionId = await closeDuring('initiative')
  const told = () =>
    companySituation(store(), { workspace_id: founder.workspace.id } as ConversationRow)!.text.split(
      '\n\n',
    )[0]
  const asked = new RegExp(`question.*, for \\[Sell more\\].*${sessionId}.*, and asked again`)
  expect(told()).toMatch(asked)
  device = await connectDevice(founder.client)
  await until(() => device.turns.length)
  expect(told()).toMatch(asked)
  // Its own agent, which is to ask again, doesn't read that it was done.
  expect(companySituation(store(), conversationById(store(), sessionId))!.text).toContain(
    'Decisions: nothing',
  )
  const executionId = await askSomething('p2')
  expect(told()?.match(/question/g)).toHaveLength(1)
  expect(told()).not.toContain('asked again')
  await founder.client.answerRunnerWork.mutate({ executionId, outcome: { kind: 'completed' } })
  expect(told()).toContain('Decisions: nothing')
})

it('promises no question anew of a command that the laptop was closed over', async () => {
  await closeDuring('initiative')
  store().write(() => store().run(`UPDATE runs SET trigger_source = 'command'`))
  const place = { workspace_id: founder.workspace.id } as ConversationRow
  expect(companySituation(store(), place)!.text).toContain('Decisions: nothing')
})

it('asks again however often the machine was shut down over a question', async () => {
  await begin.initiative()
  for (let shutDowns = 0; shutDowns < 3; shutDowns++) {
    await until(() => device.turns.length)
    const executionId = await askSomething(`p${shutDowns}`)
    device.disconnect()
    await until(() => store().get('SELECT 1 FROM runs WHERE id = ? AND finished_at IS NOT NULL', executionId))
    device = await connectDevice(founder.client)
  }
  await until(() => device.turns.length)
  expect(device.turns[0]!.messages.map(({ content }) => content)).toEqual([
    expect.stringContaining('ask it again'),
  ])
})

it.each<[string, keyof typeof begin, (sessionId: string) => unknown]>([
  [
    'an initiative that was closed',
    'initiative',
    sessionId => founder.client.closeMission.mutate({ sessionId }),
  ],
  [
    'an agent that was switched off',
    'brief',
    async () => {
      const { client, workspaceSlug } = founder
      await client.setAutomationEnabled.mutate({
        workspaceSlug,
        id: await automation('Brief'),
        enabled: false,
      })
    },
  ],
  [
    'a brief whose day is over',
    'brief',
    () => {
      time = new Date('2026-03-06T08:00:00Z')
    },
  ],
  [
    'a look at a customer’s case that another one followed',
    'look',
    async () => {
      const { client, workspaceSlug } = founder
      const [{ id: caseId }] = store().all<{ id: string }>('SELECT id FROM cases') as [{ id: string }]
      await client.runAutomation.mutate({ workspaceSlug, id: await automation('Support'), caseId })
    },
  ],
])('leaves %s', async (_, began, meanwhile) => {
  const sessionId = await closeDuring(began)
  await meanwhile(sessionId)
  const back = await connectDevice(founder.client)
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(back.turns.filter(turn => turn.sessionId === sessionId)).toEqual([])
  const run = store().get('SELECT error FROM runs WHERE conversation_id = ?', sessionId)
  const way = began === 'look' ? 'Press “Retry investigation” in the case' : 'Send a message to go on'
  expect(run).toMatchObject({ error: expect.stringContaining(way) })
})

it('takes up a few of many at a time', async () => {
  device.disconnect()
  await until(async () => !(await founder.client.getNativeRuntimes.query()).executionDevice)
  for (let number = 0; number < 10; number++) await begin.initiative()
  const failed = () => store().all(`SELECT id FROM runs WHERE status = 'Failed'`).length
  await until(() => failed() === 10)
  for (const most of [4, 8, 10]) {
    const back = await connectDevice(founder.client)
    await until(
      () =>
        store().all('SELECT DISTINCT conversation_id FROM runs WHERE device_id IS NOT NULL').length === most,
    )
    for (const { id } of store().all<{ id: string }>('SELECT id FROM runs WHERE finished_at IS NULL'))
      await founder.client.answerRunnerWork.mutate({ executionId: id, outcome: { kind: 'completed' } })
    back.disconnect()
  }
})

it('goes on with a question to an observation once its next check is over', async () => {
  const { client, workspaceSlug } = founder
  const { id } = await client.saveObservation.mutate({
    workspaceSlug,
    config: observationOfMeasures([measureOf()]),
  })
  const open = () => store().get<{ id: string }>('SELECT id FROM runs WHERE finished_at IS NULL')!.id
  const end = (outcome: Parameters<typeof client.answerRunnerWork.mutate>[0]['outcome']) =>
    client.answerRunnerWork.mutate({ executionId: open(), outcome, deviceId: 'mac' })
  await client.checkObservation.mutate({ workspaceSlug, id })
  await until(() => device.turns.length === 1)
  const runId = open()
  await end({ kind: 'completed' })
  await client.sendObservationMessage.mutate({ workspaceSlug, id, runId, message: 'Why?' })
  await until(() => device.turns.length === 2)
  device.disconnect()
  await end({ kind: 'failed', message: 'Closed.', reason: 'device-gone' })
  await client.checkObservation.mutate({ workspaceSlug, id })
  const checking = await connectDevice(client)
  await until(() => checking.turns.length)
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(checking.turns).toHaveLength(1)
  await end({ kind: 'completed' })
  checking.disconnect()
  const back = await connectDevice(client)
  await until(() => back.turns.length)
  expect(back.turns[0]!.messages.map(({ content }) => content)).toContain('Why?')
})

it('answers what the founder asked the brief’s agent in the evening, beside the next brief', async () => {
  const { client, workspaceSlug } = founder
  const end = async (outcome: Parameters<typeof client.answerRunnerWork.mutate>[0]['outcome']) => {
    const { id } = store().get<{ id: string }>('SELECT id FROM runs WHERE finished_at IS NULL')!
    await client.answerRunnerWork.mutate({ executionId: id, outcome, deviceId: 'mac' })
    return id
  }
  await begin.brief()
  await until(() => device.turns.length === 1)
  const runId = await end({ kind: 'completed' })
  time = new Date('2026-03-05T22:00:00Z')
  await client.replyToAutomation.mutate({ workspaceSlug, runId, message: 'Why Denmark?' })
  await until(() => device.turns.length === 2)
  device.disconnect()
  await end({ kind: 'failed', message: 'Closed.', reason: 'device-gone' })
  time = new Date('2026-03-06T08:00:00Z')
  const back = await connectDevice(client)
  await until(() => back.turns.length)
  expect(back.turns[0]!.messages.map(({ content }) => content)).toContain('Why Denmark?')
})

it('goes on with the answer to a question of the brief’s agent, beside the next brief', async () => {
  await begin.brief()
  await until(() => device.turns.length)
  const { sessionId } = device.turns[0]!
  const executionId = await askSomething('p1')
  const answers = { 'How many berths were let?': '14' }
  await founder.client.answerRunPrompt.mutate({ id: 'p1', decision: 'allow', answers })
  device.disconnect()
  const outcome = { kind: 'failed', message: 'Closed.', reason: 'device-gone' } as const
  await founder.client.answerRunnerWork.mutate({ executionId, outcome, deviceId: 'mac' })
  time = new Date('2026-03-06T08:00:00Z')
  const back = await connectDevice(founder.client)
  await until(() => back.turns.some(turn => turn.sessionId === sessionId))
})

it('asks again for each of two evenings', async () => {
  const { client, workspaceSlug } = founder
  const { id } = await client.saveAutomation.mutate({
    workspaceSlug,
    config: {
      version: 2,
      kind: 'scheduled',
      cronExpression: '0 18 * * 1',
      name: 'Evening count',
      guidance: 'Ask me each evening how many berths were let.',
      engine: 'claude',
      model: 'claude-opus-5-5',
    },
    enabled: true,
  })
  const asks = (executionId: string, promptId: string) =>
    client.reportRunnerTurn.mutate({
      executionId,
      entries: [{ kind: 'prompt', id: promptId, asks: 'question', toolName: 'Ask', input: {} }],
    })
  const asked: string[] = []
  for (const evening of ['2026-03-04T18:00:00Z', '2026-03-05T18:00:00Z']) {
    time = new Date(evening)
    const { runId } = await client.runAutomation.mutate({ workspaceSlug, id })
    await until(() => device.turns.length > asked.length)
    await asks(runId, runId)
    asked.push(runId)
  }
  time = new Date('2026-03-05T22:00:00Z')
  device.disconnect()
  const outcome = { kind: 'failed', message: 'Closed.', reason: 'device-gone' } as const
  for (const executionId of asked)
    await client.answerRunnerWork.mutate({ executionId, outcome, deviceId: 'mac' })
  const back = await connectDevice(client)
  await until(() => back.turns.length)
  await asks(store().get<{ id: string }>('SELECT id FROM runs WHERE finished_at IS NULL')!.id, 'again')
  beginDueRuns(store())
  const resumed = () => back.turns.map(turn => turn.sessionId)
  await until(() => device.turns.every(({ sessionId }) => resumed().includes(sessionId)))
})
