import { afterEach, beforeEach, expect, it } from 'vitest'
import { readTalk } from '../../../src/renderer/data/known-talk.ts'
import { connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'
import { saveForLater } from '../turns/speak.ts'
import { addEvent } from './events.ts'
import type { Told } from './records.ts'

let server: TestServer
beforeEach(async () => {
  server = await startTestServer({ runnerGraceMs: 600_000 })
})
afterEach(() => server.close())

it('sends a screen only the events that it does not know, those told again among them', async () => {
  const { client, workspaceSlug, workspace } = await server.founder('ada@example.com')
  const { store } = server.server.services
  const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Anything' })
  const tell = (id: string, title: string) =>
    store.write(() =>
      addEvent(store, { id: sessionId, workspace_id: workspace.id }, { id, type: 'tool_call', title }),
    )
  for (const id of ['one', 'two', 'three']) tell(id, 'Begun')
  const first = await client.getMission.query({ sessionId })
  expect(first.eventCount).toBeUndefined()
  const news = async (knownUntil: string) => {
    const { events, eventCount } = await client.getMission.query({ sessionId, knownUntil })
    return { told: events.map(({ id, title }) => [id, title]), eventCount }
  }
  expect(await news(first.updatedAt)).toEqual({ told: [], eventCount: first.events.length })
  tell('two', 'Done')
  tell('four', 'Begun')
  expect(await news(first.updatedAt)).toEqual({
    told: [
      ['two', 'Done'],
      ['four', 'Begun'],
    ],
    eventCount: first.events.length + 1,
  })
})

/** The order of rows is the screen's own. */
const inOrder = <Record extends Told>(record: Record) => ({
  ...record,
  events: record.events.toSorted((a, b) => (a.id < b.id ? -1 : 1)),
  messages: record.messages.toSorted((a, b) => (a.id < b.id ? -1 : 1)),
})

it.each(['an initiative', 'a Build'])(
  'brings every screen of %s to the same state, whatever it has missed',
  async kind => {
    const { client, workspaceSlug } = await server.founder('ada@example.com')
    const { turns } = await connectDevice(client)
    const objective = 'Sell more berths'
    const { sessionId } =
      kind === 'a Build'
        ? await client.startBuildSession.mutate({ workspaceSlug, objective })
        : await client.startMission.mutate({ workspaceSlug, objective })
    const ask = (knownUntil?: string) =>
      kind === 'a Build'
        ? client.getBuildSession.query({ sessionId, knownUntil })
        : client.getMission.query({ sessionId, knownUntil })
    type Entry = Parameters<typeof client.reportRunnerTurn.mutate>[0]['entries'][number]
    const runs = () =>
      server.server.services.store
        .all<{ id: string }>('SELECT id FROM runs WHERE conversation_id = ? ORDER BY rowid', sessionId)
        .map(run => run.id)
    const tellOf = (executionId: string, ...entries: Entry[]) =>
      client.reportRunnerTurn.mutate({ executionId, entries })
    const tell = (...entries: Entry[]) => tellOf(runs().at(-1)!, ...entries)
    const end = (outcome: { kind: 'completed' } | { kind: 'failed'; message: string }) =>
      client.answerRunnerWork.mutate({ executionId: runs().at(-1)!, outcome })
    const say = (content: string) => client.steerMission.mutate({ sessionId, content })
    const takesTurn = async (number: number) => {
      await until(() => turns.length === number, `turn ${number}`)
    }
    const takeBack = async () => {
      const { queued } = await ask()
      await client.withdrawMissionMessage.mutate({ sessionId, messageId: queued.at(-1)!.id })
    }
    const source = { kind: 'document', ref: 'a', includedWhy: 'It was asked for.', state: 'read' }
    const call = { kind: 'event', type: 'tool_call', title: 'Run a command' } as const
    const diff = (text: string) => ({ kind: 'diff', diff: `+ one\n${text}+ three\n` }) as const

    const steps: [string, () => Promise<unknown>][] = [
      ['its first turn', () => takesTurn(1)],
      ['a tool call', () => tell({ ...call, id: 'call' })],
      ['a reply', () => tell({ kind: 'message', id: 'reply', content: 'I begin' })],
      ['the reply, written further', () => tell({ kind: 'message', id: 'reply', content: 'I begin now.' })],
      ['changed files', () => tell(diff(''))],
      ['more of them', () => tell(diff('+ two\n'))],
      ['a thought', () => tell({ kind: 'event', type: 'thinking', id: 'thought', title: 'Hm' })],
      ['words that the agent takes in later', () => say('Dearer')],
      ['words that the founder takes back', () => say('Cheaper').then(takeBack)],
      ['fewer changes', () => tell(diff('+ 2\n'), { kind: 'activity', agents: [] })],
      [
        'a second reply, and what it was given',
        () =>
          tell({ kind: 'message', id: 'second', content: 'Done.' }, { kind: 'sources', sources: [source] }),
      ],
      ['the end of the turn, and the next', () => end({ kind: 'completed' }).then(() => takesTurn(2))],
      [
        'a last word of the first',
        () => tellOf(runs()[0]!, { kind: 'message', id: 'late', content: 'Bye.' }),
      ],
      ['the failure of the second', () => end({ kind: 'failed', message: 'Lost' })],
      ['the same words again', () => say('Dearer').then(() => takesTurn(3))],
      ['no changes any more', () => tell({ kind: 'diff', diff: '' })],
    ]
    /** As windows have it that heard of everything, or of nothing since. */
    const screens = [{ since: 'the start', record: await ask() }]
    for (const [step, take] of steps) {
      await take()
      const whole = inOrder(await ask())
      for (const { since, record } of screens)
        expect(inOrder(await readTalk(record, ask)), `${step}, for who knows ${since}`).toEqual(whole)
      screens[0] = { since: 'all before', record: await readTalk(screens[0]!.record, ask) }
      screens.push({ since: step, record: await ask() })
    }
  },
)

it('tells a long room its end first, and then all of it without the texts of its steps', async () => {
  const { client, workspaceSlug, workspace } = await server.founder('ada@example.com')
  const { store } = server.server.services
  const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Anything' })
  const room = { id: sessionId, workspace_id: workspace.id }
  const result = 'A line of a log.\n'.repeat(400)
  // For a long time at the end nobody says a word.
  const isWord = (step: number) => step < 600 && step % 10 === 0
  const act = (step: number) =>
    store.write(() => {
      if (!isWord(step))
        addEvent(store, room, {
          id: `step ${step}`,
          type: 'tool_call',
          title: 'Run a command',
          toolName: 'claude/Bash',
          metadata: { args: { command: `make ${step}` }, result: { value: result, exitCode: 2 } },
        })
      else saveForLater(store, room, { userId: null, content: `Word ${step}` })
    })
  for (let step = 0; step < 1300; step++) act(step)
  const shown: Told[] = []
  const ask = (knownUntil?: string) => client.getMission.query({ sessionId, knownUntil })
  const back = {
    ask: (earlier: string) => client.getEarlierTalk.query({ sessionId, earlier }),
    show: (end: Told) => void shown.push(end),
  }
  const whole = await readTalk(undefined, ask, back)
  expect(shown).toHaveLength(1)
  expect(shown[0]!.events.at(-1)!.id).toBe('step 1299')
  expect(JSON.stringify(shown[0]).length).toBeLessThan(500_000)
  const steps = whole.events.filter(({ id }) => id.startsWith('step'))
  expect(steps.map(({ id }) => id)).toEqual(
    Array.from({ length: 1300 }, (_, step) => step).flatMap(step => (isWord(step) ? [] : `step ${step}`)),
  )
  expect(steps[0]!.metadata).toEqual({ args: { command: 'make 1' }, result: { exitCode: 2 } })
  const step = await client.getMissionStep.query({ stepId: 'step 1' })
  expect(step.metadata.result).toEqual({ value: result, exitCode: 2 })
  // From then on only what is new is read, and nobody loses what stands far up.
  act(1301)
  const next = await readTalk(whole, ask, back)
  expect(next.events.map(({ id }) => id)).toEqual([...whole.events.map(({ id }) => id), 'step 1301'])
  expect(shown).toHaveLength(1)
})
