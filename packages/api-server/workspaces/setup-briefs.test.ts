import { expect, it } from 'vitest'
import { calls, connectSampleDevice, sampleAgent } from '../sample/sample-agent.ts'
import { caller } from '../testing/fill-workspace.ts'
import { startTestServer } from '../testing/test-server.ts'

it('starts one Build from a setup brief, and only from the version that was read', async () => {
  const server = await startTestServer()
  const founder = caller(server.server.services, 'ada@example.com')
  await connectSampleDevice(founder, null)
  const { slug: workspaceSlug } = await founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  const { sessionId: missionId } = await founder.startWorkspaceSetup({ workspaceSlug })
  const brief = { title: 'Read bookings', capability: 'sales', brief: 'Offer them as a tool.' }
  await sampleAgent(founder).reports(missionId, calls('save_setup_brief', brief))
  const read = async () => (await founder.getWorkspaceSetup({ workspaceSlug, conversationId: missionId }))!
  const [given] = (await read()).briefs
  expect(given).toMatchObject(brief)

  const start = (requestId: string) =>
    founder.startWorkspaceSetupBuild({
      workspaceSlug,
      missionId,
      capability: 'sales',
      briefArtifactId: given!.artifactId,
      briefVersionId: given!.versionId,
      workingDirectory: '/code',
      engine: 'claude',
      model: 'claude-opus-5-5',
      requestId,
    })
  const { sessionId } = await start('one')
  expect(await start('one')).toEqual({ sessionId })
  expect((await read()).builds).toMatchObject([{ id: sessionId, title: 'Read bookings', status: 'Active' }])
  expect((await founder.getBuildSession({ sessionId })).objective).toBe(brief.brief)

  await founder.updateArtifact({ artifactId: given!.artifactId, content: 'Other', tags: [] })
  await expect(start('two')).rejects.toThrow(/^This brief changed/)
  await server.close()
})
