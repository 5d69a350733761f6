// Automations as the founder, the device and outside systems meet them, with a clock that the test sets.
import { createHmac } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { AutomationConfig } from '@quorvane/operating-contracts'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { connect, connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'
import { beginDueRuns } from './begin-due-runs.ts'
import { briefPost } from './mail-briefs.ts'

let folder: string
let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>
let time: Date
const now = () => time
const start = () => startTestServer({ folder, now })

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorvane-automations-'))
  time = new Date('2026-03-04T05:00:00Z')
  server = await start()
  founder = await server.founder('ada@example.com')
})
afterEach(async () => {
  await server.close()
  await rm(folder, { recursive: true, force: true })
})

const common = {
  version: 2,
  engine: 'claude',
  model: 'claude-opus-5-5',
  name: 'Digest',
  guidance: 'Write it.',
} as const
const nightly = (cronExpression = '0 8 * * *'): AutomationConfig => ({
  ...common,
  kind: 'scheduled',
  cronExpression,
})
const reactive: AutomationConfig = {
  ...common,
  kind: 'reactive',
  eventSource: 'shop',
  eventTypes: ['order.paid', 'order.lost'],
}

const save = (
  config: AutomationConfig,
  more: Partial<Parameters<typeof founder.client.saveAutomation.mutate>[0]> = {},
) =>
  founder.client.saveAutomation.mutate({
    workspaceSlug: founder.workspaceSlug,
    config,
    enabled: true,
    ...more,
  })
const list = () => founder.client.listAutomations.query({ workspaceSlug: founder.workspaceSlug })
const read = async (id: string) => (await list()).automations.find(one => one.id === id)!
/** What a founder does who has the newest version open. */
const edit = async (id: string, config: AutomationConfig, more: Parameters<typeof save>[1] = {}) =>
  save(config, { id, expectedRevision: (await read(id)).revision, ...more })
const look = () => beginDueRuns(server.server.services.store)
const at = (moment: string) => {
  time = new Date(moment)
  look()
}
const talk = (runId: string) =>
  founder.client.getAutomationConversation.query({ workspaceSlug: founder.workspaceSlug, runId })
const finish = (executionId: string) =>
  founder.client.answerRunnerWork.mutate({ executionId, outcome: { kind: 'completed' } })

