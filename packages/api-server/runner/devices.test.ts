// Which device is told what, when there are two of them, when lines break and when the server restarts.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  connect,
  connectDevice,
  startTestServer,
  type TestDevice,
  type TestServer,
  until,
} from '../testing/test-server.ts'
import { speak } from '../turns/speak.ts'

type Device = Awaited<ReturnType<typeof connectDevice>>

let folder: string
let server: TestServer
let token: string
let sessionId: string
let run: string

/** No device is given up here because the machine is busy. */
const PATIENT = { runnerReturnMs: 60_000 }

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorvane-devices-'))
  server = await startTestServer({ folder, ...PATIENT })
  ;({ token } = await server.founder('ada@example.com'))
})
afterEach(async () => {
  await server.close()
  await rm(folder, { recursive: true, force: true })
})

const client = () => connect(server.address, token)
const connectAs = (device: TestDevice = {}) => connectDevice(client(), device)
/** Of that turn: a later one may go on with it. */
const status = async () =>
  server.server.services.store.get<{ status: string }>('SELECT status FROM runs WHERE id = ?', run)?.status
const settled = () => new Promise(resolve => setTimeout(resolve, 100))

/** A turn that the device "mac" has in hand, asking for a permission. */
async function working(): Promise<Device> {
  const mac = await connectAs()
  const { slug } = (await client().listWorkspaces.query())[0]!
  ;({ sessionId } = await client().startMission.mutate({ workspaceSlug: slug, objective: 'Sell more' }))
  await until(() => mac.turns.length)
  run = (await client().getMission.query({ sessionId })).run!.id
  const prompt = { kind: 'prompt', id: 'p1', asks: 'permission', toolName: 'Bash', input: {} } as const
  await client().reportRunnerTurn.mutate({ executionId: run, entries: [prompt] })
  return mac
}

const founderDoes = {
  stops: () => client().stopMission.mutate({ sessionId }),
  answers: () => client().answerRunPrompt.mutate({ id: 'p1', decision: 'allow' }),
  speaks: () => client().steerMission.mutate({ sessionId, content: 'In Denmark' }),
}
const SIGNAL = { stops: 'cancel', answers: 'prompt-answer', speaks: 'steer' } as const
const ACTS = Object.keys(SIGNAL) as (keyof typeof SIGNAL)[]

it('takes no question that could not be read again', async () => {
  await working()
  let input = {}
  for (let depth = 0; depth < 3000; depth++) input = { input }
  const deep = { kind: 'prompt', id: 'p2', asks: 'permission', toolName: 'Bash', input } as const
  const told = client().reportRunnerTurn.mutate({ executionId: run, entries: [deep] })
  await expect(told).rejects.toThrow('nested too deeply')
  expect((await client().getMission.query({ sessionId })).pendingPrompts).toMatchObject([{ id: 'p1' }])
})

it.each(ACTS)('tells only the device that works on it when the founder %s', async act => {
  const mac = await working()
  const other = await connectAs({ deviceId: 'other' })
  await founderDoes[act]()
  await until(() => mac.kinds().at(-1) === SIGNAL[act])
  expect(other.kinds()).toEqual([])
})

it.each(ACTS)('tells the device when it comes back that the founder meanwhile %s', async act => {
  const mac = await working()
  mac.disconnect()
  await founderDoes[act]()
  const back = await connectAs({ running: [run], asking: ['p1'] })
  await until(() => back.kinds().length)
  expect(back.kinds()).toEqual([SIGNAL[act]])
})

it.each(ACTS)('tells it too when the server was restarted and the founder meanwhile %s', async act => {
  await working()
  await founderDoes[act]()
  const port = Number(new URL(server.address).port)
  await server.close()
  server = await startTestServer({ folder, port, ...PATIENT })
  const back = await connectAs({ running: [run, 'a question that died'], asking: ['p1'] })
  const cancelled = () => back.heard.flatMap(item => (item.kind === 'cancel' ? [item.executionId] : []))
  await until(() => back.kinds().length > 1 && cancelled().includes('a question that died'))
  await settled()
  expect(cancelled().includes(run)).toBe(act === 'stops')
  expect(back.kinds()).toContain(SIGNAL[act])
})

