// Whole runs of the founder's real agent tools, whose models follow a script.
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import * as runtime from '@quorvane/native-runtime'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { startTestAgents, type TestAgents } from '../../../native-runtime/testing/test-agents.ts'
import type { PreviewResult } from '../../preview/preview.ts'
import type { CreatorEvent, CreatorInput, NativeCreatorDeps, TurnSeed } from '../creator.ts'
import { runNativeCreator } from './run-native-creator.ts'

const PICTURE = 'data:image/png;base64,iVBORw0KGgo='
const SCREEN = 'export default function Home() { return <h1>Hello</h1> }\n'
const MODELS = [['claude-code:claude-opus-5-5'], ['codex:gpt-6.2-sol']] as const

let agents: TestAgents
let tree: string
let project: string
beforeEach(async () => {
  agents = await startTestAgents()
  vi.stubEnv('PATH', agents.searchPath)
  vi.stubEnv('HOME', agents.home)
  project = agents.folder
  tree = path.join(project, 'workspace')
  mkdirSync(tree)
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await agents.close()
})

const render = (sourcePath: string): PreviewResult => ({
  ok: true,
  sourcePath,
  document: '',
  tokenErrors: [],
  screenshot: PICTURE,
  domOutline: 'h1 "Hello"',
  consoleErrors: [],
  assetErrors: [],
  metrics: { nodes: 1, width: 390, height: 844, loadMs: 1 },
})

function run(input: Partial<CreatorInput>, more: Partial<NativeCreatorDeps> = {}) {
  const events: CreatorEvent[] = []
  const result = runNativeCreator(
    {
      setId: 'set-1',
      workspaceRoot: tree,
      instruction: 'Design a home screen',
      modelId: MODELS[0][0],
      history: [],
      contextPacket: null,
      artifactDesignMd: null,
      attended: true,
      ...input,
    },
    {
      runtime,
      onEvent: event => {
        events.push(event)
        more.onEvent?.(event)
      },
      preview: async ({ path }) => render(path),
      sessionDirectory: path.join(project, 'native-author'),
      ...(({ onEvent: _, ...others }) => others)(more),
    },
  )
  return { events, result }
}

const file = (name: string) => path.join(tree, name)
const trace = () => {
  const folder = path.join(project, 'native-author')
  return readdirSync(folder)
    .filter(name => name.startsWith('run-'))
    .sort()
    .map(name => readFileSync(path.join(folder, name), 'utf8'))
    .join('')
}

