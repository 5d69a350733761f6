// Whole turns of the real tools.
import { randomUUID } from 'node:crypto'
import { describe, expect, it, vi } from 'vitest'
import { eventsOf, playTurn, useTestAgents } from '../testing/run-turn.ts'
import type { AgentEvent, HostTool } from './engine.ts'

const agents = useTestAgents()
const ENGINES = ['claude', 'codex'] as const

describe.each(ENGINES)('%s', engine => {
  it('thinks, uses Quorvane’s tools and answers, and goes on in the next turn', async () => {
    const heard: unknown[] = []
    const tool: HostTool = {
      name: 'write_plan',
      description: 'Writes the plan',
      inputSchema: { type: 'object', properties: { title: { type: 'string' } } },
      readOnly: false,
      async invoke(input) {
        heard.push(input)
        return { saved: true }
      },
    }
    agents.model.on(
      'Plan the launch',
      { host: 'write_plan', input: { title: 'Launch' } },
      { thinking: 'A boat first.', say: ['We ', 'launch ', 'in May.'] },
    )
    const first = playTurn(agents, engine, { say: 'Plan the launch', tools: [tool] })
    expect(await first.ended).toEqual({ kind: 'completed' })
    expect(heard).toEqual([{ title: 'Launch' }])
    expect(first.prompts).toEqual([])

    const [session, ...rest] = first.events
    expect(session).toMatchObject({ kind: 'session' })
    const [call] = eventsOf(rest, 'tool-call')
    expect(call).toMatchObject({ agent: null, tool: 'quorvane/write_plan', input: { title: 'Launch' } })
    const [result] = eventsOf(rest, 'tool-result')
    expect(result).toMatchObject({ id: call?.id, isError: false })
    expect(JSON.stringify(result)).toContain('saved')
    expect(eventsOf(rest, 'thinking').at(-1)).toMatchObject({ text: 'A boat first.' })
    const texts = eventsOf(rest, 'text')
    expect(texts.at(-1)).toMatchObject({ agent: null, text: 'We launch in May.' })
    expect(new Set(texts.map(({ id }) => id)).size).toBe(1)
    expect(eventsOf(rest, 'usage').at(-1)).toMatchObject({
      tokens: { input: expect.any(Number), cached: 80, output: 40 },
      context: { used: expect.any(Number), window: expect.any(Number) },
    })
    expect(agents.model.heard[0]?.instructions.includes('Ada’s boat yard')).toBe(true)

    const id = session?.kind === 'session' ? session.session : ''
    const next = playTurn(agents, engine, {
      say: 'And then?',
      resume: id,
      instructions: 'You build boats now.',
    })
    expect(await next.ended).toEqual({ kind: 'completed' })
    expect(next.events[0]).toMatchObject({ kind: 'session', session: id })
    expect(agents.model.heard.at(-1)?.said).toEqual(['Plan the launch', 'And then?'])
    expect(agents.model.heard.at(-1)?.instructions.includes('You build boats now.')).toBe(true)
  })

  it('hears all of long instructions', async () => {
    const lines = Array.from({ length: 1500 }, (_, line) => `Правило ${line}: причал всегда сух.`)
    const { ended, events } = playTurn(agents, engine, { say: 'Hello', instructions: lines.join('\n') })
    expect(await ended).toEqual({ kind: 'completed' })
    const { instructions } = agents.model.heard.at(-1)!
    expect(lines.filter(line => !instructions.includes(line))).toEqual([])

    const { session: resume } = eventsOf(events, 'session')[0]!
    const next = playTurn(agents, engine, { say: 'And then?', resume, instructions: 'Stay ashore.' })
    expect(await next.ended).toEqual({ kind: 'completed' })
    const now = agents.model.heard.at(-1)!.instructions
    // What Codex was told before stays in its sight.
    const isOver = now.lastIndexOf('What was told under later names is over') > now.lastIndexOf(lines.at(-1)!)
    expect(now.includes(lines.at(-1)!)).toBe(isOver)
  })

  it('asks the founder a question', async () => {
    const options = [
      { label: 'Red', description: 'Warm' },
      { label: 'Blue', description: 'Cool' },
    ]
    agents.model.on('Paint it', { ask: [{ question: 'Which colour?', header: 'Colour', options }] })
    const { ended, events, prompts } = playTurn(agents, engine, {
      say: 'Paint it',
      answer: () => ({ decision: 'allow', answers: { 'Which colour?': 'Blue' } }),
    })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(prompts).toMatchObject([
      { asks: 'question', input: { questions: [{ question: 'Which colour?', header: 'Colour', options }] } },
    ])
    expect(agents.model.heard.at(-1)?.results[0]).toContain('Blue')
    expectInRoom(events, 'Which colour?', 'Blue')
  })

  it('hears words that come before it has begun', async () => {
    agents.model.on('Build it soon', { run: 'echo one', after: 1000 }, ({ said }) => ({
      say: `Heard: ${said.at(-1)}`,
    }))
    const { ended, events, turn } = playTurn(agents, engine, {
      say: 'Build it soon',
      mayEdit: true,
      answer: () => ({ decision: 'allow' }),
    })
    expect(await turn.steer({ id: randomUUID(), text: 'Make it bigger', attachments: [] })).toBe(true)
    expect(await ended).toEqual({ kind: 'completed' })
    expect(eventsOf(events, 'text').at(-1)?.text).toBe('Heard: Make it bigger')
  })

  it('hears more words while it works', async () => {
    agents.model.on('Build it', { run: 'echo one' }, { run: 'echo two' }, ({ said }) => ({
      say: `Heard: ${said.at(-1)}`,
    }))
    const id = randomUUID()
    let steered: Promise<boolean> | undefined
    const { ended, events, turn } = playTurn(agents, engine, {
      say: 'Build it',
      mayEdit: true,
      answer: () => ({ decision: 'allow' }),
      onEvent: (event, turn) => {
        if (event.kind === 'tool-call')
          steered ??= turn.steer({ id, text: 'Make it bigger', attachments: [] })
      },
    })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(await steered).toBe(true)
    expect(eventsOf(events, 'text').at(-1)?.text).toBe('Heard: Make it bigger')
    // Between the step during which it was said and the next.
    const order = events.flatMap(event =>
      event.kind === 'taken' ? (event.id === id ? 'taken' : []) : event.kind === 'tool-call' ? 'step' : [],
    )
    expect(order).toEqual(['step', 'taken', 'step'])
    expect(await turn.steer({ text: 'Too late', attachments: [] })).toBe(false)
  })
})

