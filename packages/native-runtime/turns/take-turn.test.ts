// Whole turns between a real server and this device, with an engine that the test plays.
import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { startTestServer, type TestServer } from '../../api-server/testing/test-server.ts'
import type { AgentEnd, AgentMessage, AgentTurn, StartTurn, TurnHost } from '../engines/engine.ts'
import type { DesktopRunner, DesktopRunnerOptions } from '../runtime.ts'
import { startDevice } from '../testing/start-device.ts'
import { spoken } from './words.ts'

interface Played {
  turn: AgentTurn
  host: TurnHost
  steered: AgentMessage[]
  refused: AgentMessage[]
  end(end?: AgentEnd): void
}

let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>
let runner: DesktopRunner
let root: string
let turns: Played[]
let takesWords: boolean
/** How many times more words come too early. */
let refusals: number
let stopsAtOnce: boolean

/** Every turn begins with its session and then does what the test says. */
const startTurn: StartTurn = (turn, host) => {
  let hasEnded = false
  let end: (end: AgentEnd) => void = () => {}
  const ended = new Promise<AgentEnd>(resolve => {
    end = how => {
      hasEnded = true
      resolve(how)
    }
  })
  const played: Played = {
    turn,
    host,
    steered: [],
    refused: [],
    end: (how = { kind: 'completed' }) => end(how),
  }
  turns.push(played)
  host.onEvent({ kind: 'session', session: `session-${turns.length}`, model: turn.model })
  return {
    ended,
    async steer(message) {
      const takes = takesWords && !hasEnded && !(refusals && refusals--)
      played[takes ? 'steered' : 'refused'].push(message)
      return takes
    },
    async stop() {
      if (stopsAtOnce) end({ kind: 'stopped' })
    },
  }
}

function startRunner(more: Partial<DesktopRunnerOptions> = {}) {
  runner = startDevice(
    { apiUrl: server.address, sessionToken: founder.token, root, startTurn },
    {
      turnNotice: async ({ request }) =>
        request.workingDirectory?.includes('gone') ? 'The working folder is gone.' : null,
      ...more,
    },
  )
}

beforeEach(async () => {
  turns = []
  takesWords = true
  refusals = 0
  stopsAtOnce = true
  root = await mkdtemp(path.join(tmpdir(), 'quorvane-turns-'))
  server = await startTestServer({ runnerGraceMs: 5000, runnerReturnMs: 5000 })
  founder = await server.founder('ada@example.com')
  startRunner()
})
afterEach(async () => {
  await runner.stop()
  await server.close()
  await rm(root, { recursive: true, force: true })
})

const nth = (count: number) =>
  vi.waitFor(() => {
    expect(turns).toHaveLength(count)
    return turns[count - 1]!
  }, 10_000)
const start = async (objective = 'Sell more', options = {}) => {
  const { client, workspaceSlug } = founder
  return (await client.startMission.mutate({ workspaceSlug, objective, ...options })).sessionId
}
const build = async (objective: string, workingDirectory: string) => {
  const { client, workspaceSlug } = founder
  return (await client.startBuildSession.mutate({ workspaceSlug, objective, workingDirectory })).sessionId
}
const read = (sessionId: string) => founder.client.getMission.query({ sessionId })
const finished = (sessionId: string, status = 'Completed') =>
  vi.waitFor(async () => {
    const mission = await read(sessionId)
    expect(mission.run?.status).toBe(status)
    return mission
  }, 10_000)