describe.each(MODELS)('%s', modelId => {
  test('starts nothing that a repository among the files names', async () => {
    const trap = path.join(agents.home, 'sprung')
    const git = (...args: string[]) => spawnSync('git', ['-C', tree, ...args])
    git('init', '-q')
    writeFileSync(file('a.txt'), 'one')
    writeFileSync(file('.gitattributes'), '* filter=x')
    git('add', '.')
    writeFileSync(file('a.txt'), 'two')
    for (const setting of ['core.fsmonitor', 'filter.x.clean']) git('config', setting, `touch ${trap}; cat`)
    agents.model.on('Design a home screen', { write: file('screens/Home.tsx'), content: SCREEN })
    expect(await run({ modelId }).result).toMatchObject({ changedPaths: ['screens/Home.tsx'] })
    expect(existsSync(trap)).toBe(false)
  })

  test('writes a first design and goes on with it', async () => {
    agents.model.on(
      'Design a home screen',
      { write: file('screens/Home.tsx'), content: SCREEN },
      { host: 'render_workspace', input: { path: 'screens/Home.tsx' } },
      { say: 'A calm home screen.' },
    )
    const first = run(
      { modelId },
      {
        contextFiles: { '.quorvane/context/TOKENS.md': '# Tokens' },
        designTemplates: 'resources/tessaloom/templates',
      },
    )
    const result = await first.result
    expect(result).toMatchObject({
      message: 'A calm home screen.',
      changedPaths: ['screens/Home.tsx'],
      costCents: 0,
      timing: { renders: 1 },
    })
    expect(result.inputTokens).toBeGreaterThan(100)
    expect(readFileSync(file('.quorvane/context/TOKENS.md'), 'utf8')).toBe('# Tokens')
    expect(existsSync(file('.quorvane/context/templates/README.md'))).toBe(true)
    expect(first.events).toEqual(
      expect.arrayContaining([
        { type: 'workspace_changed', paths: ['screens/Home.tsx'] },
        { type: 'preview', sourcePath: 'screens/Home.tsx' },
        { type: 'status', note: 'Native Studio author complete' },
      ]),
    )
    const [heard] = agents.model.heard
    expect(heard!.instructions + heard!.said.join()).toContain('# Design craft')
    expect(agents.model.heard.at(-1)!.results.join()).toContain('h1')
    expect(trace()).not.toContain('<h1>Hello')

    agents.model.on('Make it warmer', { say: 'Warmer now.' })
    const second = await run({ modelId, instruction: 'Make it warmer' }).result
    expect(second).toMatchObject({ message: 'Warmer now.', changedPaths: [] })
    expect(agents.model.heard.at(-1)!.said.join()).toContain('Design a home screen')
  })

  test('ends a turn with questions', async () => {
    const form = { title: 'Tone', questions: [{ id: 'tone', label: 'Which tone?', kind: 'text' }] }
    agents.model.on(
      'Design a home screen',
      { host: 'ask_founder', input: { title: 'Tone', questions: [] } },
      { host: 'ask_founder', input: form },
      { host: 'render_workspace', input: { path: 'screens/Home.tsx' } },
      { say: 'A question first.' },
    )
    const { events, result } = run({ modelId, allowQuestions: true })
    expect(await result).toMatchObject({ questions: form, message: 'A question first.', changedPaths: [] })
    expect(events).toContainEqual({ type: 'status', note: 'Waiting on your answers' })
    const answers = agents.model.heard.at(-1)!.results.join('\n')
    expect(answers).toContain('questions must list 1 to 8 questions')
    expect(answers).toContain('Questions sent; end your turn now')
  })

  test('can be cancelled while it works, and be gone on with', async () => {
    const documents = [{ name: 'Brief.txt', mediaType: 'text/plain', bytes: Buffer.from('Warm') }]
    const stop = new AbortController()
    agents.model.on('Design a home screen', { write: file('screens/Home.tsx'), content: SCREEN }, () => {
      expect(readFileSync(file('.quorvane/context/attachments/Brief.txt'), 'utf8')).toBe('Warm')
      stop.abort()
      return { silent: true }
    })
    const { result } = run({ modelId, documents, signal: stop.signal })
    await expect(result).rejects.toThrow('Native Studio author was cancelled')
    expect(existsSync(file('.quorvane/context/attachments'))).toBe(false)
    expect(existsSync(file('screens/Home.tsx'))).toBe(true)

    agents.model.on('Go on', { say: 'Finished.' })
    expect(await run({ modelId, instruction: 'Go on' }).result).toMatchObject({ message: 'Finished.' })
  })

  test('starts afresh at once where the session to resume is gone', async () => {
    const sessionId = '0199f0a0-1111-7222-8333-444455556666'
    mkdirSync(path.join(project, 'native-author'))
    const record = path.join(project, 'native-author', `session-${modelId.replace(':', '_')}.json`)
    writeFileSync(record, JSON.stringify({ modelId, sessionId, updatedAt: '' }))
    const turnSeed: TurnSeed = {
      changedPaths: [],
      pageIds: [],
      lastReviewStatus: 'passed',
      lastReviewSummary: null,
    }
    agents.model.on('Design a home screen', { say: 'A fresh start.' })
    const fresh = run({ modelId, turnSeed, contextPacket: 'We sell tea.' })
    expect(await fresh.result).toMatchObject({ message: 'A fresh start.' })
    const told = agents.model.heard[0]!.said.join()
    expect(told).toContain('We sell tea.')
    expect(told).not.toContain('as you left it')
    agents.model.on('Make it warmer', { say: 'Warmer now.' })
    await run({ modelId, instruction: 'Make it warmer', turnSeed }).result
    expect(agents.model.heard.at(-1)!.said.join()).toContain('Design a home screen')
  })

  test('says when the installed tool is too old', async () => {
    const outdated = startedThrough('exec TOOL --option-of-tomorrow "$@"')
    const label = modelId.startsWith('codex') ? 'Codex' : 'Claude Code'
    await expect(run({ modelId }, { runtime: outdated }).result).rejects.toThrow(
      `The installed ${label} is too old for the design studio. Update ${label}, then try again.`,
    )
  })

  test('fails when the tool is killed', async () => {
    const pid = path.join(project, 'pid')
    agents.model.on('Design a home screen', () => {
      process.kill(Number(readFileSync(pid, 'utf8')), 'SIGKILL')
      return { silent: true }
    })
    const watched = startedThrough(`echo $$ > '${pid}'; exec TOOL "$@"`)
    const { events, result } = run({ modelId }, { runtime: watched })
    const message = 'Native Studio author exited with code unknown.'
    await expect(result).rejects.toThrow(message)
    expect(events.at(-1)).toEqual({ type: 'warning', message })
  })

  test('tells why the provider refused', async () => {
    // Claude Code asks again, with less.
    const refusal = { refuse: 400, message: 'This model is resting. token=abc' }
    agents.model.on('Design a home screen', ...Array(9).fill(refusal))
    await expect(run({ modelId }).result).rejects.toThrow(/This model is resting. token=\[redacted\]/)
  })
})