describe('a schedule', () => {
  it.each([
    ['0 8 * * *', 'UTC', '2026-03-04T05:00:00Z', '2026-03-04T08:00:00.000Z'],
    ['0 8 * * *', 'America/New_York', '2026-03-07T20:00:00Z', '2026-03-08T12:00:00.000Z'],
    ['0 8 * * *', 'Europe/Copenhagen', '2026-03-28T20:00:00Z', '2026-03-29T06:00:00.000Z'],
    ['30 7 * * 1-5', 'Europe/Copenhagen', '2026-03-06T20:00:00Z', '2026-03-09T06:30:00.000Z'],
  ])('%s in %s follows the founder’s clock', async (cron, timezone, from, next) => {
    time = new Date(from)
    const { id } = await save(nightly(cron))
    const { changes } = server.server.services.store
    const before = changes.latest(founder.workspace.id)
    await founder.client.updateAccountTimezone.mutate({ timezone })
    expect((await read(id)).nextRunAt).toBe(next)
    // Every open window counts its days anew.
    expect(changes.after(founder.workspace.id, before)).toContainEqual(
      expect.objectContaining({ entity: 'workspace' }),
    )
  })

  it.each(['0 8 * *', '0 25 * * *', '0 8 31 2 *', '* * * * * *'])('refuses %s', async cron => {
    await expect(save(nightly(cron))).rejects.toThrow('This schedule never comes.')
    expect((await list()).automations).toHaveLength(4)
  })

  it('that came several times while the server was off runs once at the next start', async () => {
    const { id } = await save(nightly())
    await server.close()
    time = new Date('2026-03-07T09:00:00Z')
    server = await start()
    founder.client = connect(server.address, founder.token)
    look()
    const { recentRuns, nextRunAt } = await read(id)
    expect(recentRuns).toMatchObject([{ status: 'Queued', objective: 'Write it.' }])
    expect(nextRunAt).toBe('2026-03-08T08:00:00.000Z')
  })

  it('waits for a device and says so, then for the run before it', async () => {
    const { id } = await save(nightly())
    at('2026-03-04T08:00:01Z')
    const runId = (await read(id)).latestRun!.id
    await expect
      .poll(async () => (await talk(runId)).runs)
      .toMatchObject([
        { status: 'Queued', transcript: { activity: expect.stringContaining('Waiting for your device') } },
      ])
    const device = await connectDevice(founder.client)
    const own = () => device.turns.filter(turn => turn.messages[0]?.content === 'Write it.')
    await until(() => own().length === 1)
    expect(own()[0]!.instructions).toContain('You do one recurring job')

    at('2026-03-05T08:00:01Z')
    at('2026-03-06T08:00:01Z')
    expect((await read(id)).recentRuns).toHaveLength(1)
    await finish(runId)
    look()
    expect((await read(id)).recentRuns).toHaveLength(2)
    // But not for the answer of a founder who is away.
    await until(() => own().length === 2)
    const executionId = (await read(id)).latestRun!.id
    const prompt = { kind: 'prompt', id: 'p1', asks: 'question', toolName: 'Ask', input: {} } as const
    await founder.client.reportRunnerTurn.mutate({ executionId, entries: [prompt] })
    at('2026-03-07T08:00:01Z')
    expect((await read(id)).recentRuns).toHaveLength(3)
    // What is said to a run that waits is for that run, and begins no other beside it.
    const { workspaceSlug } = founder
    await founder.client.replyToAutomation.mutate({ workspaceSlug, runId: executionId, message: 'Four' })
    const turns = () => server.server.services.store.all('SELECT id FROM runs')
    const before = turns().length
    look()
    expect(turns()).toHaveLength(before)
  })

  it('that came several times while no device was there runs once when one is back', async () => {
    const { id } = await save(nightly())
    at('2026-03-04T08:00:01Z')
    at('2026-03-07T09:00:00Z')
    const device = await connectDevice(founder.client)
    await until(() => device.turns.some(turn => turn.messages[0]?.content === 'Write it.'))
    await finish((await read(id)).latestRun!.id)
    look()
    expect(await read(id)).toMatchObject({ recentRuns: [{}], nextRunAt: '2026-03-08T08:00:00.000Z' })
  })

  it('keeps tonight’s run, which waits for last night’s, through a new prompt and another time zone', async () => {
    const { id } = await save(nightly())
    at('2026-03-04T08:00:01Z')
    at('2026-03-05T08:00:01Z')
    await edit(id, { ...nightly(), guidance: 'Write it well.' })
    await founder.client.updateAccountTimezone.mutate({ timezone: 'Europe/Copenhagen' })
    const { client, workspaceSlug } = founder
    await client.cancelAutomationRun.mutate({ workspaceSlug, runId: (await read(id)).latestRun!.id })
    look()
    const { recentRuns, nextRunAt } = await read(id)
    expect(recentRuns.map(run => run.objective)).toEqual(['Write it well.', 'Write it well.'])
    expect(nextRunAt).toBe('2026-03-06T07:00:00.000Z')
    // Another schedule counts from now.
    at('2026-03-06T07:00:01Z')
    await edit(id, nightly('0 9 * * *'))
    expect((await read(id)).nextRunAt).toBe('2026-03-06T08:00:00.000Z')
  })

  it('that waits for a device begins with what was chosen last, or not at all once it is off', async () => {
    const { id } = await save(nightly())
    at('2026-03-04T08:00:01Z')
    await edit(id, { ...nightly(), engine: 'codex', model: 'gpt-6.2-sol', guidance: 'Write it well.' })
    const device = await connectDevice(founder.client)
    const own = () => device.turns.filter(turn => turn.messages[0]?.content.startsWith('Write it'))
    await until(() => own().length)
    expect(own()).toMatchObject([{ engine: 'codex', messages: [{ content: 'Write it well.' }] }])
    device.disconnect()
    const other = await save(nightly())
    await until(async () => !(await founder.client.getNativeRuntimes.query()).executionDevice)
    at('2026-03-05T08:00:01Z')
    await edit(other.id, nightly(), { enabled: false })
    expect((await read(other.id)).recentRuns).toMatchObject([{ status: 'Stopped' }])
    // What the founder asks of one that is off is no less wanted when its words change.
    await founder.client.runAutomation.mutate({ workspaceSlug: founder.workspaceSlug, id: other.id })
    await edit(other.id, { ...nightly(), guidance: 'Write it well.' }, { enabled: false })
    const [asked] = (await read(other.id)).recentRuns
    expect(asked).toMatchObject({ status: 'Queued', objective: 'Write it well.' })
  })

  it('is not silenced by a clock that ran ahead', async () => {
    const { id } = await save(nightly())
    at('2027-03-04T09:00:00Z')
    at('2026-03-04T06:00:00Z')
    expect((await read(id)).nextRunAt).toBe('2026-03-04T08:00:00.000Z')
  })

  it('rests while the automation is off, and misses nothing by it', async () => {
    const { id } = await save(nightly())
    const turn = (enabled: boolean) =>
      founder.client.setAutomationEnabled.mutate({ workspaceSlug: founder.workspaceSlug, id, enabled })
    await turn(false)
    at('2026-03-05T09:00:00Z')
    await turn(true)
    look()
    expect(await read(id)).toMatchObject({ recentRuns: [], nextRunAt: '2026-03-06T08:00:00.000Z' })
  })
})

