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

it('knows no document that isn’t there', async () => {
  expect(await at.founder.getArtifact({ artifactId: 'none' })).toBeNull()
})