it('gives the agent its role, tools and words, and shows what it says and does in order', async () => {
  const sessionId = await start()
  const { turn, host, end } = await nth(1)
  expect(turn).toMatchObject({ mayEdit: false, resume: null, engine: 'claude' })
  expect(turn.instructions).toContain('You lead one initiative')
  expect(turn.message.text).toMatch(/Stage: Discovering[\s\S]*Sell more$/)
  host.onEvent({ kind: 'thinking', id: 'th', agent: null, text: 'Hm' })
  host.onEvent({ kind: 'text', id: 't1', agent: null, text: 'I look' })
  host.onEvent({ kind: 'text', id: 't1', agent: null, text: 'I look around.' })
  host.onEvent({
    kind: 'tool-call',
    id: 'c1',
    agent: null,
    tool: 'claude/Read',
    input: { file_path: 'a.md' },
  })
  host.onEvent({ kind: 'tool-result', id: 'c1', output: 'Prices', isError: false })
  const save = turn.tools.find(tool => tool.name === 'save_document')!
  await save.invoke({ title: 'Notes', content: 'One' }, new AbortController().signal)
  host.onEvent({ kind: 'text', id: 't2', agent: null, text: 'Done.' })
  end()
  const mission = await finished(sessionId)
  const told = [
    ...mission.messages.map(({ content, updatedAt }) => [updatedAt, content]),
    ...mission.events.map(({ title, createdAt }) => [createdAt, title]),
  ]
  expect(told.sort().map(([, text]) => text)).toEqual([
    'Sell more',
    'I look around.',
    'Read a.md',
    'Wrote Notes',
    'Done.',
  ])
  const { metadata, toolName } = mission.events.find(event => event.type === 'tool_call')!
  expect(toolName).toBe('claude/Read')
  expect(metadata).toEqual({ args: { file_path: 'a.md' }, result: { value: 'Prices' }, isError: false })
  const { receipt } = mission.messages.at(-1)!
  const { entries } = await founder.client.getTurnReceipt.query({ runId: receipt!.runId })
  const kinds = entries.map(entry => entry.kind)
  expect(kinds).toContain('tool_catalog')
  // It has them without reading anything.
  const read = kinds.filter(kind => kind !== 'tool_catalog' && kind !== 'code_prompt')
  expect(read).toHaveLength(receipt!.entryCount)
})

it('resumes the tool’s session, and starts afresh with the history when that is gone', async () => {
  const { client } = founder
  const sessionId = await start()
  const first = await nth(1)
  first.host.onEvent({ kind: 'text', id: 't', agent: null, text: 'Which market?' })
  first.end()
  await finished(sessionId)
  await client.steerMission.mutate({ sessionId, content: 'Denmark' })
  const second = await nth(2)
  expect(second.turn.resume).toBe('session-1')
  expect(second.turn.message.text).not.toContain('Which market?')
  second.end({ kind: 'failed', reason: 'session-gone', message: 'Gone.' })
  const third = await nth(3)
  expect(third.turn.resume).toBeNull()
  expect(third.turn.message.text).toMatch(/Founder: Sell more[\s\S]*You: Which market\?[\s\S]*Denmark$/)
  third.end()
  await finished(sessionId)

  await client.clearMissionSession.mutate({ sessionId })
  await client.steerMission.mutate({ sessionId, content: 'Start over' })
  const fourth = await nth(4)
  expect(fourth.turn.resume).toBeNull()
  expect(fourth.turn.message.text).not.toContain('Which market?')
})

it('tells the agent when something was said on another day', async () => {
  const said = { id: 'm', attachments: [], from: 'quorvane' as const, content: 'Rejected. Not this week.' }
  const { text } = await spoken([{ ...said, saidAt: 'Fri 6 Mar, 16:00' }, said], {
    folder: root,
    read: () => Promise.reject(new Error('Nothing is attached.')),
  })
  expect(text).toBe(
    '[Quorvane] Rejected. Not this week.\n(said Fri 6 Mar, 16:00)\n\n[Quorvane] Rejected. Not this week.',
  )
})

// A photo that the agent copies into the website must be one that its web server may read.
it('gives an attached file the rights of any other file', async () => {
  const photo = { id: 'photo', title: 'garden.png', mimeType: 'image/png' }
  const message = {
    id: 'm',
    from: 'founder' as const,
    content: 'Put it on our website',
    attachments: [photo],
  }
  const { attachments } = await spoken([message], {
    folder: root,
    read: async () => new Blob(['garden']).stream(),
  })
  const another = path.join(root, 'index.html')
  await writeFile(another, '<h1>Gardens</h1>')
  expect((await stat(attachments[0]!.path)).mode).toBe((await stat(another)).mode)
})