it('brings Codex an answer that comes after its last word, and the founder’s file right behind it', async () => {
  agents.model.on('Paint it', {
    tool: 'request_user_input_async',
    input: { questions: [{ title: 'Which colour?', options: ['Red', 'Blue'] }] },
  })
  agents.model.on('Which colour?', { say: 'Blue it is.', after: 1000 }, ({ said }) => ({
    say: `Heard: ${said.at(-1)}`,
  }))
  const { ended, events, prompts } = playTurn(agents, 'codex', {
    say: 'Paint it',
    async answer(_, turn) {
      await vi.waitFor(() => expect(eventsOf(events, 'text').at(-1)?.text).toBe('Done.'), 60_000)
      await new Promise(done => setTimeout(done, 300))
      setTimeout(() => void turn.steer({ id: randomUUID(), text: 'Like this photo', attachments: [] }))
      return { decision: 'allow', answers: { 'Which colour?': 'Blue' } }
    },
  })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(prompts).toMatchObject([
    { asks: 'question', input: { questions: [{ options: [{ label: 'Red' }, {}] }] } },
  ])
  expect(eventsOf(events, 'text').at(-1)?.text).toBe('Heard: Like this photo')
  // It stands there as the call that asks, and not once more as a message.
  expect(JSON.stringify(eventsOf(events, 'text'))).not.toContain('Which colour?')
  expectInRoom(events, 'Which colour?', 'Blue')
})

/** The founder finds the question and the answer in the conversation afterwards. */
function expectInRoom(events: AgentEvent[], question: string, answer: string) {
  const call = eventsOf(events, 'tool-call').find(({ input }) => JSON.stringify(input).includes(question))
  const result = eventsOf(events, 'tool-result').find(({ id }) => id === call?.id)
  expect(JSON.stringify(result?.output)).toContain(answer)
}