const RETURN_MS = 1000
const returns: [string, TestDevice | null, string][] = [
  ['comes back and still works on it', { running: ['run'] }, 'AwaitingInput'],
  ['comes back without it', {}, 'Failed'],
  ['stays away, whoever else connects', { deviceId: 'other' }, 'Failed'],
  ['stays away', null, 'Failed'],
]
it.each(returns)('a turn whose device %s', async (_name, next, expected) => {
  await server.close()
  server = await startTestServer({ folder, runnerReturnMs: RETURN_MS })
  const mac = await working()
  const began = Date.now()
  mac.disconnect()
  // Only a device whose absence was noticed has anything to return from.
  await until(async () => !(await client().getNativeRuntimes.query()).executionDevice)
  if (next) await connectAs({ ...next, running: next.running && [run] })
  await settled()
  // Another device proves nothing about the first one, which still gets its time.
  const early = await status()
  const isEarly = Date.now() - began < RETURN_MS
  if (isEarly && (next?.deviceId || !next)) expect(early).toBe('AwaitingInput')
  // Long enough for one that is still waited for to be given up.
  if (expected === 'AwaitingInput') await new Promise(resolve => setTimeout(resolve, RETURN_MS + 100))
  await expect.poll(status).toBe(expected)
})

it('leaves a device all that it went on with after a crash', async () => {
  const mac = await working()
  const { slug } = (await client().listWorkspaces.query())[0]!
  await client().startMission.mutate({ workspaceSlug: slug, objective: 'Sell dearer' })
  await until(() => mac.turns.length === 2)
  mac.disconnect()
  await server.close()
  server = await startTestServer({ folder, runnerReturnMs: RETURN_MS })
  const back = await connectAs()
  await until(() => back.turns.length === 2)
  await new Promise(resolve => setTimeout(resolve, RETURN_MS + 100))
  const { store } = server.server.services
  expect(store.all('SELECT id FROM runs WHERE finished_at IS NULL')).toHaveLength(2)
})

it('goes on with what rested only once the machine stays awake, and at once with what the founder says', async () => {
  await server.close()
  server = await startTestServer({ folder, runnerAwakeMs: 60_000 })
  let passed = 0
  const { now } = Date
  vi.spyOn(Date, 'now').mockImplementation(() => now() + passed)
  let mac = await working()
  const sleep = async (seconds: number) => {
    mac.disconnect()
    passed += seconds * 1000
    mac = await connectAs()
    await settled()
    return mac.turns.length
  }
  const outcome = { kind: 'failed', message: 'Asleep.', reason: 'device-gone' } as const
  await client().answerRunnerWork.mutate({ executionId: run, outcome, deviceId: 'mac' })
  for (let moment = 0; moment < 10; moment++) expect(await sleep(3600)).toBe(0)
  const { slug } = (await client().listWorkspaces.query())[0]!
  const said = await client().startMission.mutate({ workspaceSlug: slug, objective: 'Good morning' })
  await until(() => mac.turns.length)
  expect(mac.turns.map(turn => turn.sessionId)).toEqual([said.sessionId])
  const { executionId } = mac.heard.findLast(item => item.kind === 'offer')!
  await client().answerRunnerWork.mutate({ executionId, outcome: { kind: 'completed' } })
  // The line may break while it is awake.
  for (let seconds = 0; seconds < 60; seconds += 15) await sleep(15)
  await until(() => mac.turns.length)
  expect(mac.turns.map(turn => turn.sessionId)).toEqual([sessionId])
})

it('gives no device up while the machine sleeps, but for moments', async () => {
  await server.close()
  server = await startTestServer({ folder, runnerReturnMs: 100 })
  const mac = await working()
  let looks = 0
  const { now } = Date
  vi.spyOn(Date, 'now').mockImplementation(() => now() + 30_000 * ++looks)
  mac.disconnect()
  await new Promise(resolve => setTimeout(resolve, 500))
  expect(await status()).toBe('AwaitingInput')
})

it('gives a device up as soon as the disk takes that', async () => {
  await server.close()
  server = await startTestServer({ folder, runnerReturnMs: RETURN_MS })
  const mac = await working()
  mac.disconnect()
  const write = vi.spyOn(server.server.services.store, 'write').mockImplementationOnce(() => {
    throw new Database.SqliteError('database or disk is full', 'SQLITE_FULL')
  })
  await expect.poll(status).toBe('Failed')
  expect(write.mock.results[0]?.type).toBe('throw')
})

