import { afterAll, beforeAll, expect, it } from 'vitest'
import { calls, connectSampleDevice, sampleAgent } from '../sample/sample-agent.ts'
import { type Caller, caller } from '../testing/fill-workspace.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'

let server: TestServer
let founder: Caller
let workspaceSlug: string
beforeAll(async () => {
  server = await startTestServer()
  founder = caller(server.server.services, 'ada@example.com')
  await connectSampleDevice(founder, null)
  workspaceSlug = (await founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })).slug
})
afterAll(() => server.close())

it('keeps every version of a document with who saved it and why', async () => {
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Plan' })
  const agent = sampleAgent(founder)
  const write = async (input: Record<string, unknown>) => {
    const [saved] = await agent.reports(sessionId, calls('save_document', { title: 'Plan', ...input }))
    return saved as { artifactId: string; versionId: string }
  }
  const { artifactId } = await write({ content: 'one' })
  const second = await write({ artifactId, content: 'two', reason: 'The marinas answered.' })
  await founder.updateArtifact({ artifactId, content: 'three', tags: [] })

  expect(await founder.getArtifact({ artifactId })).toMatchObject({ title: 'Plan', content: 'three' })
  expect(await founder.listArtifactVersions({ artifactId })).toMatchObject([
    { source: 'user_edit', reason: null },
    { id: second.versionId, source: 'agent_run', reason: 'The marinas answered.' },
    { source: 'initial' },
  ])
  expect(await founder.getArtifactVersion({ versionId: second.versionId })).toMatchObject({
    previousContent: 'one',
    newContent: 'two',
  })
  const first = (await founder.listArtifactVersions({ artifactId })).at(-1)!
  expect(await founder.getArtifactVersion({ versionId: first.id })).toMatchObject({ previousContent: '' })
})

it('knows no document that isn’t there', async () => {
  expect(await founder.getArtifact({ artifactId: 'none' })).toBeNull()
})