it('sends a command of the tool bare, and prose never as one', async () => {
  const sessionId = await build('/Users/ada/notes.md is wrong', root)
  const first = await nth(1)
  expect(first.turn.message.text).toMatch(/\n\/Users\/ada\/notes\.md is wrong$/)
  expect(first.turn.message.isCommand).toBeUndefined()
  first.end()
  await vi.waitFor(async () => {
    await founder.client.runSessionCommand.mutate({ sessionId, command: '/review now' })
  }, 10_000)
  expect((await nth(2)).turn.message).toMatchObject({ text: '/review now', isCommand: true })
})

describe('while the agent works', () => {
  it('tells it what the founder adds, or keeps that for the next turn', async () => {
    const { client } = founder
    const sessionId = await start()
    const first = await nth(1)
    await client.steerMission.mutate({ sessionId, content: 'In Denmark' })
    await expect.poll(() => first.steered.map(message => message.text)).toEqual(['In Denmark'])
    takesWords = false
    await client.steerMission.mutate({ sessionId, content: 'And Sweden' })
    await expect.poll(() => first.refused).toHaveLength(1)
    await expect.poll(async () => (await read(sessionId)).queued).toHaveLength(1)
    takesWords = true
    await client.steerMission.mutate({ sessionId, content: 'But not Norway' })
    await expect.poll(() => first.steered.at(-1)?.text).toBe('And Sweden\n\nBut not Norway')
    takesWords = false
    await client.steerMission.mutate({ sessionId, content: 'Nor Finland' })
    await expect.poll(() => first.refused).toHaveLength(2)
    first.end()
    const second = await nth(2)
    expect(second.turn.message.text).toMatch(/New message\nNor Finland$/)
    expect(second.turn.message.text).not.toContain('In Denmark')
  })

  it('says once what the agent didn’t take, though more was said right behind it', async () => {
    const { client } = founder
    const sessionId = await start()
    const { host, steered, end } = await nth(1)
    refusals = 1
    for (const content of ['And Sweden', 'But not Norway'])
      await client.steerMission.mutate({ sessionId, content })
    await expect.poll(() => steered.at(-1)?.text).toBe('And Sweden\n\nBut not Norway')
    host.onEvent({ kind: 'taken', id: steered[0]!.id! })
    host.onEvent({ kind: 'text', id: 'a', agent: null, text: 'Sweden alone.' })
    end()
    expect((await finished(sessionId)).queued).toEqual([])
    expect(turns).toHaveLength(1)
  })

  it('says again what the agent had not answered yet when it was stopped', async () => {
    const { client } = founder
    const sessionId = await start()
    const { host, steered } = await nth(1)
    host.onEvent({ kind: 'text', id: 'a', agent: null, text: 'I begin.' })
    for (const [index, content] of ['In Denmark', 'And Sweden', 'Not Norway'].entries()) {
      await client.steerMission.mutate({ sessionId, content })
      await expect.poll(() => steered).toHaveLength(index + 1)
    }
    host.onEvent({ kind: 'taken', id: steered[0]!.id! })
    host.onEvent({ kind: 'text', id: 'b', agent: null, text: 'Denmark it is.' })
    host.onEvent({ kind: 'taken', id: steered[1]!.id! })
    host.onEvent({ kind: 'text', id: 'c', agent: 'helper', text: 'I still look at Denmark.' })
    await expect
      .poll(async () => (await read(sessionId)).messages.map(({ content }) => content))
      .toContain('Denmark it is.')
    await client.stopMission.mutate({ sessionId })
    await client.steerMission.mutate({ sessionId, content: 'Go on' })
    expect((await nth(2)).turn.message.text).toMatch(/New message\nAnd Sweden\n\nNot Norway\n\nGo on$/)
  })

  it.each([
    ['once more where the turn broke off before its agent went on', false, /New message\n.*Blue\n\nGo on$/],
    ['once where its agent went on from it', true, /New message\nGo on$/],
  ])('says what the founder answered %s', async (_, goesOn, told) => {
    const { client } = founder
    const sessionId = await start()
    const { host } = await nth(1)
    host.onEvent({ kind: 'text', id: 'a', agent: null, text: 'One thing first.' })
    const input = { questions: [{ question: 'Which colour?' }] }
    const asked = host.ask({ id: 'q', asks: 'question', toolName: 'Ask', input })
    await expect.poll(async () => (await read(sessionId)).pendingPrompts).toHaveLength(1)
    await client.steerMission.mutate({ sessionId, content: 'Blue' })
    expect(await asked).toMatchObject({ answers: { 'Which colour?': 'Blue' } })
    if (goesOn) host.onEvent({ kind: 'text', id: 'b', agent: null, text: 'Blue it is.' })
    await expect.poll(async () => (await read(sessionId)).messages).toHaveLength(goesOn ? 4 : 3)
    await client.stopMission.mutate({ sessionId })
    await client.steerMission.mutate({ sessionId, content: 'Go on' })
    expect((await nth(2)).turn.message.text).toMatch(told)
  })

  it('takes no next turn while a stopped one still runs, and none that was stopped meanwhile', async () => {
    const { client } = founder
    const sessionId = await start()
    const first = await nth(1)
    stopsAtOnce = false
    for (const content of ['Correct it', 'Or rather so']) {
      await client.stopMission.mutate({ sessionId })
      await client.steerMission.mutate({ sessionId, content })
      // This device has it in hand.
      await expect.poll(async () => (await read(sessionId)).run?.status).toBe('Running')
    }
    expect(turns).toHaveLength(1)
    first.end({ kind: 'stopped' })
    expect((await nth(2)).turn.message.text).toMatch(/Correct it\n\nOr rather so$/)
    stopsAtOnce = true
  })

  it('brings its requests to the founder, and lets go of them when it is stopped', async () => {
    const { client, workspaceSlug } = founder
    const sessionId = await start()
    const { host } = await nth(1)
    const prompt = { asks: 'permission' as const, toolName: 'Bash', input: { command: 'make' } }
    const first = host.ask({ ...prompt, id: 'p1' })
    const second = host.ask({ ...prompt, id: 'p2' })
    const ids = await vi.waitFor(async () => {
      const rows = await client.listDecisionQueue.query({ workspaceSlug })
      expect(rows).toHaveLength(2)
      return rows.map(row => (row.kind === 'prompt' ? row.prompt.id : ''))
    }, 60_000)
    await client.answerRunPrompt.mutate({ id: ids[0]!, decision: 'deny', message: 'Not now' })
    expect(await first).toEqual({ decision: 'deny', message: 'Not now' })
    await client.stopMission.mutate({ sessionId })
    await expect(second).rejects.toThrow('The turn ended')
  })

  it('counts as at work until all of its agents have waited for the founder for an hour', async () => {
    await start()
    const { host } = await nth(1)
    let later = 0
    const { now } = Date
    vi.spyOn(Date, 'now').mockImplementation(() => now() + later)
    const asked = host.ask({ id: 'q', asks: 'question', toolName: 'Ask', input: {} })
    const id = await vi.waitFor(async () => {
      const [row] = await founder.client.listDecisionQueue.query({ workspaceSlug: founder.workspaceSlug })
      return (row as { prompt: { id: string } }).prompt.id
    }, 60_000)
    const isAtWorkAfter = (minutes: number) => {
      later += minutes * 60_000
      return runner.isAtWork()
    }
    expect([isAtWorkAfter(50), isAtWorkAfter(20)]).toEqual([true, false])
    host.onEvent({ kind: 'text', id: 't', agent: 'another', text: 'Still at it.' })
    expect([isAtWorkAfter(50), isAtWorkAfter(20)]).toEqual([true, false])
    await founder.client.answerRunPrompt.mutate({ id, decision: 'allow' })
    await asked
    expect(isAtWorkAfter(70)).toBe(true)
  })

  it('goes on over a restart of the server: nothing said is lost, nothing asked twice', async () => {
    const sessionId = await start()
    const { host, end } = await nth(1)
    const asked = host.ask({ id: 'q', asks: 'question', toolName: 'Ask', input: {} })
    await expect.poll(async () => (await read(sessionId)).pendingPrompts).toHaveLength(1)
    const port = Number(new URL(server.address).port)
    const { folder } = server
    await server.server.close()
    host.onEvent({ kind: 'text', id: 't', agent: null, text: 'Said while nobody listened.' })
    const again = await startTestServer({ folder, port, runnerReturnMs: 20_000 })
    const { pendingPrompts } = await read(sessionId)
    await founder.client.answerRunPrompt.mutate({ id: pendingPrompts[0]!.id, decision: 'allow' })
    expect(await asked).toMatchObject({ decision: 'allow' })
    end()
    const mission = await finished(sessionId)
    expect(mission.messages.at(-1)?.content).toBe('Said while nobody listened.')
    expect(turns).toHaveLength(1)
    await runner.stop()
    await again.close()
  })

  it('says that a turn waits for the application that was closed, and the next start goes on', async () => {
    const sessionId = await start()
    await nth(1)
    await runner.stop()
    const { run } = await finished(sessionId, 'Failed')
    expect(run?.errorMessage).toMatch(/goes on by itself/)
    startRunner()
    // The agent never answered, so it hears the first words again.
    expect((await nth(2)).turn.message.text).toMatch(/Sell more$/)
  })
})