it('begins the clocks of a company once that is set up or worked in', async () => {
  const { client } = founder
  const runsIn = async (workspaceSlug: string) =>
    (await client.listAutomations.query({ workspaceSlug })).automations.flatMap(one =>
      one.recentRuns.map(() => one.config.name),
    )
  const make = async (name: string) => (await client.createWorkspace.mutate({ name, timezone: 'UTC' })).slug
  const [typo, setUp, begun] = [await make('Habrour'), await make('Set up'), await make('Begun')]
  at('2026-03-06T07:00:01Z')
  await client.finishWorkspaceSetup.mutate({ workspaceSlug: setUp, profile: 'Tea.', workingDirectories: [] })
  await client.startMission.mutate({ workspaceSlug: begun, objective: 'Sell' })
  look()
  // Nothing is made up for.
  for (const slug of [typo, setUp, begun]) expect(await runsIn(slug)).toEqual([])
  at('2026-03-07T07:00:01Z')
  expect(await Promise.all([typo, setUp, begun].map(runsIn))).toEqual([[], ['Brief'], ['Brief']])
})

describe('in two windows', () => {
  const requestId = 'a new agent whose answer got lost'

  it.each([
    [
      'opened before',
      ({ id, revision }: { id: string; revision: number }) => ({ id, expectedRevision: revision }),
    ],
    ['saved without a revision', ({ id }: { id: string }) => ({ id })],
    ['created again with other words', () => ({ requestId })],
  ])('is never switched on or written over when %s', async (_, asked) => {
    const made = await save(nightly(), { requestId })
    const elsewhere = { ...nightly(), guidance: 'Write it well.' }
    await edit(made.id, elsewhere, { enabled: false })
    await expect(save(nightly('0 9 * * *'), asked(made))).rejects.toThrow(/changed since you opened it/)
    expect(await read(made.id)).toMatchObject({ status: 'Paused', config: elsewhere })
    expect((await list()).automations).toHaveLength(5)
  })

  it('is one agent, edited between two tries to create it', async () => {
    const { id, signingSecret } = await save(reactive, { requestId })
    const again = await save({ ...reactive, name: 'Orders' }, { requestId })
    expect(again).toEqual({ id, revision: 2, signingSecret: expect.any(String) })
    expect(again.signingSecret).not.toBe(signingSecret)
    expect((await read(id)).config.name).toBe('Orders')
  })
})