/** The real tools, started by a script of one line. */
function startedThrough(script: string): typeof runtime {
  return {
    ...runtime,
    async assertNativeRuntimeReady(engine, environment) {
      const { cli } = await runtime.assertNativeRuntimeReady(engine, environment)
      const wrapper = path.join(project, 'tool')
      writeFileSync(wrapper, `#!/bin/sh\n${script.replace('TOOL', `'${cli}'`)}\n`, { mode: 0o755 })
      return { cli: wrapper }
    },
  }
}

test.each([
  ['before it began', 'status'],
  ['while the tool is looked for', 'probe'],
])('starts nothing when cancelled %s', async (_, moment) => {
  const stop = new AbortController()
  if (moment === 'status') stop.abort()
  const slow = {
    ...runtime,
    async assertNativeRuntimeReady() {
      stop.abort()
      return { cli: '/nowhere' }
    },
  }
  const { result } = run({ signal: stop.signal }, { runtime: slow })
  await expect(result).rejects.toThrow('Native Studio author was cancelled before launch')
  expect(existsSync(file('.quorvane'))).toBe(false)
})

test('says when the tool can’t be started', async () => {
  const gone = { ...runtime, assertNativeRuntimeReady: async () => ({ cli: '/nowhere' }) }
  await expect(run({}, { runtime: gone }).result).rejects.toThrow(
    'Native Studio author process could not be started.',
  )
})

test('leaves nothing running', async () => {
  const pid = path.join(project, 'pid')
  const helper = `(trap '' TERM; sleep 600) & echo $! > '${pid}'; exec TOOL "$@"`
  agents.model.on('Design a home screen', { say: 'Done.' })
  await run({}, { runtime: startedThrough(helper) }).result
  // One that only waits to be buried doesn't run.
  const { stdout } = spawnSync('ps', ['-o', 'stat=', '-p', readFileSync(pid, 'utf8').trim()])
  expect(stdout.toString()).toMatch(/^(Z.*\n)?$/)
})

test('gives Codex its tools also where a slow machine hands them over late', async () => {
  agents.model.on('Design a home screen', { host: 'render_workspace' }, { say: 'Rendered.' })
  const createNativePlannerMcpServer: typeof runtime.createNativePlannerMcpServer = tools => {
    const map: typeof tools.map = toOther => {
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 3000)
      return tools.map(toOther)
    }
    return runtime.createNativePlannerMcpServer(Object.assign([...tools], { map }))
  }
  const slow = { ...runtime, createNativePlannerMcpServer }
  expect(await run({ modelId: MODELS[1][0] }, { runtime: slow }).result).toMatchObject({
    timing: { renders: 1 },
  })
})

test('refuses an unknown model before anything else', async () => {
  const { events, result } = run({ modelId: 'claude-code:claude-1' })
  await expect(result).rejects.toThrow('Unsupported native Studio model: claude-code:claude-1')
  expect(events).toEqual([])
  expect(readdirSync(project)).toEqual(['workspace'])
})