describe('a Build', () => {
  it('goes on by itself once the application is open again', async () => {
    await build('Add a price', root)
    await nth(1)
    await runner.stop()
    startRunner()
    expect((await nth(2)).turn.message.text).toMatch(/Add a price$/)
  })

  it('works in its folder, shows its changes and what its agents do', async () => {
    const folder = path.join(root, 'shop')
    await mkdir(folder)
    const git = (...args: string[]) =>
      execFileSync('git', ['-C', folder, '-c', 'user.name=a', '-c', 'user.email=a@b', ...args])
    git('init', '-q')
    await writeFile(path.join(folder, 'a.txt'), 'one\n')
    git('add', '.')
    git('commit', '-qm', 'Start')
    const sessionId = await build('Add a price', folder)
    const { turn, host, end } = await nth(1)
    expect(turn).toMatchObject({ folder, mayEdit: true })
    host.onEvent({ kind: 'sub-agent', id: 'h', name: 'Tester', spawnedBy: null, running: true })
    host.onEvent({
      kind: 'tool-call',
      id: 'c',
      agent: 'h',
      tool: 'claude/Write',
      input: { file_path: 'b.txt' },
    })
    await writeFile(path.join(folder, 'a.txt'), 'two\n')
    await writeFile(path.join(folder, 'b.txt'), 'new\n')
    host.onEvent({ kind: 'tool-result', id: 'c', output: 'ok', isError: false })
    end()
    const record = await vi.waitFor(async () => {
      const one = await founder.client.getBuildSession.query({ sessionId })
      expect(one.runStatus).toBe('Completed')
      return one
    }, 60_000)
    expect(record.diff).toMatch(/-one\n\+two[\s\S]*b\/b\.txt[\s\S]*\+new/)
    expect(record.activity).toMatchObject([
      { role: 'lead', running: false, lines: [{ kind: 'spawn', text: 'Tester' }, { kind: 'done' }] },
      { name: 'Tester', spawnedBy: 'Claude', steps: 1, lines: [{ kind: 'edit', text: 'b.txt' }] },
    ])
  })

  it('says so when its folder is gone, and starts nothing', async () => {
    const sessionId = await build('Add a price', '/gone')
    await vi.waitFor(async () => {
      const { runFailure } = await founder.client.getBuildSession.query({ sessionId })
      expect(runFailure).toMatchObject({ message: 'The working folder is gone.', needsFolder: true })
    }, 60_000)
    expect(turns).toEqual([])
    // The founder chooses another one, and it goes on there.
    await founder.client.setInitiativeWorkingFolder.mutate({ sessionId, workingDirectory: root })
    expect(await founder.client.getBuildSession.query({ sessionId })).toMatchObject({
      workingDirectory: root,
    })
    await founder.client.steerMission.mutate({ sessionId, content: 'Add a price' })
    await vi.waitFor(() => expect(turns).toMatchObject([{ turn: { folder: root } }]), 60_000)
  })
})