describe('a run', () => {
  it('is steered while it works, followed up afterwards, and stopped', async () => {
    const { client, workspaceSlug } = founder
    const device = await connectDevice(client)
    const { id } = await save(nightly(), { enabled: false })
    const { runId } = await client.runAutomation.mutate({ workspaceSlug, id })
    await until(() => device.turns.length)
    await expect(client.runAutomation.mutate({ workspaceSlug, id })).rejects.toThrow(/still at its last run/)
    const reply = (message: string) => client.replyToAutomation.mutate({ workspaceSlug, runId, message })
    expect(await reply('Shorter')).toEqual({ runId })
    await client.takeRunnerMessages.mutate({ executionId: runId })
    const { answer } = await client.callRunnerTool.mutate({
      executionId: runId,
      callId: 'c1',
      name: 'save_document',
      input: { title: 'Digest', content: 'All well' },
    })
    const entries = [{ kind: 'message' as const, id: 'm1', content: 'All **well**' }]
    await client.reportRunnerTurn.mutate({ executionId: runId, entries })
    await finish(runId)
    const next = await reply('And Sweden?')
    expect(next.runId).not.toBe(runId)
    expect((await talk(next.runId)).runs).toMatchObject([
      {
        id: runId,
        status: 'Completed',
        objective: 'Write it.',
        artifactIds: [(answer as { artifactId: string }).artifactId],
        artifactTitles: { [(answer as { artifactId: string }).artifactId]: 'Digest' },
        transcript: {
          messages: [
            { role: 'user', text: 'Shorter' },
            { role: 'agent', text: 'All **well**' },
          ],
        },
      },
      { id: next.runId, artifactIds: [], transcript: { messages: [{ role: 'user', text: 'And Sweden?' }] } },
    ])
    // Each run leads to what it saved itself, and the last one to what the founder made of it.
    const { artifactId, versionId } = answer as { artifactId: string; versionId: string }
    await until(() => device.turns.length > 1)
    await client.callRunnerTool.mutate({
      executionId: next.runId,
      callId: 'c2',
      name: 'save_document',
      input: { artifactId, versionId, title: 'Digest', content: 'Sweden too' },
    })
    await client.updateArtifact.mutate({ artifactId, content: 'Norway too', tags: [] })
    expect((await talk(next.runId)).runs).toMatchObject([
      { artifactIds: [artifactId], earlierVersions: { [artifactId]: versionId } },
      { artifactIds: [artifactId], earlierVersions: { [artifactId]: null } },
    ])
    await client.cancelAutomationRun.mutate({ workspaceSlug, runId: next.runId })
    const { latestRun } = await read(id)
    expect(latestRun).toMatchObject({ id: next.runId, status: 'Stopped' })

    const { items } = await client.listNotifications.query({ workspaceId: founder.workspace.id })
    const news = items.find(item => item.kind === 'run_finished')!
    expect(news).toMatchObject({ title: 'Digest', body: 'All well' })
    expect((await talk(news.route.split('/').at(-1)!)).runs).toHaveLength(2)
    const library = (await list()).automations.find(({ config }) => config.name === 'Library')!
    await finish((await client.runAutomation.mutate({ workspaceSlug, id: library.id })).runId)
    expect((await list()).latestReport).toMatchObject({ runId, title: 'Digest' })
  })

  it.each([
    ['schedule', nightly()],
    ['event', reactive],
  ])(
    'by %s waits for an agent tool that is out of its limit, and the founder hears of it once',
    async (_, config) => {
      const { id } = await save(config)
      const { store } = server.server.services
      const event = { id: 'e', workspace_id: founder.workspace.id, automation_id: id, idempotency_key: 'e' }
      const about = { type: 'order.paid', occurred_at: '', payload: '{}', created_at: '' }
      if (config === reactive) store.write(() => store.insert('automation_events', { ...event, ...about }))
      const runs = async () => (await read(id)).recentRuns.length
      const fail = async (resets?: string) => {
        const failed = {
          kind: 'failed',
          message: 'You have reached your limit.',
          reason: 'tool-away',
        } as const
        const outcome = { ...failed, ...(resets && { until: resets }) }
        const { id: executionId } = (await read(id)).latestRun!
        await founder.client.answerRunnerWork.mutate({ executionId, outcome })
      }
      at('2026-03-04T08:00:01Z')
      await fail('2026-03-04T09:30:00Z')
      at('2026-03-04T09:00:00Z')
      expect(await runs()).toBe(1)
      at('2026-03-04T09:30:01Z')
      expect(await runs()).toBe(2)
      await fail()
      at('2026-03-04T10:00:00Z')
      expect(await runs()).toBe(2)
      at('2026-03-04T10:31:00Z')
      await finish((await read(id)).latestRun!.id)
      at('2026-03-04T12:00:00Z')
      expect(await runs()).toBe(3)
      const { items } = await founder.client.listNotifications.query({ workspaceId: founder.workspace.id })
      expect(items.filter(({ kind }) => kind === 'run_failed')).toHaveLength(1)
    },
  )

  it.each([
    ['schedule', nightly()],
    ['event', reactive],
  ])('by %s that the founder goes on with himself isn’t done again', async (_, config) => {
    const { client, workspaceSlug } = founder
    const { id } = await save(config)
    const { store } = server.server.services
    const event = { id: 'e', workspace_id: founder.workspace.id, automation_id: id, idempotency_key: 'e' }
    const about = { type: 'order.paid', occurred_at: '', payload: '{}', created_at: '' }
    if (config === reactive) store.write(() => store.insert('automation_events', { ...event, ...about }))
    at('2026-03-04T08:00:01Z')
    const failed = { kind: 'failed', message: 'You have reached your limit.', reason: 'tool-away' } as const
    const fail = (executionId: string) =>
      client.answerRunnerWork.mutate({ executionId, outcome: { ...failed, until: '2026-03-04T12:00:00Z' } })
    const runId = (await read(id)).latestRun!.id
    await fail(runId)
    const goOn = async () =>
      (await client.replyToAutomation.mutate({ workspaceSlug, runId, message: 'Go on' })).runId
    await fail(await goOn())
    time = new Date('2026-03-04T09:00:00Z')
    const device = await connectDevice(client)
    const again = await goOn()
    const taken = () => device.turns.find(({ messages }) => messages.at(-1)?.content === 'Go on')
    await until(taken)
    if (config === reactive) expect(taken()!.situation).toContain('The event that started this run')
    await finish(again)
    at('2026-03-04T12:00:01Z')
    expect((await read(id)).recentRuns).toHaveLength(3)
  })

  it('that waits for its agent tool and the founder begins before isn’t done again', async () => {
    const { client, workspaceSlug } = founder
    const { id } = await save(nightly())
    at('2026-03-04T08:00:01Z')
    const failed = { kind: 'failed', message: 'You have reached your limit.', reason: 'tool-away' } as const
    const outcome = { ...failed, until: '2026-03-04T12:00:00Z' }
    await client.answerRunnerWork.mutate({ executionId: (await read(id)).latestRun!.id, outcome })
    const device = await connectDevice(client)
    const { runId } = await client.runAutomation.mutate({ workspaceSlug, id })
    await until(() => device.turns.some(({ messages }) => messages[0]?.content === 'Write it.'))
    await finish(runId)
    at('2026-03-04T12:00:01Z')
    expect(await read(id)).toMatchObject({
      recentRuns: [{ id: runId }, { status: 'Failed' }],
      nextRunAt: '2026-03-05T08:00:00.000Z',
    })
  })

  it('goes on with the agent tool that was chosen since, as its room says', async () => {
    const { client, workspaceSlug } = founder
    const { id } = await save(nightly())
    at('2026-03-04T08:00:01Z')
    const runId = (await read(id)).latestRun!.id
    await finish(runId)
    await edit(id, { ...nightly(), engine: 'codex', model: 'gpt-6.2-sol' })
    const device = await connectDevice(client)
    await client.replyToAutomation.mutate({ workspaceSlug, runId, message: 'Shorter' })
    const taken = () => device.turns.find(({ messages }) => messages.at(-1)?.content === 'Shorter')
    await until(taken)
    const { automation } = await client.getAutomationConversation.query({ workspaceSlug, runId })
    expect(taken()).toMatchObject({ engine: 'codex', model: 'gpt-6.2-sol', resume: null })
    expect(automation.config).toMatchObject({ engine: 'codex', model: 'gpt-6.2-sol' })
  })

  it('that waits for its agent tool is kept through another time zone, and begins with another tool', async () => {
    const { id } = await save(nightly())
    at('2026-03-04T08:00:01Z')
    const until = '2026-03-04T12:00:00Z'
    await founder.client.answerRunnerWork.mutate({
      executionId: (await read(id)).latestRun!.id,
      outcome: { kind: 'failed', message: 'You have reached your limit.', reason: 'tool-away', until },
    })
    await founder.client.updateAccountTimezone.mutate({ timezone: 'Europe/Copenhagen' })
    expect((await read(id)).nextRunAt).toBe(until)
    await edit(id, { ...nightly(), engine: 'codex', model: 'gpt-6.2-sol' })
    look()
    const { recentRuns, nextRunAt } = await read(id)
    expect(recentRuns).toMatchObject([{ status: 'Queued' }, { status: 'Failed' }])
    expect(nextRunAt).toBe('2026-03-05T07:00:00.000Z')
  })

  it('that is put off for days is made up for as soon as there is another tool', async () => {
    const { id } = await save(nightly())
    at('2026-03-04T08:00:01Z')
    const until = '2026-03-09T12:00:00.000Z'
    await founder.client.answerRunnerWork.mutate({
      executionId: (await read(id)).latestRun!.id,
      outcome: { kind: 'failed', message: 'You have reached your limit.', reason: 'tool-away', until },
    })
    await founder.client.updateAccountTimezone.mutate({ timezone: 'Europe/Copenhagen' })
    expect((await read(id)).nextRunAt).toBe(until)
    await edit(id, { ...nightly(), engine: 'codex', model: 'gpt-6.2-sol' })
    look()
    expect(await read(id)).toMatchObject({
      recentRuns: [{ status: 'Queued' }, { status: 'Failed' }],
      nextRunAt: '2026-03-05T07:00:00.000Z',
    })
  })

  it('of the brief agent leaves a brief, and talk about it leaves none', async () => {
    const { client, workspaceSlug } = founder
    const device = await connectDevice(client)
    const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Sell in Denmark' })
    await until(() => device.turns.length)
    const asking = (await client.getMission.query({ sessionId })).run!.id
    const input = { questions: [{ question: 'Which city first?' }] }
    const prompt = { kind: 'prompt', id: 'p1', asks: 'question', toolName: 'Ask', input } as const
    await client.reportRunnerTurn.mutate({ executionId: asking, entries: [prompt] })
    const { id } = (await list()).automations.find(one => one.config.name === 'Brief')!
    const { runId } = await client.runAutomation.mutate({ workspaceSlug, id })
    const say = async (executionId: string, message: string, content: string) => {
      await until(async () => (await read(id)).latestRun?.status === 'Running')
      await client.reportRunnerTurn.mutate({
        executionId,
        entries: [{ kind: 'message', id: message, content }],
      })
      await finish(executionId)
    }
    const text = '[Denmark](/initiatives/1) needs you'
    await say(runId, 'b1', text)
    const given = device.turns.find(turn => turn.conversation === 'automation')
    expect(given?.situation).toContain(`[Sell in Denmark](/initiatives/${sessionId})`)
    expect(given?.situation).toContain(
      `The agent has a question: Which city first?, for [Sell in Denmark](/initiatives/${sessionId}), since Wed 4 Mar, 05:00`,
    )
    const { items } = await client.listNotifications.query({ workspaceId: founder.workspace.id })
    expect(items.find(item => item.kind === 'run_finished')).toMatchObject({
      body: 'Denmark needs you',
      route: '/brief',
    })
    const next = await client.replyToAutomation.mutate({ workspaceSlug, runId, message: 'Which?' })
    await say(next.runId, 'b2', 'These.')
    expect(await client.listBriefs.query({ workspaceSlug })).toHaveLength(1)
    const sent: string[] = []
    const post = briefPost(server.server.services.store, async (...mail) => void sent.push(mail.join(' | ')))
    await post()
    await post()
    expect(sent).toEqual(['ada@example.com | Your brief | Denmark needs you'])
    expect(await client.getBrief.query({ workspaceSlug })).toMatchObject({
      cadence: 'daily',
      text,
    })
    const tomorrow = await client.runAutomation.mutate({ workspaceSlug, id })
    await until(() => device.turns.at(-1)!.messages[0]!.content.startsWith('Write my brief'))
    // The brief itself, what was said about it, and what the founder wanted to know.
    expect(device.turns.at(-1)!.situation).toMatch(
      /run before this one said.*\n\[Denmark\].* needs you\n\nAfterwards, .*: These\.\n\n# What the founder told .*\n.*\n- .*: Which\?/,
    )
    await finish(tomorrow.runId)
  })
})

