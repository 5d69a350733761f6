import { insightQuery } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createArtifact } from '../artifacts/save-artifact.ts'
import { conversationById } from '../conversations/conversation.ts'
import { addLink } from '../conversations/links.ts'
import { openConversation } from '../conversations/open-conversation.ts'
import { saveSnapshot } from '../insights/insight-snapshot.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { givenTo } from '../turns/given/given.ts'
import { HANDOFF } from './discussion-handoff.ts'

let at: FounderAtWork
beforeAll(async () => {
  at = await founderAtWork()
})
afterAll(() => at.close())

const save = (type: string, content: string) => {
  const { store } = at.services
  return store.write(touch =>
    createArtifact(store, touch, at.workspace.id, { title: type, type, content, source: 'agent' }),
  )
}

it('starts one initiative from a brief, and only from the version that was read', async () => {
  const { store } = at.services
  const workspaceSlug = at.workspaceSlug
  const brief = save('document', 'Raise the price.')
  const discussionId = store.write(touch =>
    openConversation(store, touch, {
      workspaceId: at.workspace.id,
      userId: null,
      objective: 'Price?',
      kind: 'discussion',
    }),
  )
  store.write(() =>
    addLink(
      store,
      { id: discussionId, workspace_id: at.workspace.id },
      { kind: HANDOFF, ref: brief.artifactId },
    ),
  )
  const read = await at.founder.getDiscussionHandoff({ workspaceSlug, handoffArtifactId: brief.artifactId })
  expect(read).toEqual({
    content: 'Raise the price.',
    sourceDiscussionId: discussionId,
    sourceVersionId: brief.versionId,
  })
  const start = () =>
    at.founder.startMission({
      workspaceSlug,
      objective: read.content,
      discussionHandoffId: brief.artifactId,
      discussionHandoffVersionId: read.sourceVersionId,
      discussionRequestId: 'once',
    })
  const { sessionId } = await start()
  expect(await start()).toEqual({ sessionId })
  expect((await at.founder.getMission({ sessionId })).links).toMatchObject([
    { kind: HANDOFF, ref: brief.artifactId },
  ])
  // The discussion's agent, asked how it goes, knows that it began.
  const { situation } = givenTo(store, conversationById(store, discussionId))
  expect(situation).toContain('\n- document: Discovering')

  await at.founder.updateArtifact({ artifactId: brief.artifactId, content: 'Lower it.', tags: [] })
  const late = { discussionHandoffId: brief.artifactId, discussionHandoffVersionId: read.sourceVersionId }
  await expect(at.founder.startMission({ workspaceSlug, objective: 'x', ...late })).rejects.toThrow(
    /^This brief changed/,
  )
})

it('keeps the measurements that an initiative starts from', async () => {
  const workspaceSlug = at.workspaceSlug
  const { store } = at.services
  const period = { start: '2026-01-05T00:00:00Z', end: '2026-01-12T00:00:00Z', timezone: 'UTC' }
  const query = insightQuery.parse({ metricIds: ['m'], period })
  const taken = {
    definitions: [],
    source: { label: 'Books' },
    query,
    result: { generatedAt: '2026-01-12', readings: [] },
  }
  const { id: artifactId } = store.write(touch => saveSnapshot(store, touch, at.workspace.id, taken))
  expect(await at.founder.getInsightSnapshot({ workspaceSlug, snapshotId: artifactId })).toMatchObject({
    ...taken,
    id: artifactId,
  })
  const { sessionId } = await at.founder.startMission({
    workspaceSlug,
    objective: 'Why?',
    measurementSnapshotId: artifactId,
  })
  expect((await at.founder.getMission({ sessionId })).artifacts).toMatchObject([{ id: artifactId }])
  const note = save('document', 'x')
  await expect(at.founder.getInsightSnapshot({ workspaceSlug, snapshotId: note.artifactId })).rejects.toThrow(
    'This measurement was not found.',
  )
})

it('is marked released once, while it waits for that', async () => {
  const { store } = at.services
  const { sessionId: missionId } = await at.founder.startMission({
    workspaceSlug: at.workspaceSlug,
    objective: 'x',
  })
  await expect(at.founder.markInitiativeReleased({ missionId })).rejects.toThrow(/not waiting/)
  store.write(() => store.run(`UPDATE conversations SET stage = 'Verifying' WHERE id = ?`, missionId))
  await at.agent.ends(missionId)
  await at.founder.markInitiativeReleased({ missionId })
  const { stage, run, events, messages } = await at.founder.getMission({ sessionId: missionId })
  expect(stage).toBe('RollingOut')
  // The agent is told, and the stream shows it once.
  const { turn } = await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  expect(turn?.messages.map(({ content }) => content)).toEqual(['Marked released'])
  expect([...events.map(({ title }) => title), ...messages.map(({ content }) => content)]).toEqual([
    'Marked released',
    'x',
  ])
  await expect(at.founder.markInitiativeReleased({ missionId })).rejects.toThrow(/not waiting/)
})

it('lets a founder begin alone, and tells the first agent what it is about', async () => {
  const { founder, workspaceSlug, services } = at
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'Sell tea',
    withoutAgent: true,
  })
  const alone = await founder.getMission({ sessionId })
  expect(alone).toMatchObject({ run: null, queued: [], messages: [{ content: 'Sell tea' }] })

  await founder.steerMission({ sessionId, content: 'Plan it.' })
  const { run } = await founder.getMission({ sessionId })
  expect(services.store.all('SELECT content FROM messages WHERE run_id = ? ORDER BY rowid', run!.id)).toEqual(
    [{ content: 'Sell tea' }, { content: 'Plan it.' }],
  )
})
