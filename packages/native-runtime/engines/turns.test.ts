// Whole turns of the real tools.
import { existsSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { setDeepSeekKeyReader, withDeepSeekAccount } from '../provider.ts'
import { playTurn } from '../testing/run-turn.ts'
import { startTestAgents, type TestAgents } from '../testing/test-agents.ts'
import { listCommands } from './commands.ts'
import type { AgentEvent, HostTool } from './engine.ts'

// Tools start slowly while every core is busy.
vi.setConfig({ testTimeout: 60_000 })

let agents: TestAgents
beforeEach(async () => {
  agents = await startTestAgents()
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await agents.close()
})

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const ENGINES = ['claude', 'codex'] as const
const of = <Kind extends AgentEvent['kind']>(events: AgentEvent[], kind: Kind) =>
  events.filter((event): event is Extract<AgentEvent, { kind: Kind }> => event.kind === kind)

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
    const [call] = of(rest, 'tool-call')
    expect(call).toMatchObject({ agent: null, tool: 'quorvane/write_plan', input: { title: 'Launch' } })
    const [result] = of(rest, 'tool-result')
    expect(result).toMatchObject({ id: call?.id, isError: false })
    expect(JSON.stringify(result)).toContain('saved')
    expect(of(rest, 'thinking').at(-1)).toMatchObject({ text: 'A boat first.' })
    const texts = of(rest, 'text')
    expect(texts.at(-1)).toMatchObject({ agent: null, text: 'We launch in May.' })
    expect(new Set(texts.map(({ id }) => id)).size).toBe(1)
    expect(of(rest, 'usage').at(-1)).toMatchObject({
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

  it('asks the founder a question', async () => {
    const options = [
      { label: 'Red', description: 'Warm' },
      { label: 'Blue', description: 'Cool' },
    ]
    agents.model.on('Paint it', { ask: [{ question: 'Which colour?', header: 'Colour', options }] })
    const { ended, prompts } = playTurn(agents, engine, {
      say: 'Paint it',
      answer: () => ({ decision: 'allow', answers: { 'Which colour?': 'Blue' } }),
    })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(prompts).toMatchObject([
      { asks: 'question', input: { questions: [{ question: 'Which colour?', header: 'Colour', options }] } },
    ])
    expect(agents.model.heard.at(-1)?.results[0]).toContain('Blue')
  })

  it('changes nothing without leave to edit', async () => {
    const secret = path.join(agents.home, 'secret.txt')
    await writeFile(secret, 'the founder’s secret')
    const file = path.join(agents.folder, 'a.txt')
    agents.model.on(
      'Look around',
      { write: file, content: 'x' },
      { run: `touch ${file}` },
      { run: `touch ${file}`, escalated: true },
      { run: `cat ${secret}` },
    )
    const { ended, prompts } = playTurn(agents, engine, {
      say: 'Look around',
      answer: () => ({ decision: 'allow' }),
    })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(prompts).toEqual([])
    expect(existsSync(file)).toBe(false)
    expect(agents.model.heard.at(-1)?.results).toHaveLength(4)
    expect(agents.model.heard.at(-1)?.body.includes('the founder’s secret')).toBe(false)
  })

  it('edits below its folder, and asks before it leaves it', async () => {
    const inside = path.join(agents.folder, 'a.txt')
    const outside = path.join(agents.home, 'b.txt')
    const leave = { run: `touch ${outside}`, escalated: true }
    agents.model.on('Build it', { write: inside, content: 'hull\n' }, leave, leave, leave)
    const answers = ['deny', 'allow_session'] as const
    const { ended, prompts } = playTurn(agents, engine, {
      say: 'Build it',
      mayEdit: true,
      answer: () => ({ decision: answers[prompts.length - 1]!, message: 'Not there.' }),
    })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(await readFile(inside, 'utf8')).toBe('hull\n')
    // Allowed for the session: the third time is not asked for.
    expect(prompts).toMatchObject([
      { asks: 'permission', toolName: 'Bash', input: { command: expect.stringContaining(outside) } },
      { asks: 'permission', toolName: 'Bash' },
    ])
    expect(existsSync(outside)).toBe(true)
  })

  it('hears more words while it works', async () => {
    agents.model.on('Build it', { run: 'echo one' }, { run: 'echo two' }, ({ said }) => ({
      say: `Heard: ${said.at(-1)}`,
    }))
    let steered: Promise<boolean> | undefined
    const { ended, events, turn } = playTurn(agents, engine, {
      say: 'Build it',
      mayEdit: true,
      answer: () => ({ decision: 'allow' }),
      onEvent: (event, turn) => {
        if (event.kind === 'tool-call') steered ??= turn.steer({ text: 'Make it bigger', attachments: [] })
      },
    })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(await steered).toBe(true)
    expect(of(events, 'text').at(-1)?.text).toBe('Heard: Make it bigger')
    expect(await turn.steer({ text: 'Too late', attachments: [] })).toBe(false)
  })
})

it.each(ENGINES)('lists and runs the commands of %s', async engine => {
  const folder = path.join(agents.home, engine === 'claude' ? '.claude' : '.codex', 'skills/launch')
  await mkdir(folder, { recursive: true })
  await writeFile(
    path.join(folder, 'SKILL.md'),
    '---\nname: launch\ndescription: Launches a boat\n---\nBreak a bottle first.\n',
  )
  vi.stubEnv('PATH', agents.searchPath)
  vi.stubEnv('HOME', agents.home)
  const commands = await listCommands(engine, agents.folder)
  expect(commands).toContainEqual(
    expect.objectContaining({ name: 'launch', description: expect.stringContaining('Launches a boat') }),
  )
  expect(commands.map(({ name }) => name)).not.toContain('compact')

  const { ended } = playTurn(agents, engine, { say: '/launch Tern', message: { isCommand: true } })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(agents.model.heard.at(-1)?.body.includes('Break a bottle first.')).toBe(true)
})

it.each(ENGINES)('compacts a conversation of %s', async engine => {
  const first = playTurn(agents, engine, { say: 'Remember the bottle' })
  await first.ended
  const [session] = of(first.events, 'session')
  const { events, ended } = playTurn(agents, engine, {
    say: '/compact',
    message: { isCommand: true },
    resume: session!.session,
  })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(of(events, 'compacted')).toHaveLength(1)
})

it('brings Codex an answer that comes after its last word', async () => {
  agents.model.on('Paint it', {
    tool: 'request_user_input_async',
    input: { questions: [{ title: 'Which colour?', options: ['Red', 'Blue'] }] },
  })
  agents.model.on('Which colour?', { say: 'Blue it is.' })
  const { ended, events, prompts } = playTurn(agents, 'codex', {
    say: 'Paint it',
    async answer() {
      await vi.waitFor(() => expect(of(events, 'text').at(-1)?.text).toBe('Done.'), 20_000)
      await new Promise(done => setTimeout(done, 300))
      return { decision: 'allow', answers: { 'Which colour?': 'Blue' } }
    },
  })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(prompts).toMatchObject([
    { asks: 'question', input: { questions: [{ options: [{ label: 'Red' }, {}] }] } },
  ])
  expect(of(events, 'text').at(-1)?.text).toBe('Blue it is.')
})

it.each([
  [
    'claude',
    { tool: 'Agent', input: { description: 'scout', subagent_type: 'Explore', prompt: 'Look for leaks' } },
  ],
  [
    'codex',
    {
      tool: 'collaboration.spawn_agent',
      input: { task_name: 'scout', message: 'Look for leaks', fork_turns: 'none' },
    },
  ],
] as const)('tells what helpers of %s do', async (engine, spawn) => {
  agents.model.on('Look for leaks', { say: 'One leak.' })
  const wait = { tool: 'collaboration.wait_agent', input: {} }
  agents.model.on('Check the hull', spawn, ...(engine === 'codex' ? [wait] : []), { say: 'All checked.' })
  const { ended, events } = playTurn(agents, engine, { say: 'Check the hull' })
  expect(await ended).toEqual({ kind: 'completed' })
  const [begun, done, ...others] = of(events, 'sub-agent')
  expect(begun).toMatchObject({ name: 'scout', spawnedBy: null, running: true })
  expect(done).toEqual({ ...begun, running: false })
  expect(others).toEqual([])
  expect(of(events, 'text').filter(({ agent }) => agent)).toMatchObject([
    { agent: begun?.id, text: 'One leak.' },
  ])
})

it.each(ENGINES)('hands %s pictures and files, and says how much of the plan is used', async engine => {
  const [picture, list] = ['hull.png', 'parts.csv'].map(name => path.join(agents.home, name)) as [
    string,
    string,
  ]
  await writeFile(picture, Buffer.from(PIXEL, 'base64'))
  await writeFile(list, 'keel,1\n')
  agents.model.on(
    'Look at these',
    engine === 'claude' ? { tool: 'Read', input: { file_path: list } } : { run: `cat ${list}` },
  )
  const { ended, events, prompts } = playTurn(agents, engine, {
    say: 'Look at these',
    message: {
      attachments: [
        { path: picture, mediaType: 'image/png', name: 'hull.png' },
        { path: list, mediaType: 'text/csv', name: 'parts.csv' },
      ],
    },
  })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(prompts).toEqual([])
  const { body, results } = agents.model.heard.at(-1)!
  expect([body.includes(PIXEL), body.includes(list)]).toEqual([true, true])
  expect(results[0]).toContain('keel,1')
  expect(of(events, 'plan-limits').at(-1)?.windows[0]).toMatchObject({ label: 'current', usedPercent: 42 })
})

it('gives Claude Code the DeepSeek key and nothing of the founder’s own sign-in', async () => {
  setDeepSeekKeyReader(async account => (account === 'ada' ? 'sk-deep' : null))
  const { ended } = withDeepSeekAccount('ada', () => playTurn(agents, 'deepseek', { say: 'Hello' }))
  expect(await ended).toEqual({ kind: 'completed' })
  expect(agents.model.heard[0]).toMatchObject({
    model: 'deepseek-flash',
    headers: { authorization: 'Bearer sk-deep' },
  })
  const other = withDeepSeekAccount('bob', () => playTurn(agents, 'deepseek', { say: 'Hello' }))
  expect(await other.ended).toMatchObject({
    kind: 'failed',
    message: expect.stringContaining('DeepSeek API key'),
  })
})