it('offers a weekly brief, also to companies from before it, and writes it once it is wanted', async () => {
  const { store } = server.server.services
  const isWeekly = `json_extract(config, '$.brief.cadence') = 'weekly'`
  store.write(() => store.run(`DELETE FROM automations WHERE ${isWeekly}`))
  await server.close()
  server = await start()
  founder.client = connect(server.address, founder.token)
  const weekly = (await list()).automations.filter(({ config }) => config.name === 'Weekly brief')
  expect(weekly).toMatchObject([{ status: 'Paused', nextRunAt: null }])
  const { id } = weekly[0]!
  const { workspaceSlug } = founder
  await founder.client.setAutomationEnabled.mutate({ workspaceSlug, id, enabled: true })
  expect((await read(id)).nextRunAt).toBe('2026-03-09T08:00:00.000Z')
})

it('mails each brief by itself, and again what could not be sent', async () => {
  const { store } = server.server.services
  const bob = await server.founder('bob@example.com')
  store.write(() => {
    for (const workspace_id of [founder.workspace.id, bob.workspace.id])
      store.insert('briefs', {
        id: workspace_id,
        workspace_id,
        cadence: 'daily',
        text: 'All well',
        to_mail: 1,
        created_at: time.toISOString(),
      })
  })
  const asked: string[] = []
  const post = briefPost(store, async to => {
    asked.push(to)
    if (to === 'ada@example.com') throw new Error('No such mailbox')
  })
  await post()
  await post()
  expect(asked).toEqual(['ada@example.com', 'bob@example.com', 'ada@example.com'])
  // A locked account would mail no sign-in codes either.
  for (let tries = 0; tries < 60 * 4; tries++) {
    time = new Date(time.getTime() + 15_000)
    await post()
  }
  expect(asked.length).toBeLessThan(15)
  expect(await founder.client.listTroubles.query({ workspaceSlug: founder.workspaceSlug })).toMatchObject([
    { title: 'Your brief could not be mailed' },
  ])
})