it('gives a turn to one of two devices, and offers it again when the offer got lost', async () => {
  const deaf = await connectAs({ claims: false })
  const { slug } = (await client().listWorkspaces.query())[0]!
  ;({ sessionId } = await client().startMission.mutate({ workspaceSlug: slug, objective: 'Sell more' }))
  await until(() => deaf.kinds().includes('turn'))
  deaf.disconnect()
  const other = await connectAs({ deviceId: 'other' })
  await until(() => other.turns.length)
  const { executionId } = other.heard.at(-1) as { executionId: string }
  const claim = (deviceId: string) => client().claimRunnerWork.mutate({ executionId, deviceId })
  await expect(claim('mac')).rejects.toThrow('no longer waits')
  expect((await claim('other')).turn).toMatchObject({ sessionId })
})

it('goes on with a conversation on the device that remembers it', async () => {
  const mac = await working()
  const entries = [{ kind: 'session', session: 'tool-session' }] as const
  await client().reportRunnerTurn.mutate({ executionId: run, entries: [...entries] })
  const other = await connectAs({ deviceId: 'other' })
  const next = async (device: Device, content: string) => {
    await client().answerRunnerWork.mutate({
      executionId: (await client().getMission.query({ sessionId })).run!.id,
      outcome: { kind: 'completed' },
    })
    const before = device.turns.length
    await client().steerMission.mutate({ sessionId, content })
    await until(() => device.turns.length > before)
    return device.turns.at(-1)!.resume
  }
  expect(await next(mac, 'Go on')).toBe('tool-session')
  mac.disconnect()
  await until(async () => (await client().getNativeRuntimes.query()).executionDevice?.name === 'other')
  await settled()
  expect(await next(other, 'Go on here')).toBeNull()
})

it('asks before it goes on in the cloud with what began on the founder’s Mac', async () => {
  const mac = await working()
  const session = { kind: 'session', session: 'tool-session' } as const
  await client().reportRunnerTurn.mutate({ executionId: run, entries: [session] })
  await client().answerRunnerWork.mutate({ executionId: run, outcome: { kind: 'completed' } })
  const cloud = await connectAs({ deviceId: 'cloud', kind: 'cloud' })
  const say = () => client().steerMission.mutate({ sessionId, content: 'Go on' })
  await say()
  await until(() => mac.turns.length === 2)
  await client().stopMission.mutate({ sessionId })

  mac.disconnect()
  await until(async () => (await client().getNativeRuntimes.query()).executionDevice?.kind === 'cloud')
  await expect(say()).rejects.toMatchObject({ data: { reason: 'SESSION_CAN_CONTINUE_IN_CLOUD' } })
  await client().switchSessionDevice.mutate({ sessionId, device: 'cloud' })
  await say()
  await until(() => cloud.turns.length)
  expect(cloud.turns[0]!.resume).toBeNull()
})

it('goes on with a Build that has changes where they lie, or elsewhere once the founder says so', async () => {
  await server.close()
  server = await startTestServer({ folder, runnerGraceMs: 300, ...PATIENT })
  const mac = await connectAs()
  const { slug: workspaceSlug } = (await client().listWorkspaces.query())[0]!
  const { store } = server.server.services
  ;({ sessionId } = await client().startBuildSession.mutate({ workspaceSlug, objective: 'Add a price' }))
  const endTurn = async (device: Device, diff: string) => {
    await until(() => device.turns.length)
    const executionId = store.get<{ id: string }>('SELECT id FROM runs WHERE finished_at IS NULL')!.id
    await client().reportRunnerTurn.mutate({
      executionId,
      entries: [
        { kind: 'session', session: 'tool-session' },
        { kind: 'diff', diff },
      ],
    })
    await client().answerRunnerWork.mutate({ executionId, outcome: { kind: 'completed' } })
  }
  await endTurn(mac, '+12 €')
  mac.disconnect()
  const other = await connectAs({ deviceId: 'other' })
  await until(async () => (await client().getNativeRuntimes.query()).executionDevice?.name === 'other')
  const build = () => client().getBuildSession.query({ sessionId })

  // A turn that begins by itself asks nobody.
  store.write(touch => speak(store, touch, sessionId, { userId: null, content: 'The plan changed.' }))
  await expect
    .poll(async () => (await build()).runFailure?.message)
    .toMatch(/was closed on the machine that works/)
  expect([other.turns, (await build()).diff]).toEqual([[], '+12 €'])

  const say = () => client().steerMission.mutate({ sessionId, content: 'Go on' })
  await expect(say()).rejects.toMatchObject({
    message: expect.stringMatching(/lies on another computer.*Continue on this one without it\?$/),
    data: { reason: 'SESSION_CAN_CONTINUE_ON_MAC' },
  })
  await client().switchSessionDevice.mutate({ sessionId, device: 'desktop' })
  await say()
  await endTurn(other, '+13 €')
  expect(other.turns[0]!.resume).toBeNull()

  // From now on it belongs there.
  const back = await connectAs()
  await say()
  await until(() => other.turns.length === 2)
  expect(back.turns).toEqual([])
})

