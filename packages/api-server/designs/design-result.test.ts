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

async function designed(handoff: Record<string, unknown>) {
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'x' })
  const [{ jobId }] = (await sampleAgent(founder).reports(
    sessionId,
    calls('request_design', { title: 'Board', prompt: 'x' }),
  )) as [{ jobId: string }]
  await founder.claimRunnerWork({ executionId: jobId, deviceId: 'sample' })
  await founder.deliverRunnerDesign({
    jobId,
    executionId: jobId,
    result: { success: true, projectId: 'set-1', summary: 'x', handoff: { checkpoint: 2, ...handoff } },
  })
  return { workspaceSlug, jobId }
}

const webp = (screenId: string, dataBase64: string) => ({ screenId, mimeType: 'image/webp', dataBase64 })

it('shows the rendered screens in their order, dark ones where there are any', async () => {
  const design = await designed({
    screens: [
      { id: 'b', name: 'Second', width: 390, height: 844 },
      { id: 'a', name: 'First' },
      { id: 'c', name: 'Never rendered' },
    ],
    screenshots: [webp('a', 'AA'), webp('b', 'BB')],
    screenshotsDark: [webp('b', 'DD')],
  })
  expect(await founder.getInitiativeDesignScreens(design)).toEqual([
    { id: 'b', name: 'Second', image: 'BB', imageDark: 'DD', width: 390, height: 844 },
    { id: 'a', name: 'First', image: 'AA', imageDark: null, width: null, height: null },
  ])
})

it('gives the studio the source without the pictures, and shows nothing of a hand-off without any', async () => {
  const source = { projectId: 'set-1', files: { 'a.tsx': { sha256: 'x' } }, sourceBundle: '{}', screens: [] }
  const design = await designed({ ...source, screenshots: 'none' })
  expect(await founder.getInitiativeDesignScreens(design)).toEqual([])
  expect(await founder.getInitiativeDesignSource(design)).toEqual({
    ...source,
    checkpoint: 2,
    title: 'Board',
  })
})

it('lists the newest design first on the board', async () => {
  const [row] = await founder.listMissionBoard({ workspaceSlug })
  expect(row?.designJobs).toMatchObject([{ title: 'Board', status: 'review', summary: 'x' }])
})

it('lists the newest result of each initiative', async () => {
  const { jobId } = await designed({})
  const designs = await founder.listWorkspaceDesigns({ workspaceSlug })
  expect(designs).toHaveLength(3)
  expect(designs[0]).toEqual({ jobId, title: 'Board', projectId: 'set-1', checkpoint: 2 })
})