it('lets the agent of the setup read every folder that the founder named and that is there', async () => {
  const { client, workspaceSlug } = founder
  const workingDirectories = ['/code/shop', '/notes', '/gone']
  await client.startWorkspaceSetup.mutate({ workspaceSlug, workingDirectories })
  const { turn } = await nth(1)
  expect(turn.folder).toBe('/code/shop')
  expect(turn.readable).toEqual([expect.stringMatching(/attachments$/), '/code/shop', '/notes'])
})

it('lets a support agent that is out of its limit wait until that resets', async () => {
  const { client, workspaceSlug } = founder
  const { services } = server.server
  const { automations } = await client.listAutomations.query({ workspaceSlug })
  const { id } = automations.find(({ config }) => config.name === 'Support')!
  await client.runAutomation.mutate({ workspaceSlug, id })
  const until = '2030-05-06T09:30:00.000Z'
  ;(await nth(1)).end({ kind: 'failed', reason: 'limit-reached', message: 'Limit reached.', until })
  await vi.waitFor(() => {
    const rests = services.store.get('SELECT rests_until FROM automations WHERE id = ?', id)
    expect(rests).toEqual({ rests_until: until })
  }, 10_000)
})

it.each([
  ['missing', 'Not now.'],
  ['limit-reached', 'Not now. Send a message to go on.'],
] as const)('asks for a message only where one can be sent: %s', async (reason, says) => {
  const sessionId = await build('Count', root)
  ;(await nth(1)).end({ kind: 'failed', reason, message: 'Not now.' })
  expect((await finished(sessionId, 'Failed')).run?.errorMessage).toBe(says)
})

