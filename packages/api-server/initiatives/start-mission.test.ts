import { afterAll, beforeAll, expect, it } from 'vitest'
import { createArtifact } from '../artifacts/save-artifact.ts'
import { addLink } from '../conversations/links.ts'
import { openConversation } from '../conversations/open-conversation.ts'
import { type Caller, caller } from '../testing/fill-workspace.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'
import { HANDOFF } from './discussion-handoff.ts'

let server: TestServer
let founder: Caller
let workspace: { id: string; slug: string }
beforeAll(async () => {
  server = await startTestServer()
  founder = caller(server.server.services, 'ada@example.com')
  workspace = await founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
})
afterAll(() => server.close())

const save = (type: string, content: string) => {
  const { store } = server.server.services
  return store.write(touch =>
    createArtifact(store, touch, workspace.id, { title: type, type, content, source: 'agent' }),
  )
}

it('starts one initiative from a brief, and only from the version that was read', async () => {
  const { store } = server.server.services
  const workspaceSlug = workspace.slug
  const brief = save('document', 'Raise the price.')
  const discussionId = store.write(touch =>
    openConversation(store, touch, {
      workspaceId: workspace.id,
      userId: null,
      objective: 'Price?',
      kind: 'discussion',
    }),
  )
  store.write(() =>
    addLink(
      store,
      { id: discussionId, workspace_id: workspace.id },
      { kind: HANDOFF, ref: brief.artifactId },
    ),
  )
  const read = await founder.getDiscussionHandoff({ workspaceSlug, handoffArtifactId: brief.artifactId })
  expect(read).toEqual({
    content: 'Raise the price.',
    sourceDiscussionId: discussionId,
    sourceVersionId: brief.versionId,
  })
  const start = () =>
    founder.startMission({
      workspaceSlug,
      objective: read.content,
      discussionHandoffId: brief.artifactId,
      discussionHandoffVersionId: read.sourceVersionId,
      discussionRequestId: 'once',
    })
  const { sessionId } = await start()
  expect(await start()).toEqual({ sessionId })
  expect((await founder.getMission({ sessionId })).links).toMatchObject([
    { kind: HANDOFF, ref: brief.artifactId },
  ])

  await founder.updateArtifact({ artifactId: brief.artifactId, content: 'Lower it.', tags: [] })
  const late = { discussionHandoffId: brief.artifactId, discussionHandoffVersionId: read.sourceVersionId }
  await expect(founder.startMission({ workspaceSlug, objective: 'x', ...late })).rejects.toThrow(
    /^This brief changed/,
  )
})

it('keeps the measurements that an initiative starts from', async () => {
  const workspaceSlug = workspace.slug
  const period = { start: '2026-01-05', end: '2026-01-12', timezone: 'UTC' }
  const taken = {
    definitions: [{ id: 'm', label: 'Bookings' }],
    source: { label: 'Books' },
    query: { period },
  }
  const { artifactId } = save('business_measurement', JSON.stringify(taken))
  expect(await founder.getInsightSnapshot({ workspaceSlug, snapshotId: artifactId })).toEqual({
    ...taken,
    id: artifactId,
  })
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'Why?',
    measurementSnapshotId: artifactId,
  })
  expect((await founder.getMission({ sessionId })).artifacts).toMatchObject([{ id: artifactId }])
  const note = save('document', 'x')
  await expect(founder.getInsightSnapshot({ workspaceSlug, snapshotId: note.artifactId })).rejects.toThrow(
    'This measurement was not found.',
  )
})

it('is marked released once, while it waits for that', async () => {
  const { store } = server.server.services
  const { sessionId: missionId } = await founder.startMission({
    workspaceSlug: workspace.slug,
    objective: 'x',
  })
  await expect(founder.markInitiativeReleased({ missionId })).rejects.toThrow(/not waiting/)
  store.write(() => store.run(`UPDATE conversations SET stage = 'Verifying' WHERE id = ?`, missionId))
  await founder.markInitiativeReleased({ missionId })
  expect(await founder.getMission({ sessionId: missionId })).toMatchObject({ stage: 'RollingOut' })
  await expect(founder.markInitiativeReleased({ missionId })).rejects.toThrow(/not waiting/)
})
