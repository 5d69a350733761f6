// However a turn ends, nothing of it goes on.
import { execFileSync, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readdir, rm, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { build } from 'esbuild'
import { describe, expect, it, vi } from 'vitest'
import { MODELS, playTurn, useTestAgents } from '../testing/run-turn.ts'

const agents = useTestAgents()

/** Tells this run's processes from those of another at the same time. */
const nap = 100_000 + process.pid
const running = (words: string) =>
  execFileSync('ps', ['-A', '-o', 'args='], { encoding: 'utf8' })
    .split('\n')
    .filter(line => line.includes(words) && !line.includes('<defunct>'))

const ENGINES = ['claude', 'codex'] as const

describe.each(ENGINES)('%s', engine => {
  it('stops with every process that it started, and can go on afterwards', async () => {
    // Both leave their parent, but on a Mac, where none that did is found; one hides from signals as well.
    const stubborn =
      process.platform === 'darwin'
        ? `sh -c 'trap "" TERM HUP INT; sleep ${nap}' & sleep ${nap} & sleep ${nap}`
        : `(setsid sh -c 'trap "" TERM HUP INT; sleep ${nap}' &) ; (setsid sleep ${nap} &) ; sleep ${nap}`
    agents.model.on('Work for hours', { run: stubborn, escalated: true })
    const { turn, ended, events } = playTurn(agents, engine, {
      say: 'Work for hours',
      mayEdit: true,
      answer: () => ({ decision: 'allow' }),
    })
    await vi.waitFor(() => expect(running(`sleep ${nap}`).length).toBeGreaterThan(2), 60_000)
    expect(await turn.steer({ id: randomUUID(), text: 'And paint it', attachments: [] })).toBe(true)
    const started = Date.now()
    await turn.stop()
    expect(Date.now() - started).toBeLessThan(5000)
    expect(await ended).toEqual({ kind: 'stopped' })
    expect(running(`sleep ${nap}`)).toEqual([])
    expect(running(agents.home)).toEqual([])
    expect(await readdir(agents.folder)).toEqual([])
    expect(await turn.steer({ text: 'More', attachments: [] })).toBe(false)

    const [session] = events
    const next = playTurn(agents, engine, {
      say: 'Go on',
      resume: session?.kind === 'session' ? session.session : '',
    })
    expect(await next.ended).toEqual({ kind: 'completed' })
    // The founder stopped it before it could read more.
    expect(agents.model.heard.flatMap(({ said }) => said)).not.toContain('And paint it')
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
    await vi.waitFor(() => expect(prompts).toHaveLength(1), 60_000)
    await turn.stop()
    expect(await turn.ended).toEqual({ kind: 'stopped' })
  })

  it.skipIf(process.platform === 'win32')(
    'counts as stopped though a terminal ended its helpers',
    async () => {
      agents.model.on('Think', { silent: true })
      const { turn } = playTurn(agents, engine, { say: 'Think' })
      await vi.waitFor(() => expect(agents.model.heard).toHaveLength(1), 60_000)
      const ps = path.join(agents.searchPath.split(path.delimiter)[0]!, 'ps')
      await writeFile(ps, '#!/bin/sh\nkill -INT $$\n', { mode: 0o755 })
      await turn.stop()
      expect(await turn.ended).toEqual({ kind: 'stopped' })
    },
  )

  it('stops before it has started', async () => {
    const { turn } = playTurn(agents, engine, { say: 'Never mind' })
    await turn.stop()
    expect(await turn.ended).toEqual({ kind: 'stopped' })
    expect(agents.model.heard).toEqual([])
  })

  it('leaves no folder of its own behind', async () => {
    vi.stubEnv('TMPDIR', agents.home)
    expect(os.tmpdir()).toBe(agents.home)
    await playTurn(agents, engine, { say: 'Begin' }).ended
    expect((await readdir(agents.home)).filter(name => name.startsWith('quorvane-'))).toEqual([])
  })
})

it.each(ENGINES)('ends %s when Quorvane itself is killed', async engine => {
  agents.model.on(
    'Work for hours',
    { run: `touch begun; (sleep ${nap})` },
    { write: 'late.txt', content: 'x' },
  )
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
    // Our own are not built.
    alias: { '@quorvane/operating-contracts': path.resolve('packages/operating-contracts/index.ts') },
  })
  const env = { ...process.env, PATH: agents.searchPath, HOME: agents.home }
  const application = spawn(process.execPath, [outfile], { env, stdio: 'inherit' })
  try {
    await vi.waitFor(() => expect(existsSync(path.join(agents.folder, 'begun'))).toBe(true), 60_000)
    application.kill('SIGKILL')
    await vi.waitFor(() => expect([...running(`sleep ${nap}`), ...running(agents.home)]).toEqual([]), 60_000)
    expect(existsSync(path.join(agents.folder, 'late.txt'))).toBe(false)
  } finally {
    application.kill('SIGKILL')
    await rm(outfile)
  }
})