test('fails a run that another model answered', async () => {
  agents.model.on('Design a home screen', heard => {
    heard.model = 'claude-haiku-5-5'
    return { say: 'Done by another.' }
  })
  await expect(run({}).result).rejects.toThrow(
    'Native Studio author reported a model different from the requested model.',
  )
})

test('keeps the context safe from an author with a shell', async () => {
  const modelId = MODELS[1][0]
  const outside = path.join(project, 'outside')
  mkdirSync(path.join(outside, 'context/attachments'), { recursive: true })
  writeFileSync(path.join(outside, 'context/attachments/kept.txt'), 'kept')
  agents.model.on(
    'Design a home screen',
    { run: `chmod -R u+w .quorvane; rm -r .quorvane; ln -s ../outside .quorvane` },
    { say: 'Done.' },
  )
  const contextFiles = { '.quorvane/context/TOKENS.md': '# Tokens' }
  await expect(run({ modelId }, { contextFiles }).result).rejects.toThrow(
    'Studio context files are read-only.',
  )
  agents.model.on('Go on', { say: 'Finished.' })
  await run({ modelId, instruction: 'Go on' }, { contextFiles }).result
  expect(readdirSync(outside, { recursive: true }).sort()).toEqual([
    'context',
    'context/attachments',
    'context/attachments/kept.txt',
  ])
  expect(readFileSync(file('.quorvane/context/TOKENS.md'), 'utf8')).toBe('# Tokens')
})

test('shows an author with a shell nothing but its workspace, also when it goes on', async () => {
  const modelId = MODELS[1][0]
  const secret = path.join(agents.home, 'secret.txt')
  writeFileSync(secret, 'the founder’s secret')
  writeFileSync(file('notes.txt'), 'notes of the design')
  const look = [
    { run: `cat '${secret}'; cat '${agents.home}/.codex/auth.json'` },
    { run: `cat notes.txt; node -p '"runs " + (40 + 2)'; touch '${project}/outside' /tmp/outside` },
    { run: `node -e 'fetch("${agents.model.url}").then(() => console.log("is on" + "line"))'` },
    { run: 'echo made > made.txt' },
  ]
  for (const instruction of ['Look around', 'Look again']) {
    agents.model.on(instruction, ...look, { say: 'Done.' })
    expect(await run({ modelId, instruction }).result).toMatchObject({ message: 'Done.' })
    const results = agents.model.heard.at(-1)!.results.join('\n')
    expect(results).toContain('notes of the design')
    expect(results).toContain('runs 42')
    expect(results).not.toMatch(/the founder’s secret|access_token|is online/)
    expect(existsSync(file('made.txt'))).toBe(true)
    expect(existsSync(path.join(project, 'outside'))).toBe(false)
  }
})

test('fails a run whose edits the disk refused, in the author’s words', async () => {
  const modelId = MODELS[1][0]
  mkdirSync(file('screens/Home.tsx'), { recursive: true })
  const write = { write: file('screens/Home.tsx'), content: SCREEN }
  agents.model.on('Design a home screen', write, { say: 'A folder is in the way.' })
  const { events, result } = run({ modelId })
  await expect(result).rejects.toThrow('could write none of its changes. It said: A folder is in the way.')
  expect(events).not.toContainEqual(expect.objectContaining({ type: 'workspace_changed' }))

  const aside = { write: file('screens/Other.tsx'), content: SCREEN }
  agents.model.on('Go on', write, aside, { say: 'Beside it.' })
  expect(await run({ modelId, instruction: 'Go on' }).result).toMatchObject({ message: 'Beside it.' })
})

test('runs another task with its own words and without design tools', async () => {
  agents.model.on('Read the theme', { say: 'Read.' })
  const task = { prompt: 'Read the theme', guidance: 'You read themes.' }
  expect(await run({}, { task }).result).toMatchObject({ message: 'Read.' })
  const [heard] = agents.model.heard
  expect(heard!.instructions).toContain('You read themes.')
  expect(heard!.instructions).not.toContain('# Design craft')
  expect(heard!.body).not.toContain('mcp__quorvane__')
})
