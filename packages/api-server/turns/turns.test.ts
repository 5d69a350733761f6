// A conversation's life as the founder and the device see it, through the server's own door.
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { keepSampleFile } from '../sample/keep-media.ts'
import { greyPicture } from '../testing/grey-picture.ts'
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
      'Agents run on your own machine. Open the Quorvane desktop app there. It then begins by itself.',
    )
    expect(mission.messages.map(message => message.content)).toEqual(['Sell more'])
    const news = await founder.client.listNotifications.query({ workspaceId: founder.workspace.id })
    expect(news).toMatchObject({
      unreadCount: 1,
      items: [{ kind: 'run_failed', route: `/initiatives/${sessionId}` }],
    })
  })

  it('says so when the application there is too old for agents', async () => {
    founder.client.onRunnerWork.subscribe(
      { deviceId: 'mac', name: 'Mac', appVersion: '0.1.0', capabilities: ['studio'] },
      {},
    )
    await until(async () => (await founder.client.getNativeRuntimes.query()).availability === 'online')
    const sessionId = await start()
    await until(async () => (await read(sessionId)).run?.errorMessage?.includes('on Mac does not run agents'))
  })
})

describe('with a device', () => {
  /** A conversation whose first turn the device has in hand. */
  async function startOn(device: Awaited<ReturnType<typeof connectDevice>>) {
    const sessionId = await start()
    await until(() => device.turns.some(turn => turn.sessionId === sessionId))
    return { sessionId, executionId: (await read(sessionId)).run!.id }
  }

  it('lets the agent hear what is said during its turn, and the next turn take what it could not', async () => {
    const { client } = founder
    const device = await connectDevice(client)
    const { sessionId, executionId } = await startOn(device)
    expect(device.turns).toMatchObject([{ sessionId, messages: [{ content: 'Sell more' }] }])

    await client.steerMission.mutate({ sessionId, content: 'In Denmark' })
    await client.steerMission.mutate({ sessionId, content: 'No, wait' })
    const [, second] = (await read(sessionId)).queued
    await client.withdrawMissionMessage.mutate({ sessionId, messageId: second!.id })
    await until(() => device.kinds().includes('steer'))
    // Asked twice, as after a lost answer.
    for (let asked = 0; asked < 2; asked++) {
      const said = await client.takeRunnerMessages.mutate({ executionId })
      expect(said.map(message => message.content)).toEqual(['Sell more', 'In Denmark'])
    }
    const taken = (await read(sessionId)).messages.at(-1)!
    await expect(client.withdrawMissionMessage.mutate({ sessionId, messageId: taken.id })).rejects.toThrow(
      'The agent has already taken this message.',
    )

    await client.steerMission.mutate({ sessionId, content: 'And Sweden' })
    await client.answerRunnerWork.mutate({ executionId, outcome: done })
    await until(() => device.turns.length === 2)
    expect(device.turns[1]).toMatchObject({ messages: [{ content: 'And Sweden' }] })
  })

  it('says again what a failed turn may not have heard', async () => {
    const { client } = founder
    const device = await connectDevice(client)
    const { sessionId, executionId } = await startOn(device)
    const outcome = { kind: 'failed' as const, message: 'Sign in to Claude Code, then send again.' }
    await client.answerRunnerWork.mutate({ executionId, outcome })
    await client.steerMission.mutate({ sessionId, content: 'Go on' })
    await until(() => device.turns.length === 2)
    expect(device.turns[1]!.messages.map(message => message.content)).toEqual(['Sell more', 'Go on'])
  })

  it('says once what the founder sends again, and goes on with what came while a turn failed', async () => {
    const { client } = founder
    const device = await connectDevice(client)
    const { sessionId, executionId } = await startOn(device)
    const outcome = { kind: 'failed' as const, message: 'Codex is offline.' }
    await client.answerRunnerWork.mutate({ executionId, outcome })
    await client.steerMission.mutate({ sessionId, content: 'Sell more' })
    await until(() => device.turns.length === 2)
    expect(device.turns[1]!.messages.map(message => message.content)).toEqual(['Sell more'])
    await client.steerMission.mutate({ sessionId, content: 'In Denmark' })
    await client.answerRunnerWork.mutate({ executionId: (await read(sessionId)).run!.id, outcome })
    await until(() => device.turns.length === 3)
    expect(device.turns[2]!.messages.map(message => message.content)).toEqual(['Sell more', 'In Denmark'])
  })

  it('runs on the successor of a retired model, with an effort only where the model has it', async () => {
    const { client } = founder
    const device = await connectDevice(client)
    const { sessionId, executionId } = await startOn(device)
    const { store } = server.server.services
    const set = (model: string, effort: string) =>
      store.write(() => store.run('UPDATE conversations SET model = ?, effort = ?', model, effort))
    set('claude-opus-5', 'ultra')
    await client.steerMission.mutate({ sessionId, content: 'Go on' })
    await client.answerRunnerWork.mutate({ executionId, outcome: done })
    await until(() => device.turns.length === 2)
    expect(device.turns[1]).toMatchObject({ model: 'claude-opus-5-5', effort: null })
    expect((await read(sessionId)).engineOptions.effort).toBe('ultra')
  })

  it('keeps a command of the agent tool apart from everything else that is said', async () => {
    const { client } = founder
    const device = await connectDevice(client)
    const { sessionId, executionId } = await startOn(device)
    const compact = () => client.compactMissionSession.mutate({ sessionId })
    await expect(compact()).rejects.toThrow(/The agent is at work/)
    await client.answerRunnerWork.mutate({ executionId, outcome: { kind: 'failed', message: 'Offline.' } })
    await compact()
    await until(() => device.turns.length === 2)
    expect(device.turns[1]!.messages.map(message => message.content)).toEqual(['/compact'])
    // Nor does one that failed or was stopped come back as words.
    await client.stopMission.mutate({ sessionId })
    await client.steerMission.mutate({ sessionId, content: 'Go on' })
    await until(() => device.turns.length === 3)
    expect(device.turns[2]!.messages.map(message => message.content)).toEqual(['Sell more', 'Go on'])
  })

  it('stops a turn, tells the device, and hands back what was queued', async () => {
    const { client } = founder
    const device = await connectDevice(client)
    const { sessionId } = await startOn(device)
    await client.steerMission.mutate({ sessionId, content: 'Also Sweden' })
    const { discarded } = await client.stopMission.mutate({ sessionId })
    expect(discarded.map(message => message.content)).toEqual(['Also Sweden'])
    await until(() => device.kinds().includes('cancel'))
    expect((await read(sessionId)).run?.status).toBe('Stopped')
  })

  it('waits for the founder’s answer and passes it on', async () => {
    const { client, workspaceSlug } = founder
    const device = await connectDevice(client)
    const { sessionId, executionId } = await startOn(device)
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
    await until(() => device.kinds().includes('prompt-answer'))
    expect(device.heard.at(-1)).toMatchObject({
      promptId: 'p1',
      answer: { decision: 'deny', message: 'Not now' },
    })
    expect((await read(sessionId)).run?.status).toBe('Running')
    await expect(client.answerRunPrompt.mutate({ id: 'p1', decision: 'allow' })).rejects.toThrow(/no longer/)
  })

  it('shows what the founder answered on the card among their words, and tells it once', async () => {
    const { client } = founder
    const { sessionId, executionId } = await startOn(await connectDevice(client))
    const input = { questions: [{ question: 'Which colour?' }] }
    const asks = { kind: 'prompt', id: 'asks', asks: 'question', toolName: 'Ask', input } as const
    await client.reportRunnerTurn.mutate({ executionId, entries: [asks] })
    await client.answerRunPrompt.mutate({
      id: 'asks',
      decision: 'allow',
      answers: { 'Which colour?': 'Blue (Recommended)' },
    })
    expect((await read(sessionId)).messages.at(-1)).toMatchObject({ content: '> Which colour?\n\nBlue' })
    const told = await client.takeRunnerMessages.mutate({ executionId })
    expect(told.map(({ content }) => content)).toEqual(['Sell more'])
  })

  it('takes what the founder writes for the answer to what the agent asks, but never for leave to do something', async () => {
    const { client, workspaceSlug } = founder
    const device = await connectDevice(client)
    const { sessionId, executionId } = await startOn(device)
    const questions = [{ question: 'Which colour?' }, { question: 'At what price?' }]
    const entries = [
      { kind: 'prompt', id: 'asks', asks: 'question', toolName: 'Ask', input: { questions } } as const,
      {
        kind: 'prompt',
        id: 'wants',
        asks: 'permission',
        toolName: 'Bash',
        input: { command: 'ls' },
      } as const,
    ]
    await client.reportRunnerTurn.mutate({ executionId, entries })
    await client.steerMission.mutate({ sessionId, content: 'Blue, for £9' })
    await until(() => device.kinds().includes('prompt-answer'))
    // “Yes” to one question must not be a yes to the other.
    const answer = expect.stringMatching(/^Blue, for £9 \(written once, to all that you asked/)
    const answers = { 'Which colour?': answer, 'At what price?': answer }
    expect(device.heard.find(one => 'promptId' in one)).toMatchObject({
      promptId: 'asks',
      answer: { answers },
    })
    expect(await client.listDecisionQueue.query({ workspaceSlug })).toMatchObject([
      { prompt: { id: 'wants' } },
    ])
    // It would hear the same words twice.
    const told = await client.takeRunnerMessages.mutate({ executionId })
    expect(told.map(({ content }) => content)).toEqual(['Sell more'])
  })

  it('says with an answer that files follow, which come with the message itself', async () => {
    const { client, workspaceSlug, workspace } = founder
    const device = await connectDevice(client)
    const { sessionId, executionId } = await startOn(device)
    const input = { questions: [{ question: 'Which logo?' }] }
    const prompt = { kind: 'prompt', id: 'p', asks: 'question', toolName: 'Ask', input } as const
    await client.reportRunnerTurn.mutate({ executionId, entries: [prompt] })
    const { key, mimeType } = await keepSampleFile(
      server.server.services.store,
      workspace.id,
      await greyPicture(),
    )
    const { id } = await client.uploadMedia.mutate({
      workspaceSlug,
      title: 'Logo',
      storageKey: key,
      mimeType,
    })
    await client.steerMission.mutate({ sessionId, content: 'This one', mediaIds: [id] })
    await until(() => device.kinds().includes('prompt-answer'))
    expect(device.heard.find(one => 'promptId' in one)).toMatchObject({
      answer: { answers: { 'Which logo?': 'This one (their files follow in a message)' } },
    })
    const told = await client.takeRunnerMessages.mutate({ executionId })
    expect(told.at(-1)).toMatchObject({ content: 'This one', attachments: [{}] })
  })

  it('asks nothing more of the founder once it was stopped, and says so to open queues', async () => {
    const { client, workspaceSlug, workspace } = founder
    const { sessionId, executionId } = await startOn(await connectDevice(client))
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

  it('never tells an old answer as the news of a turn that ended without a word', async () => {
    const { client, workspace } = founder
    const device = await connectDevice(client)
    const { sessionId, executionId } = await startOn(device)
    const entries = [{ kind: 'message' as const, id: 'm1', content: 'Which marina first?' }]
    await client.reportRunnerTurn.mutate({ executionId, entries })
    await client.answerRunnerWork.mutate({ executionId, outcome: done })
    await client.steerMission.mutate({ sessionId, content: 'Fredericia' })
    await until(() => device.turns.length === 2)
    await client.answerRunnerWork.mutate({ executionId: (await read(sessionId)).run!.id, outcome: done })
    const { items } = await client.listNotifications.query({ workspaceId: workspace.id })
    expect(items.map(item => item.body)).toEqual(['', 'Which marina first?'])
  })

  it('asks the device for the commands of its agent tool', async () => {
    const { client } = founder
    const device = await connectDevice(client)
    const { sessionId } = await startOn(device)
    const asked = client.listSessionCommands.query({ sessionId })
    await until(() => device.kinds().includes('commands'))
    const { executionId } = device.heard.at(-1) as { executionId: string }
    await client.answerRunnerWork.mutate({
      executionId,
      outcome: { kind: 'completed', result: [{ name: 'review', description: 'Review the changes' }] },
    })
    const { commands, unavailable } = await asked
    expect(unavailable).toBeNull()
    expect(commands.at(-1)).toMatchObject({ name: 'review', source: 'agent' })
  })
})
