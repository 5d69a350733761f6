// A conversation's life as the founder and the device see it, through the server's own door.
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'

let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>

beforeEach(async () => {
  server = await startTestServer()
  founder = await server.founder('ada@example.com')
})
afterEach(() => server.close())

const start = async (objective = 'Sell more') => {
  const { client, workspaceSlug } = founder
  return (await client.startMission.mutate({ workspaceSlug, objective })).sessionId
}
const read = (sessionId: string) => founder.client.getMission.query({ sessionId })
const done = { kind: 'completed' as const }

describe('without a device', () => {
  it('ends a turn with a sentence that says what to do, and invents nothing', async () => {
    const sessionId = await start()
    await until(async () => (await read(sessionId)).run?.status === 'Failed')
    const mission = await read(sessionId)
    expect(mission.run?.errorMessage).toBe(
      'Agents run on your own machine. Open the Quorvane desktop app there, then send again.',
    )
    expect(mission.messages.map(message => message.content)).toEqual(['Sell more'])
    const news = await founder.client.listNotifications.query({ workspaceId: founder.workspace.id })
    expect(news).toMatchObject({
      unreadCount: 1,
      items: [{ kind: 'run_failed', route: `/initiatives/${sessionId}` }],
    })
  })

  it('names the agent tool that is missing on the device', async () => {
    const detail = 'Codex is not installed. Install it, then try again.'
    founder.client.onRunnerWork.subscribe(
      {
        deviceId: 'mac',
        name: 'Mac',
        appVersion: '0.1.0',
        capabilities: ['studio'],
        probes: { codex: { state: 'missing', detail } },
      },
      {},
    )
    await until(async () => (await founder.client.getNativeRuntimes.query()).availability === 'online')
    const { workspaceSlug } = founder
    const { sessionId } = await founder.client.startMission.mutate({
      workspaceSlug,
      objective: 'x',
      engine: 'codex',
    })
    await until(async () => (await read(sessionId)).run?.errorMessage === detail)
  })
})

describe('with a device', () => {
  it('queues what is said during a turn, and lets the next turn take it', async () => {
    const { client } = founder
    const device = await connectDevice(client)
    const sessionId = await start()
    await until(() => device.work.length === 2)
    const [, first] = device.work
    expect(first).toMatchObject({
      kind: 'turn',
      request: { sessionId, messages: [{ content: 'Sell more' }] },
    })

    await client.steerMission.mutate({ sessionId, content: 'In Denmark' })
    await client.steerMission.mutate({ sessionId, content: 'No, wait' })
    const [, second] = (await read(sessionId)).queued
    await client.withdrawMissionMessage.mutate({ sessionId, messageId: second!.id })
    const executionId = (first as { executionId: string }).executionId
    await client.answerRunnerWork.mutate({ executionId, outcome: done })

    await until(() => device.work.length === 3)
    expect(device.work[2]).toMatchObject({ kind: 'turn', request: { messages: [{ content: 'In Denmark' }] } })
    const taken = (await read(sessionId)).messages.at(-1)!
    await expect(client.withdrawMissionMessage.mutate({ sessionId, messageId: taken.id })).rejects.toThrow(
      'The agent has already taken this message.',
    )
  })

  it('stops a turn, tells the device, and hands back what was queued', async () => {
    const { client } = founder
    const device = await connectDevice(client)
    const sessionId = await start()
    await client.steerMission.mutate({ sessionId, content: 'Also Sweden' })
    const { discarded } = await client.stopMission.mutate({ sessionId })
    expect(discarded.map(message => message.content)).toEqual(['Also Sweden'])
    await until(() => device.work.some(item => item.kind === 'cancel'))
    expect((await read(sessionId)).run?.status).toBe('Stopped')
  })

  it('waits for the founder’s answer and passes it on', async () => {
    const { client, workspaceSlug } = founder
    const device = await connectDevice(client)
    const sessionId = await start()
    const executionId = (await read(sessionId)).run!.id
    const prompt = {
      kind: 'prompt' as const,
      id: 'p1',
      asks: 'permission' as const,
      toolName: 'Bash',
      input: { command: 'ls' },
    }
    // A report that is repeated after a lost answer asks once.
    for (let sent = 0; sent < 2; sent++)
      await client.reportRunnerTurn.mutate({ executionId, entries: [prompt] })
    expect(await client.listDecisionQueue.query({ workspaceSlug })).toMatchObject([
      { kind: 'prompt', prompt: { id: 'p1', missionId: sessionId } },
    ])
    expect((await read(sessionId)).run?.status).toBe('AwaitingInput')
    await client.answerRunPrompt.mutate({ id: 'p1', decision: 'deny', message: 'Not now' })
    await until(() => device.work.some(item => item.kind === 'prompt-answer'))
    expect(device.work.at(-1)).toMatchObject({
      promptId: 'p1',
      answer: { decision: 'deny', message: 'Not now' },
    })
    expect((await read(sessionId)).run?.status).toBe('Running')
    await expect(client.answerRunPrompt.mutate({ id: 'p1', decision: 'allow' })).rejects.toThrow(/no longer/)
  })

  it('asks nothing more of the founder once it was stopped, and says so to open queues', async () => {
    const { client, workspaceSlug, workspace } = founder
    await connectDevice(client)
    const sessionId = await start()
    const executionId = (await read(sessionId)).run!.id
    const prompt = { kind: 'prompt', id: 'p2', asks: 'question', toolName: 'Ask', input: {} } as const
    await client.reportRunnerTurn.mutate({ executionId, entries: [prompt] })
    const changed: string[] = []
    const onData = ({ data }: { data: { entity: string } }) => changed.push(data.entity)
    const stream = client.onWorkspaceUpdate.subscribe({ workspaceSlug }, { onData })
    await until(() => changed.length)
    await client.stopMission.mutate({ sessionId })
    await until(() => changed.includes('action'))
    stream.unsubscribe()
    expect(await client.listDecisionQueue.query({ workspaceSlug })).toEqual([])
    const { items } = await client.listNotifications.query({ workspaceId: workspace.id })
    expect(items.filter(item => !item.readAt).map(item => item.kind)).toEqual(['run_stopped'])
  })

  it.each([
    ['goes on with', true],
    ['gives up', false],
  ])('%s a turn when the device comes back and still holds it: %s', async (_what, holds) => {
    const first = await connectDevice(founder.client)
    const sessionId = await start()
    const executionId = (await read(sessionId)).run!.id
    first.disconnect()
    await connectDevice(founder.client, holds ? [executionId] : [])
    await new Promise(resolve => setTimeout(resolve, 150))
    expect((await read(sessionId)).run?.status).toBe(holds ? 'Running' : 'Failed')
  })

  it('asks the device for the commands of its agent tool', async () => {
    const { client } = founder
    const device = await connectDevice(client)
    const sessionId = await start()
    const asked = client.listSessionCommands.query({ sessionId })
    await until(() => device.work.some(item => item.kind === 'commands'))
    const { executionId } = device.work.at(-1) as { executionId: string }
    await client.answerRunnerWork.mutate({
      executionId,
      outcome: { kind: 'completed', result: [{ name: 'review', description: 'Review the changes' }] },
    })
    const { commands, unavailable } = await asked
    expect(unavailable).toBeNull()
    expect(commands.at(-1)).toMatchObject({ name: 'review', source: 'agent' })
  })
})