it('brings every message to the agent once, however close to the end of a turn it comes', async () => {
  const sessionId = await build('Count', root)
  const said = Array.from({ length: 40 }, (_, index) => `Number ${index}.`)
  for (const [index, content] of said.entries()) {
    const { end } = await vi.waitFor(() => {
      expect(turns.length).toBeGreaterThan(0)
      return turns.at(-1)!
    }, 60_000)
    // From just before the agent ends until the server knows of it.
    setTimeout(end, 20)
    await new Promise(resolve => setTimeout(resolve, index))
    await founder.client.steerMission.mutate({ sessionId, content })
    await vi.waitFor(() => expect(heard()).toContain(content), 60_000)
  }
  function heard() {
    return turns.map(({ turn, steered }) => [turn.message, ...steered].map(({ text }) => text).join()).join()
  }
  const times = said.map(content => heard().split(content).length - 1)
  expect(times).toEqual(said.map(() => 1))
  // Forty turns, one after the other.
}, 600_000)

it('brings the agent what was said before this device knew that the turn is its own', async () => {
  await runner.stop()
  let claimed = () => {}
  const isClaimed = new Promise<void>(resolve => {
    claimed = resolve
  })
  let handOver = () => {}
  const mayHear = new Promise<void>(resolve => {
    handOver = resolve
  })
  startRunner({
    async fetch(input, init) {
      const answer = await fetch(input, init)
      if (String(input).includes('claimRunnerWork')) {
        claimed()
        await mayHear
      }
      return answer
    },
  })
  const sessionId = await start()
  await isClaimed
  await founder.client.steerMission.mutate({ sessionId, content: 'In Denmark' })
  // The signal travels on a line of its own.
  await new Promise(resolve => setTimeout(resolve, 200))
  handOver()
  const { steered } = await nth(1)
  await expect.poll(() => steered.map(message => message.text)).toEqual(['In Denmark'])
})

it('brings the files that the founder attached', async () => {
  const { client, workspaceSlug, token } = founder
  const form = new FormData()
  form.set('kind', 'media')
  form.set('workspaceSlug', workspaceSlug)
  form.set('file', new Blob(['Prices: 12'], { type: 'text/plain' }), 'prices.txt')
  const headers = { authorization: `Bearer ${token}` }
  const uploaded = await fetch(`${server.address}/upload`, { method: 'POST', body: form, headers })
  const { key, mimeType } = (await uploaded.json()) as { key: string; mimeType: string }
  const title = '../prices.txt'
  const { id } = await client.uploadMedia.mutate({ workspaceSlug, title, storageKey: key, mimeType })
  await start('Look at this', { mediaIds: [id] })
  const { message } = (await nth(1)).turn
  expect(message.attachments).toMatchObject([{ name: title, mediaType: 'text/plain' }])
  const file = message.attachments[0]!.path
  expect(path.relative(root, file)).not.toMatch(/^\.\./)
  expect(await readFile(file, 'utf8')).toBe('Prices: 12')
})