describe('saving', () => {
  it('keeps fields that this editor doesn’t know, and built-in agents what they are', async () => {
    const { id } = await save({ ...nightly(), origin: 'import' })
    await edit(id, nightly('0 9 * * *'))
    expect((await read(id)).config).toMatchObject({ origin: 'import', cronExpression: '0 9 * * *' })
    const brief = (await list()).automations.find(one => one.config.name === 'Brief')!
    await expect(edit(brief.id, nightly())).rejects.toThrow('A built-in agent stays what it is.')
    await expect(save(brief.config)).rejects.toThrow('Quorvane’s built-in agents exist already.')
  })
})

describe('a signed event', () => {
  const event = (more: object = {}) => ({
    idempotencyKey: 'e1',
    source: 'shop',
    type: 'order.paid',
    occurredAt: time.toISOString(),
    payload: { order: 17 },
    ...more,
  })
  async function send(id: string, key: string, body: object, sent = JSON.stringify(body)) {
    const signature = createHmac('sha256', key).update(JSON.stringify(body)).digest('hex')
    const headers = { 'x-qv-agent': id, 'x-qv-signature': signature }
    return (await fetch(`${server.address}/events`, { method: 'POST', headers, body: sent })).status
  }

  it('starts a run that is told of it, once', async () => {
    const { id, signingSecret: key = '' } = await save(reactive)
    expect(await send(id, key, event())).toBe(202)
    expect(await send(id, key, event())).toBe(409)
    expect(await send(id, key, event({ idempotencyKey: 'e2' }))).toBe(202)
    expect((await read(id)).recentRuns).toHaveLength(1)
    const device = await connectDevice(founder.client)
    await until(() => device.turns.length)
    expect(device.turns[0]!.situation).toContain('{"order":17}')
    // The next event has a run of its own, and would be reported twice.
    expect(device.turns[0]!.situation).not.toContain('order.paid, ')
    const executionId = (await read(id)).latestRun!.id
    const prompt = { kind: 'prompt', id: 'p1', asks: 'question', toolName: 'Ask', input: {} } as const
    look()
    expect((await read(id)).recentRuns).toHaveLength(1)
    // The next customer doesn't wait for the founder's answer about this one.
    await founder.client.reportRunnerTurn.mutate({ executionId, entries: [prompt] })
    look()
    expect((await read(id)).recentRuns).toHaveLength(2)
  })

  it('is taken when it comes again after a weekend with the computer off', async () => {
    const { id, signingSecret: key = '' } = await save(reactive)
    const body = event()
    time = new Date(time.getTime() + 62 * 3_600_000)
    expect(await send(id, key, body)).toBe(202)
  })

  it('leaves the night’s other runs to the clock, which reads the letters and numbers first', async () => {
    const digest = await save(nightly())
    const { id, signingSecret: key = '' } = await save(reactive)
    time = new Date('2026-03-05T09:00:00Z')
    expect(await send(id, key, event())).toBe(202)
    await until(async () => (await read(id)).recentRuns.length)
    expect((await read(digest.id)).recentRuns).toHaveLength(0)
    // They begin before it is worked through, and would report that nothing happened.
    look()
    const device = await connectDevice(founder.client)
    await until(() => device.turns.length > 1)
    const digestTurn = device.turns.find(({ situation }) => !situation.includes('started this run'))
    expect(digestTurn!.situation).toMatch(/order\.paid, .*: \{"order":17\}/)
  })

  it('starts nothing once the agent no longer listens to its type', async () => {
    const { id, signingSecret: key = '' } = await save(reactive)
    await send(id, key, event())
    await send(id, key, event({ idempotencyKey: 'e2', type: 'order.lost' }))
    await send(id, key, event({ idempotencyKey: 'e3' }))
    await edit(id, { ...reactive, eventTypes: ['order.paid'] })
    for (const runs of [2, 2]) {
      await founder.client.cancelAutomationRun.mutate({
        workspaceSlug: founder.workspaceSlug,
        runId: (await read(id)).latestRun!.id,
      })
      look()
      expect((await read(id)).recentRuns).toHaveLength(runs)
    }
  })

  it('is refused when anything about it is wrong', async () => {
    const { id, signingSecret: key = '' } = await save(reactive)
    const body = event()
    expect(await send(id, 'wrong', body)).toBe(401)
    expect(await send('unknown', key, body)).toBe(401)
    expect(await send(id, key, body, JSON.stringify(body).replace('17', '18'))).toBe(401)
    expect(await send(id, key, event({ type: 'order.seen' }))).toBe(422)
    for (const occurredAt of ['2026-02-20T05:00:00Z', '2026-03-04T07:00:00Z'])
      expect(await send(id, key, event({ occurredAt }))).toBe(400)
    expect(await send(id, key, { idempotencyKey: 'e1' })).toBe(400)
    expect(await edit(id, reactive)).toEqual({ id, revision: expect.any(Number) })
    const { signingSecret } = await edit(id, reactive, { rotateSigningSecret: true })
    expect(await send(id, key, body)).toBe(401)
    await edit(id, reactive, { enabled: false })
    expect(await send(id, signingSecret!, body)).toBe(409)
    expect((await read(id)).recentRuns).toEqual([])
  })
})
