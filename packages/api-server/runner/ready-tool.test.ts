// Work that begins by itself, for a founder with one agent tool alone.
import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { filmBrief } from '../testing/film-brief.ts'
import { connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'

let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>
let device: Awaited<ReturnType<typeof connectDevice>>
beforeEach(async () => {
  server = await startTestServer()
  founder = await server.founder('ada@example.com')
  device = await connectDevice(founder.client, { tools: ['codex'] })
})
afterEach(() => server.close())

const client = () => founder.client
const slug = () => ({ workspaceSlug: founder.workspaceSlug })
it.each<[string, 'claude' | 'codex', () => Promise<unknown>]>([
  [
    'a film',
    'codex',
    async () => {
      const requestKey = randomUUID()
      const { runId } = await client().createCreativeRun.mutate({ ...slug(), brief: filmBrief, requestKey })
      await client().resumeCreativeRun.mutate({ ...slug(), runId, expectedRevision: 0 })
    },
  ],
  [
    'a built-in agent',
    'codex',
    async () => {
      const { automations } = await client().listAutomations.query(slug())
      await client().runAutomation.mutate({ ...slug(), id: automations[0]!.id })
    },
  ],
  [
    'a built-in agent for which Claude was chosen',
    'claude',
    async () => {
      const { automations } = await client().listAutomations.query(slug())
      const { id, config, revision: expectedRevision } = automations[0]!
      const saved = { id, config, expectedRevision, enabled: true }
      await client().saveAutomation.mutate({ ...slug(), ...saved, toolChosen: true })
      await client().runAutomation.mutate({ ...slug(), id })
    },
  ],
  ['a Build', 'codex', () => client().startBuildSession.mutate({ ...slug(), objective: 'Paint it' })],
  [
    'what Claude was chosen for',
    'claude',
    () => client().startBuildSession.mutate({ ...slug(), objective: 'Paint it', engine: 'claude' }),
  ],
])('gives %s to %s', async (_, engine, begin) => {
  await begin()
  await until(() => device.turns.length)
  expect(device.turns[0]).toMatchObject({
    engine,
    model: expect.stringMatching(engine === 'codex' ? /^gpt/ : /^claude/),
  })
})
