// Builds that wait: for a task before them, or for the founder's word on a change of the plan.
import { afterEach, beforeEach, expect, it } from 'vitest'
import { connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'

let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>
let device: Awaited<ReturnType<typeof connectDevice>>
let missionId: string
let first: string
let second: string

const mission = () => founder.client.getMission.query({ sessionId: missionId })
async function use<Answer>(name: string, input: Record<string, unknown>) {
  const executionId = (await mission()).run!.id
  const call = { executionId, callId: `${name} ${Math.random()}`, name, input }
  return (await founder.client.callRunnerTool.mutate(call)).answer as Answer
}
async function decide(decision: 'approve' | 'reject') {
  const { client, workspaceSlug } = founder
  const [action] = await client.listDecisionQueue.query({ workspaceSlug })
  if (action?.kind !== 'action') throw new Error('Nothing waits.')
  const expectedActionHash = action.actionHash ?? undefined
  await client.decideAction.mutate({ actionId: action.id, decision, expectedActionHash })
}
const build = async (taskId: string, objective: string) => {
  const { client, workspaceSlug } = founder
  return (await client.startBuildSession.mutate({ workspaceSlug, objective, missionId, taskId })).sessionId
}
const inMission = async (sessionId: string) => (await mission()).builds.find(one => one.id === sessionId)!
const isAtWork = (sessionId: string) => device.turns.some(turn => turn.sessionId === sessionId)
const settled = () => new Promise(resolve => setTimeout(resolve, 150))

/** The window is closed while the Build's agent works. */
async function closeDuring(sessionId: string) {
  const { client } = founder
  await until(() => isAtWork(sessionId))
  const { executionId } = device.heard.findLast(item => item.kind === 'offer')!
  const { messages } = device.turns.find(turn => turn.sessionId === sessionId)!
  const heard = { kind: 'heard' as const, messageIds: messages.map(({ id }) => id) }
  await client.reportRunnerTurn.mutate({ executionId, entries: [heard] })
  const outcome = { kind: 'failed', message: 'Closed.', reason: 'device-gone' } as const
  await client.answerRunnerWork.mutate({ executionId, outcome })
}

/** An approved plan of two tasks, the second after the first. */
beforeEach(async () => {
  server = await startTestServer()
  founder = await server.founder('ada@example.com')
  device = await connectDevice(founder.client)
  const { client, workspaceSlug } = founder
  missionId = (await client.startMission.mutate({ workspaceSlug, objective: 'Open the season' })).sessionId
  await until(() => device.turns.length)
  const task = async (fields: object) => (await use<{ taskId: string }>('save_task', { fields })).taskId
  first = await task({ title: 'Prices' })
  second = await task({ title: 'Letters', dependencyIds: [first] })
  const { artifactId } = await use<{ artifactId: string }>('save_document', { title: 'Plan', content: 'x' })
  await use('propose_plan', { target: 'Ten bookings', closeCondition: 'By May', plan: artifactId })
  await decide('approve')
})
afterEach(() => server.close())

it.each(['the agent finishes its task', 'the founder marks its Build complete'])(
  'a Build begins once what it depends on is done: %s',
  async how => {
    const before = await build(first, 'Write the prices')
    const after = await build(second, 'Write the letters')
    await until(() => isAtWork(before))
    await settled()
    expect(isAtWork(after)).toBe(false)
    expect(await inMission(after)).toMatchObject({
      status: 'WAITING',
      blocked: [],
      waitsFor: ['Prices'],
      runStatus: null,
      held: false,
    })
    if (how === 'the agent finishes its task')
      await use('save_task', { taskId: first, fields: { status: 'done' } })
    else await founder.client.updateBuildSession.mutate({ sessionId: before, completed: true })
    await until(() => isAtWork(after))
    expect(await inMission(after)).toMatchObject({ waitsFor: [] })
  },
)

it.each(['approve', 'reject'] as const)(
  'nothing new is built while a change of the plan waits, whatever the founder says: %s',
  async decision => {
    await use('propose_plan_change', {
      summary: 'Dearer',
      edits: [{ op: 'update', taskId: first, fields: { description: 'Dearer' } }],
    })
    const sessionId = await build(first, 'Write the prices')
    await settled()
    expect(isAtWork(sessionId)).toBe(false)
    expect(await inMission(sessionId)).toMatchObject({ held: true })
    // What is said to it meanwhile waits where the founder sees it, and no command is taken for words.
    const { client } = founder
    await client.steerMission.mutate({ sessionId, content: 'In euros' })
    await expect(client.compactMissionSession.mutate({ sessionId })).rejects.toThrow(/still waits/)
    const { queued, messages } = await client.getBuildSession.query({ sessionId })
    expect(queued.map(message => message.content)).toEqual(['In euros'])
    // Its task is nobody's to take back: the Build would never begin.
    expect(messages.map(message => message.content)).toEqual(['Write the prices'])
    const taking = client.withdrawMissionMessage.mutate({ sessionId, messageId: messages[0]!.id })
    await expect(taking).rejects.toThrow()
    expect((await client.stopMission.mutate({ sessionId })).discarded).toMatchObject([
      { content: 'In euros' },
    ])
    await decide(decision)
    await until(() => isAtWork(sessionId))
  },
)

it('asks in its initiative too, once, and the board counts what is shown', async () => {
  const { client, workspaceSlug } = founder
  const sessionId = await build(first, 'Write the prices')
  await until(() => isAtWork(sessionId))
  const ask = (executionId: string, id: string) => {
    const prompt = { kind: 'prompt', id, asks: 'permission', toolName: 'Bash', input: {} } as const
    return client.reportRunnerTurn.mutate({ executionId, entries: [prompt] })
  }
  const { executionId } = device.heard.findLast(item => item.kind === 'offer')!
  await ask(executionId, 'of the Build')
  await ask((await mission()).run!.id, 'of the initiative')
  const { pendingPrompts } = await mission()
  expect(pendingPrompts.map(prompt => [prompt.id, prompt.build?.id])).toEqual([
    ['of the Build', sessionId],
    ['of the initiative', undefined],
  ])
  const [row] = await client.listMissionBoard.query({ workspaceSlug })
  // A Build that asks stands still.
  expect(row).toMatchObject({ id: missionId, pendingPrompts: 2, runningBuilds: 0 })
  expect((await client.getBuildSession.query({ sessionId })).pendingPrompts).toHaveLength(1)
})

it('takes its task along, so that the home screen says what waits for review', async () => {
  const { client, workspaceSlug } = founder
  const status = async () =>
    (await client.getWorkItem.query({ workspaceSlug, recordId: first }))?.document.status
  const sessionId = await build(first, 'Write the prices')
  const turn = async (turns: number) => {
    await until(() => device.turns.filter(one => one.sessionId === sessionId).length === turns)
    return device.heard.findLast(item => item.kind === 'offer')!.executionId
  }
  const end = async (executionId: string) =>
    client.answerRunnerWork.mutate({ executionId, outcome: { kind: 'completed' } })
  const begun = await turn(1)
  expect(await status()).toBe('in_progress')
  await end(begun)
  expect(await status()).toBe('in_review')
  const [row] = await client.listMissionBoard.query({ workspaceSlug })
  expect(row).toMatchObject({ tasks: { waiting: 1 } })

  await client.steerMission.mutate({ sessionId, content: 'Ask the harbour first' })
  const again = await turn(2)
  expect(await status()).toBe('in_progress')
  // What its agent says of the task holds.
  await use('save_task', { taskId: first, fields: { status: 'blocked' } })
  await end(again)
  expect(await status()).toBe('blocked')
})

it('goes on by itself after the window was closed: on its own device, and once', async () => {
  const { client } = founder
  const sessionId = await build(first, 'Write the prices')
  await closeDuring(sessionId)
  device.disconnect()
  await connectDevice(client, { deviceId: 'other' })
  const { status, runFailure } = await client.getBuildSession.query({ sessionId })
  expect([status, runFailure?.message]).toEqual(['FAILED', expect.stringContaining('goes on by itself')])
  // Its initiative needn't do anything about it.
  expect((await mission()).events.filter(({ type }) => type === 'error')).toEqual([])

  const back = await connectDevice(client)
  const resumed = () => back.turns.filter(turn => turn.sessionId === sessionId)
  await until(() => resumed().length)
  expect(resumed()[0]!.messages.map(({ content }) => content)).toEqual([
    'Quorvane is open again. Go on from where the work stands now.',
  ])
  // The application ended under it a second time.
  await connectDevice(client)
  expect(await client.getBuildSession.query({ sessionId })).toMatchObject({
    status: 'FAILED',
    runFailure: { message: expect.stringContaining('Send a message to go on') },
  })
})

it('takes up no command that the window was closed on', async () => {
  const { client } = founder
  const sessionId = await build(first, 'Write the prices')
  const end = async (outcome: 'completed' | 'device-gone') => {
    await until(() => isAtWork(sessionId))
    const { executionId } = device.heard.findLast(item => item.kind === 'offer')!
    const failed = { kind: 'failed', message: 'Closed.', reason: 'device-gone' } as const
    const told = outcome === 'completed' ? { kind: outcome } : failed
    await client.answerRunnerWork.mutate({ executionId, outcome: told })
    device.turns.splice(0)
  }
  await end('completed')
  await client.compactMissionSession.mutate({ sessionId })
  await end('device-gone')
  device.disconnect()
  const back = await connectDevice(client)
  expect(await inMission(sessionId)).toMatchObject({ runStatus: 'Failed' })
  expect(back.turns.some(turn => turn.sessionId === sessionId)).toBe(false)
})

it.each<[string, (sessionId: string) => Promise<unknown>]>([
  ['its task is done by hand', () => use('save_task', { taskId: first, fields: { status: 'done' } })],
  ['its agent forgot it all', sessionId => founder.client.clearMissionSession.mutate({ sessionId })],
  [
    'it is accepted and reopened',
    async sessionId => {
      await founder.client.updateBuildSession.mutate({ sessionId, completed: true })
      await founder.client.updateBuildSession.mutate({ sessionId, completed: false })
    },
  ],
])('promises no longer to go on by itself once %s', async (_, settle) => {
  const { client } = founder
  const sessionId = await build(first, 'Write the prices')
  await closeDuring(sessionId)
  await settle(sessionId)
  device.turns.splice(0)
  device.disconnect()
  const back = await connectDevice(client)
  expect(back.turns.some(turn => turn.sessionId === sessionId)).toBe(false)
  expect(await client.getBuildSession.query({ sessionId })).toMatchObject({
    status: 'FAILED',
    runFailure: { message: expect.stringContaining('Send a message to go on') },
  })
})

it.each(['before', 'after'] as const)(
  'goes on with what it was at, too, when its task was reworded %s its device was back',
  async when => {
    const { client } = founder
    const sessionId = await build(first, 'Write the prices')
    await closeDuring(sessionId)
    await use('propose_plan_change', {
      summary: 'Dearer',
      edits: [{ op: 'update', taskId: first, fields: { description: 'Dearer' } }],
    })
    if (when === 'before') await decide('approve')
    // Held by the change, it is told once, however often its device comes back.
    else await connectDevice(client)
    const back = await connectDevice(client)
    if (when === 'after') await decide('approve')
    const resumed = () => back.turns.find(turn => turn.sessionId === sessionId)
    await until(resumed)
    const told = resumed()!.messages.map(({ content }) => content)
    expect(told.toSorted()).toEqual([
      'Quorvane is open again. Go on from where the work stands now.',
      `Task changed: Prices (task ${first}). Dearer`,
    ])
  },
)

it('takes no turn without words for what its agent had heard after all while it was held', async () => {
  const { client } = founder
  const sessionId = await build(first, 'Write the prices')
  await until(() => isAtWork(sessionId))
  const { executionId } = device.heard.findLast(item => item.kind === 'offer')!
  const messageIds = device.turns.at(-1)!.messages.map(({ id }) => id)
  const outcome = { kind: 'failed', message: 'Away.', reason: 'device-gone' } as const
  await client.answerRunnerWork.mutate({ executionId, outcome })
  await use('propose_plan_change', { summary: 'No letters', edits: [{ op: 'archive', taskId: second }] })
  await connectDevice(client)
  await client.reportRunnerTurn.mutate({ executionId, entries: [{ kind: 'heard', messageIds }] })
  await decide('reject')
  const back = await connectDevice(client)
  const resumed = () => back.turns.find(turn => turn.sessionId === sessionId)
  await until(resumed)
  expect(resumed()!.messages.map(({ content }) => content)).toEqual([
    'Quorvane is open again. Go on from where the work stands now.',
  ])
})
