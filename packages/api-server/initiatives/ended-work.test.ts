// Work that the founder ends: the device hears of it, and nothing of it comes back.
import { afterEach, beforeEach, expect, it } from 'vitest'
import { measureOf, observationOfMeasures } from '../testing/observation-config.ts'
import { connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'

let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>
let device: Awaited<ReturnType<typeof connectDevice>>

beforeEach(async () => {
  server = await startTestServer()
  founder = await server.founder('ada@example.com')
  device = await connectDevice(founder.client)
})
afterEach(() => server.close())

const client = () => founder.client
const slug = () => ({ workspaceSlug: founder.workspaceSlug })
const inHand = (work: 'turn' | 'design') =>
  device.heard.flatMap(item => (item.kind === 'offer' && item.work === work ? [item.executionId] : []))
const cancelled = () => device.heard.flatMap(item => (item.kind === 'cancel' ? [item.executionId] : []))
const held = async (sessionId: string) => {
  await until(() => device.turns.some(turn => turn.sessionId === sessionId))
  return sessionId
}

const initiative = async () =>
  held((await client().startMission.mutate({ ...slug(), objective: 'Sell more' })).sessionId)

/** An initiative at whose design the device works too. */
async function designing() {
  const sessionId = await initiative()
  const call = { callId: 'c', name: 'request_design', input: { title: 'Board', prompt: 'x' } }
  await client().callRunnerTool.mutate({ executionId: inHand('turn')[0]!, ...call })
  await until(() => inHand('design').length)
  const isRunning = async () =>
    (await client().getMission.query({ sessionId })).links.some(link => link.metadata.status === 'running')
  await until(isRunning)
  return sessionId
}

const ENDINGS: Record<string, () => Promise<unknown>> = {
  'an abandoned initiative': async () => client().closeMission.mutate({ sessionId: await designing() }),
  'a resolved initiative': async () =>
    client().resolveMission.mutate({ sessionId: await designing(), verdict: 'met', summary: 'Sold.' }),
  'a stopped turn': async () => client().stopMission.mutate({ sessionId: await initiative() }),
  'a completed Build': async () => {
    const { sessionId } = await client().startBuildSession.mutate({ ...slug(), objective: 'Paint it' })
    await client().updateBuildSession.mutate({ sessionId: await held(sessionId), completed: true })
  },
  'a deleted workspace': async () => {
    await designing()
    await client().deleteWorkspace.mutate(slug())
  },
  'a restarted intake': async () => {
    const { sessionId } = await client().startWorkspaceSetup.mutate(slug())
    await held(sessionId)
    await client().restartWorkspaceSetup.mutate({ ...slug(), sessionId })
  },
  'a cancelled run of an automation': async () => {
    const { automations } = await client().listAutomations.query(slug())
    const { runId } = await client().runAutomation.mutate({ ...slug(), id: automations[0]!.id })
    await until(() => device.turns.length)
    await client().cancelAutomationRun.mutate({ ...slug(), runId })
  },
}

it.each(Object.entries(ENDINGS))('tells the device to let go of %s', async (_, end) => {
  await end()
  const first = [...inHand('turn').slice(0, 1), ...inHand('design')]
  await until(() => cancelled().length >= first.length)
  expect(cancelled().toSorted()).toEqual(first.toSorted())
})

it('leaves no design under way in a closed initiative', async () => {
  const sessionId = await designing()
  await client().closeMission.mutate({ sessionId })
  const { links } = await client().getMission.query({ sessionId })
  expect(links).toMatchObject([{ metadata: { status: 'failed' } }])
})

it('begins nothing anew for what was still to be said, and takes no late question', async () => {
  const sessionId = await initiative()
  const [executionId] = inHand('turn')
  await client().steerMission.mutate({ sessionId, content: 'Also in Sweden' })
  await client().closeMission.mutate({ sessionId })
  const prompt = { kind: 'prompt', id: 'late', asks: 'question', toolName: 'Ask', input: {} } as const
  const { ended } = await client().reportRunnerTurn.mutate({ executionId: executionId!, entries: [prompt] })
  expect(ended).toBe(true)
  await client().answerRunnerWork.mutate({ executionId: executionId!, outcome: { kind: 'completed' } })
  const { run, pendingPrompts } = await client().getMission.query({ sessionId })
  expect(run).toMatchObject({ id: executionId, status: 'Stopped' })
  expect(pendingPrompts).toEqual([])
  expect(await client().listDecisionQueue.query(slug())).toEqual([])
  expect(inHand('turn')).toEqual([executionId])
})

it('ends the observations of an abandoned initiative with the check that is under way, and no others', async () => {
  const sessionId = await initiative()
  const observe = async (missionId: string | null) => {
    const config = observationOfMeasures([measureOf()], { missionId })
    return (await client().saveObservation.mutate({ ...slug(), config })).id
  }
  const ours = await observe(sessionId)
  const other = await observe(null)
  await client().checkObservation.mutate({ ...slug(), id: ours })
  await until(() => device.turns.length === 2)
  await client().closeMission.mutate({ sessionId })
  const { observations } = await client().listObservations.query(slug())
  const statusOf = (id: string) => observations.find(one => one.id === id)?.config.observation.status
  expect([statusOf(ours), statusOf(other)]).toEqual(['ended', 'active'])
  await until(() => cancelled().length === 2)
  expect(cancelled().toSorted()).toEqual(inHand('turn').toSorted())
})

it('takes a closed initiative up again with whatever the founder says there, commands too', async () => {
  for (const say of [
    (sessionId: string) => client().steerMission.mutate({ sessionId, content: 'Go on' }),
    (sessionId: string) => client().runSessionCommand.mutate({ sessionId, command: '/review' }),
  ]) {
    const sessionId = await initiative()
    await client().closeMission.mutate({ sessionId })
    await say(sessionId)
    expect(await client().getMission.query({ sessionId })).toMatchObject({ stage: 'Reopened' })
  }
})
