// How turns end: by the founder, by failures of every day, and with nothing left running.
import { execFileSync, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { readdir, rm, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { build } from 'esbuild'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { MODELS, playTurn } from '../testing/run-turn.ts'
import { startTestAgents, type TestAgents } from '../testing/test-agents.ts'

vi.setConfig({ testTimeout: 60_000 })

let agents: TestAgents
beforeEach(async () => {
  agents = await startTestAgents()
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await agents.close()
})

const running = (words: string) =>
  execFileSync('ps', ['-A', '-o', 'args='], { encoding: 'utf8' })
    .split('\n')
    .filter(line => line.includes(words) && !line.includes('<defunct>'))

const ENGINES = ['claude', 'codex'] as const

describe.each(ENGINES)('%s', engine => {
  it('stops with every process that it started, and can go on afterwards', async () => {
    // Both leave their parent; one hides from signals as well.
    const stubborn = `(setsid sh -c 'trap "" TERM HUP INT; sleep 7411' &) ; (setsid sleep 7411 &) ; sleep 7411`
    agents.model.on('Work for hours', { run: stubborn, escalated: true })
    const { turn, ended, events } = playTurn(agents, engine, {
      say: 'Work for hours',
      mayEdit: true,
      answer: () => ({ decision: 'allow' }),
    })
    await vi.waitFor(() => expect(running('sleep 7411').length).toBeGreaterThan(2), 30_000)
    const started = Date.now()
    await turn.stop()
    expect(Date.now() - started).toBeLessThan(5000)
    expect(await ended).toEqual({ kind: 'stopped' })
    expect(running('sleep 7411')).toEqual([])
    expect(running(agents.home)).toEqual([])
    expect(await readdir(agents.folder)).toEqual([])
    expect(await turn.steer({ text: 'More', attachments: [] })).toBe(false)

    const [session] = events
    const next = playTurn(agents, engine, {
      say: 'Go on',
      resume: session?.kind === 'session' ? session.session : '',
    })
    expect(await next.ended).toEqual({ kind: 'completed' })
  })

  it('stops while it waits for the founder', async () => {
    agents.model.on('Ask me', {
      ask: [
        {
          question: 'Now?',
          header: 'When',
          options: [
            { label: 'Yes', description: '' },
            { label: 'No', description: '' },
          ],
        },
      ],
    })
    const { turn, prompts } = playTurn(agents, engine, { say: 'Ask me', answer: () => new Promise(() => {}) })
    await vi.waitFor(() => expect(prompts).toHaveLength(1), 30_000)
    await turn.stop()
    expect(await turn.ended).toEqual({ kind: 'stopped' })
  })

  it('stops before it has started', async () => {
    const { turn } = playTurn(agents, engine, { say: 'Never mind' })
    await turn.stop()
    expect(await turn.ended).toEqual({ kind: 'stopped' })
    expect(agents.model.heard).toEqual([])
  })

  const resets = new Date('2030-05-06T09:30:00')
  it.each([
    ['limit-reached', { limitUntil: resets }, /^You have reached your .* limit\. It resets Mon,? 9:30/],
    ['signed-out', { refuse: 401, message: 'Token expired' }, /is signed out\. Sign in/],
    ['model-unavailable', { refuse: 404, message: 'model: not found' }, /doesn’t offer this model/],
    ['session-gone', 'an old session', /no longer has this conversation/],
    ['folder-gone', 'no folder', /working folder is no longer on this device/],
  ])('says what to do: %s', async (reason, cause, message) => {
    if (typeof cause === 'object') agents.model.on('Begin', ...Array(12).fill(cause))
    if (cause === 'no folder') await rm(agents.folder, { recursive: true })
    const resume = cause === 'an old session' ? '01a2ab73-cc35-4431-9640-08fbdf9a3d72' : null
    const { ended } = playTurn(agents, engine, { say: 'Begin', resume })
    expect(await ended).toEqual({ kind: 'failed', reason, message: expect.stringMatching(message) })
  })

  it('leaves no folder of its own behind', async () => {
    vi.stubEnv('TMPDIR', agents.home)
    expect(os.tmpdir()).toBe(agents.home)
    await playTurn(agents, engine, { say: 'Begin' }).ended
    expect((await readdir(agents.home)).filter(name => name.startsWith('quorvane-'))).toEqual([])
  })
})

it.each([
  ['claude', "error: unknown option '--effort'"],
  ['codex', "error: unrecognized subcommand 'app-server'"],
] as const)('says that %s is outdated when it doesn’t know how it is started', async (engine, complaint) => {
  const script = `#!/bin/sh\n[ "$1" = --version ] && echo 9.0.0 && exit\necho "${complaint}" >&2\nexit 2\n`
  await writeFile(path.join(agents.searchPath.split(':')[0]!, engine), script)
  const { ended } = playTurn(agents, engine, { say: 'Begin' })
  expect(await ended).toMatchObject({ kind: 'failed', reason: 'outdated' })
})

it('says that there is no connection, after half a minute of trying', async () => {
  await agents.model.close()
  const turns = ENGINES.map(engine => playTurn(agents, engine, { say: 'Begin' }).ended)
  for (const end of await Promise.all(turns)) {
    const message = expect.stringMatching(/can’t reach its service\. Check your connection/)
    expect(end).toEqual({ kind: 'failed', reason: 'offline', message })
  }
}, 90_000)

it.each(ENGINES)('ends %s when Quorvane itself is killed', async engine => {
  agents.model.on('Work for hours', { run: 'touch begun; (sleep 7412)' }, { write: 'late.txt', content: 'x' })
  const entry = path.join(agents.home, 'application.mjs')
  // Installed packages are found from inside the project only.
  const outfile = path.resolve('.cache', `killed-${engine}-${process.pid}.mjs`)
  const turn = {
    engine,
    model: MODELS[engine],
    effort: null,
    folder: agents.folder,
    mayEdit: true,
    instructions: '',
    message: { text: 'Work for hours', attachments: [] },
    resume: null,
    tools: [],
  }
  await writeFile(
    entry,
    `import { startTurn } from ${JSON.stringify(path.join(import.meta.dirname, 'start-turn.ts'))}
     startTurn(${JSON.stringify(turn)}, { onEvent() {}, ask: async () => ({ decision: 'allow' }) })`,
  )
  await build({
    entryPoints: [entry],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  })
  const env = { ...process.env, PATH: agents.searchPath, HOME: agents.home }
  const application = spawn(process.execPath, [outfile], { env, stdio: 'inherit' })
  try {
    await vi.waitFor(() => expect(existsSync(path.join(agents.folder, 'begun'))).toBe(true), 30_000)
    application.kill('SIGKILL')
    await vi.waitFor(() => expect([...running('sleep 7412'), ...running(agents.home)]).toEqual([]), 20_000)
    expect(existsSync(path.join(agents.folder, 'late.txt'))).toBe(false)
  } finally {
    application.kill('SIGKILL')
    await rm(outfile)
  }
})
