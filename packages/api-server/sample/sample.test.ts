import { expect, it } from 'vitest'
import { caller } from '../testing/fill-workspace.ts'
import { startTestServer } from '../testing/test-server.ts'
import { createSample, SAMPLE_FOUNDER } from './create-sample.ts'
import { sampleClock } from './sample-clock.ts'

it('makes a company with something to look at on every screen, once', async () => {
  const clock = sampleClock()
  const { server, close } = await startTestServer({ now: () => clock.now(), runnerGraceMs: 60_000 })
  try {
    await createSample(server.services, clock)
    await createSample(server.services, clock)
    const founder = caller(server.services, SAMPLE_FOUNDER)
    const workspaces = await founder.listWorkspaces()
    expect(workspaces.map(workspace => workspace.name)).toContain('Tidewater')
    const { slug: workspaceSlug } = workspaces[0]!
    const board = await founder.listMissionBoard({ workspaceSlug })
    expect(new Set(board.map(row => row.surface)).size).toBe(4)
    expect((await founder.listBuildSessions({ workspaceSlug, completed: false })).length).toBeGreaterThan(2)
    const news = await founder.listNotifications({ workspaceId: workspaces[0]!.id })
    const times = news.items.map(item => item.createdAt)
    expect(times).toEqual([...times].sort().reverse())
    const queue = await founder.listDecisionQueue({ workspaceSlug })
    expect(new Set(queue.map(row => row.kind))).toEqual(new Set(['prompt', 'action', 'design']))
    const { observations } = await founder.listObservations({ workspaceSlug, attention: true })
    expect(observations.map(one => one.config.name)).toEqual([
      'Do boaters pay before they arrive?',
      'Where do boaters give up?',
    ])
    const refunds = observations[0]!.latestCheck!.criteria.at(-1)
    expect(refunds?.status, 'what the finding says must be what was read').toBe('not_met')
    const { supportReviews } = await founder.listAutomations({ workspaceSlug })
    expect(supportReviews.map(review => review.title)).toContain('Refund for a stay that I only moved')
    expect(await founder.listLatestReadings({ workspaceSlug })).toHaveLength(5)
    expect(await founder.listBriefs({ workspaceSlug })).toHaveLength(3)
    const { text } = (await founder.getBrief({ workspaceSlug }))!
    expect(text, 'every link leads somewhere').not.toContain('undefined')
    expect((await founder.listSalesRecords({ workspaceSlug })).leads.length).toBeGreaterThan(5)
  } finally {
    await close()
  }
})