it('shows what a stopped Build left in its folder, until the next turn tells of it', async () => {
  const device = await connectAs()
  const { slug: workspaceSlug } = (await client().listWorkspaces.query())[0]!
  ;({ sessionId } = await client().startBuildSession.mutate({ workspaceSlug, objective: 'Add a price' }))
  await until(() => device.turns.length)
  const { store } = server.server.services
  const { id: executionId } = store.get<{ id: string }>('SELECT id FROM runs')!
  const tell = (diff: string) =>
    client().reportRunnerTurn.mutate({ executionId, entries: [{ kind: 'diff', diff }] })
  const shown = async () => (await client().getBuildSession.query({ sessionId })).diff
  await client().stopMission.mutate({ sessionId })
  await tell('+12 €')
  expect(await shown()).toBe('+12 €')
  await client().steerMission.mutate({ sessionId, content: 'Go on' })
  await until(() => device.turns.length === 2)
  await tell('+13 €')
  expect(await shown()).toBe('+12 €')
})

it('looks again for an agent tool that was missing', async () => {
  await server.close()
  let now = new Date()
  server = await startTestServer({ folder, now: () => now })
  const device = client()
  const probes = { claude: { state: 'missing', detail: 'Install it.' } }
  device.onRunnerWork.subscribe(
    { deviceId: 'mac', name: 'Mac', appVersion: '0.1.0', capabilities: ['agent'], probes },
    {
      onData(item) {
        if (item.kind !== 'probes') return
        const result = { claude: { state: 'ready', detail: 'Ready.' } }
        const outcome = { kind: 'completed' as const, result }
        void device.answerRunnerWork.mutate({ executionId: item.executionId, outcome })
      },
    },
  )
  const runtimes = () => client().getNativeRuntimes.query()
  await until(async () => (await runtimes()).availability === 'online')
  expect(await runtimes()).toMatchObject({ claude: false, default: null })
  now = new Date(now.getTime() + 60_000)
  expect(await runtimes()).toMatchObject({ claude: true, default: { engine: 'claude' } })
})

it('waits for a device that is only just signing on before it says that there is none', async () => {
  await server.close()
  server = await startTestServer({ folder, runnerGraceMs: 20_000 })
  const told = client().getNativeRuntimes.query()
  await settled()
  await connectAs()
  expect((await told).availability).toBe('online')
})

it('tells the device that draws a design now, though the one before it is back with the same', async () => {
  const mac = await working()
  const design = async () => {
    const { links } = await client().getMission.query({ sessionId })
    return links.find(({ kind }) => kind === 'design_request')
  }
  const isDrawn = () => until(async () => (await design())?.metadata.status === 'running')
  const input = { title: 'Board', prompt: 'Calm' }
  await client().callRunnerTool.mutate({ executionId: run, callId: 'c', name: 'request_design', input })
  await isDrawn()
  const { ref: jobId } = (await design())!
  mac.disconnect()
  const lost = { executionId: jobId, outcome: { kind: 'failed', message: 'Asleep.' } } as const
  await client().answerRunnerWork.mutate(lost)
  const air = await connectAs({ deviceId: 'air' })
  await client().retryInitiativeDesign.mutate({ jobId })
  await isDrawn()
  const back = await connectAs({ running: [run, jobId] })
  await until(() => back.kinds().includes('cancel'))
  await client().answerRunnerWork.mutate({ ...lost, deviceId: 'mac' })
  expect((await design())?.metadata.status).toBe('running')
  await client().closeMission.mutate({ sessionId })
  await until(() => air.kinds().includes('cancel'))
})
