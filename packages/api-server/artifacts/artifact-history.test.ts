import { afterAll, beforeAll, expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

let at: FounderAtWork
beforeAll(async () => {
  at = await founderAtWork()
})
afterAll(() => at.close())

it('keeps every version of a document with who saved it and why', async () => {
  const { sessionId } = await at.founder.startMission({ workspaceSlug: at.workspaceSlug, objective: 'Plan' })
  const write = async (input: Record<string, unknown>) => {
    const [saved] = await at.agent.reports(sessionId, calls('save_document', { title: 'Plan', ...input }))
    return saved as { artifactId: string; versionId: string }
  }
  const { artifactId } = await write({ content: 'one' })
  const second = await write({ artifactId, content: 'two', reason: 'The marinas answered.' })
  await at.founder.updateArtifact({ artifactId, content: 'three', tags: [] })

  expect(await at.founder.getArtifact({ artifactId })).toMatchObject({ title: 'Plan', content: 'three' })
  expect(await at.founder.listArtifactVersions({ artifactId })).toMatchObject([
    { source: 'user_edit', reason: null },
    { id: second.versionId, source: 'agent_run', reason: 'The marinas answered.' },
    { source: 'initial' },
  ])
  expect(await at.founder.getArtifactVersion({ versionId: second.versionId })).toMatchObject({
    previousContent: 'one',
    newContent: 'two',
  })
  const first = (await at.founder.listArtifactVersions({ artifactId })).at(-1)!
  expect(await at.founder.getArtifactVersion({ versionId: first.id })).toMatchObject({ previousContent: '' })
})

it('lets nobody rewrite a measurement', async () => {
  const { founder, agent, workspaceSlug } = at
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Weigh' })
  const reading = { observedAt: '2026-03-01T08:00:00Z', value: 12, source: 'Bank' }
  const revenue = { label: 'Revenue', description: '', goodDirection: 'up', aggregation: 'snapshot' }
  const [{ metricId }] = (await agent.reports(
    sessionId,
    calls('record_reading', { ...reading, metric: { ...revenue, format: 'count' } }),
  )) as [{ metricId: string }]
  const period = { start: '2026-03-01T00:00:00Z', end: '2026-03-02T00:00:00Z', timezone: 'UTC' }
  const query = { metricIds: [metricId], period }
  const { id: artifactId } = await founder.refreshInsights({ workspaceSlug, query, group: 'All' })
  await expect(
    agent.reports(sessionId, calls('save_document', { artifactId, title: 'x', content: '{}' })),
  ).rejects.toThrow('not found')
  await expect(founder.updateArtifact({ artifactId, content: 'x', tags: [] })).rejects.toThrow('not found')
  expect((await founder.getInsights({ workspaceSlug })).snapshot?.result.readings[0]?.value).toBe(12)
})

it('knows no document that isn’t there', async () => {
  expect(await at.founder.getArtifact({ artifactId: 'none' })).toBeNull()
})
