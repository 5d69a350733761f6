// kill -9 of the application, the server or the agent tool in the middle of a turn: nothing said is lost, nothing is
// done twice, and the turn goes on or ends with a sentence from which the founder goes on.
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
// @ts-expect-error: the build scripts are plain JavaScript.
import { bundleForNode } from '../../../scripts/bundle.mjs'
import { type Client, connect, startTestServer } from '../../api-server/testing/test-server.ts'
import { startTestAgents, type TestAgents } from '../testing/test-agents.ts'

vi.setConfig({ testTimeout: 120_000, hookTimeout: 60_000 })

const repository = path.join(import.meta.dirname, '../../..')
const bundle = path.join(repository, '.cache/killed-turn-test')
const processes = new Map<string, ChildProcess>()
let agents: TestAgents
let root: string
let token: string
let workspaceSlug: string
let address: string
let client: Client

beforeAll(() =>
  bundleForNode({
    entries: { server: 'packages/api-server/server.ts', device: 'packages/native-runtime/testing/device.ts' },
    outdir: bundle,
  }),
)

function start(name: 'server' | 'device', args: string[], says: RegExp) {
  const child = spawn(process.execPath, [path.join(bundle, `${name}.js`), ...args], {
    env: {
      ...process.env,
      PATH: agents.searchPath,
      HOME: agents.home,
      QUORVANE_DATA: path.join(root, 'records'),
      QUORVANE_PORT: address ? new URL(address).port : '0',
      QUORVANE_RENDERER: '/none',
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  processes.set(name, child)
  let output = ''
  return new Promise<string>((ready, fail) => {
    child.once('exit', () => fail(new Error(`The ${name} ended before it was ready.`)))
    child.stdout!.on('data', piece => {
      output += piece
      const found = says.exec(output)?.[1]
      if (found) ready(found)
    })
  })
}
const startServer = async () => {
  address = await start('server', [], /ready at (\S+)/)
}
const startDevice = () => start('device', [address, token, root], /(connected)$/m)

function kill(name: 'server' | 'device' | 'tool') {
  if (name !== 'tool') return processes.get(name)!.kill('SIGKILL')
  // The device's own children, by its id alone.
  const tools = execFileSync('pgrep', ['-P', String(processes.get('device')!.pid)]).toString()
  for (const pid of tools.trim().split('\n')) process.kill(Number(pid), 'SIGKILL')
}

beforeEach(async () => {
  agents = await startTestAgents()
  root = await mkdtemp(path.join(tmpdir(), 'quorvane-killed-'))
  const before = await startTestServer({ folder: path.join(root, 'records') })
  const founder = await before.founder('ada@example.com')
  ;({ token, workspaceSlug } = founder)
  await before.close()
  address = ''
  await startServer()
  client = connect(address, token)
  await startDevice()
})
afterEach(async () => {
  for (const child of processes.values()) child.kill('SIGKILL')
  await agents.close()
  await rm(root, { recursive: true, force: true, maxRetries: 5 })
})
afterAll(() => rm(bundle, { recursive: true, force: true }))

const eventually = <T>(look: () => Promise<T>) => vi.waitFor(look, { timeout: 60_000, interval: 50 })

const running = (words: string) => spawnSync('pgrep', ['-f', words]).status === 0

const moments = ['while the model thinks', 'while a command runs', 'while the founder is asked'] as const
const deaths = [
  ...moments.map(moment => ['server', moment] as const),
  ...moments.map(moment => ['device', moment] as const),
  ['tool', 'while a command runs'] as const,
]

it.each(deaths)('the %s is killed %s', async (victim, moment) => {
  const command = `sleep ${victim === 'server' ? 3 : 600}; echo ${path.basename(root)}`
  const middle = {
    'while the model thinks': { say: 'I thought.', after: 4000 },
    'while a command runs': { run: command },
    'while the founder is asked': {
      ask: [
        {
          question: 'Now?',
          header: 'When',
          options: ['Yes', 'No'].map(label => ({ label, description: label })),
        },
      ],
    },
  }[moment]
  agents.model.on('Sell more', { host: 'save_document', input: { title: 'Plan', content: 'One' } }, middle)
  const { sessionId } = await client.startBuildSession.mutate({
    workspaceSlug,
    objective: 'Sell more',
    workingDirectory: agents.folder,
  })
  const read = () => client.getBuildSession.query({ sessionId })
  await eventually(async () => {
    // The middle step is under way once the model was asked twice.
    expect(agents.model.heard.length).toBeGreaterThan(1)
    if (moment === 'while the founder is asked') expect((await read()).pendingPrompts).toHaveLength(1)
  })
  const isBusy = moment === 'while a command runs'
  if (isBusy) await client.steerMission.mutate({ sessionId, content: 'In Denmark' })
  await new Promise(resolve => setTimeout(resolve, 500))

  // A Build goes on by itself once its device is back.
  if (victim === 'device')
    agents.model.on('Sell more', ({ said }) => ({
      say: `I remember: ${said.join().includes('Sell more')}`,
    }))
  kill(victim)
  if (victim === 'server') await startServer()
  if (victim === 'device') await startDevice()
  if (victim === 'server' && moment === 'while the founder is asked') {
    const [prompt] = (await read()).pendingPrompts
    await client.answerRunPrompt.mutate({ id: prompt!.id, decision: 'allow', answers: { 'Now?': 'Yes' } })
  }
  const ended = await eventually(async () => {
    const build = await read()
    expect(['Completed', 'Failed']).toContain(build.runStatus)
    return build
  })
  if (victim !== 'tool') expect(ended.runStatus).toBe('Completed')
  else {
    expect(ended.runFailure?.message).toMatch(/[.]$/)
    expect(ended.pendingPrompts).toEqual([])
    agents.model.on('Go on', ({ said }) => ({ say: `I remember: ${said.join().includes('Sell more')}` }))
    await client.steerMission.mutate({ sessionId, content: 'Go on' })
  }
  if (victim !== 'server') {
    await eventually(async () => expect((await read()).messages.at(-1)?.content).toBe('I remember: true'))
    // What the dead turn had started does not go on behind the founder's back.
    expect(running(command)).toBe(false)
  }
  if (isBusy) expect(agents.model.heard.at(-1)!.said.join().split('In Denmark')).toHaveLength(2)
  const documents = await client.listWorkspaceArtifacts.query({ workspaceSlug })
  expect(documents.map(document => document.title)).toEqual(['Plan'])
  const build = await read()
  expect(build.messages.filter(message => message.content.includes('Sell more'))).toHaveLength(1)
})
