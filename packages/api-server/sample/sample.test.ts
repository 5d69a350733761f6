import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { createApiServer } from '../create-api-server.ts'
import { caller } from '../testing/fill-workspace.ts'
import { startTestServer } from '../testing/test-server.ts'
import { attendSample } from './attend-sample.ts'
import { createSample } from './create-sample.ts'
import { sampleClock } from './sample-clock.ts'
import { SAMPLE_FOUNDER } from './sample-founder.ts'

it('makes a company with something to look at on every screen, once', async () => {
  const clock = sampleClock()
  const { server, close } = await startTestServer({
    now: () => clock.now(),
    runnerGraceMs: 60_000,
    // Nothing else may write meanwhile.
    async prepare(services) {
      await createSample(services, clock)
      await createSample(services, clock)
    },
  })
  try {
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
    const scheduled = async () =>
      (await founder.listSocialPosts({ workspaceSlug })).posts.find(({ status }) => status === 'scheduled')
    const next = (await scheduled())!
    await founder.cancelSocialPost({ workspaceSlug, postId: next.id, expectedRevision: next.revision })
    expect((await scheduled())?.id).not.toBe(next.id)
  } finally {
    await close()
  }
})

it('goes on holding its work under way, until the founder answers', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvane-sample-'))
  const clock = sampleClock()
  const open = () =>
    createApiServer({ folder, now: clock.now, runnerGraceMs: 20, runnerReturnMs: 50, mailer: () => {} })
  /** The questions that still wait once an absent device would have been given up. */
  const waiting = async ({ services }: ReturnType<typeof open>) => {
    await new Promise(resolve => setTimeout(resolve, 300))
    const founder = caller(services, SAMPLE_FOUNDER)
    const { slug: workspaceSlug } = (await founder.listWorkspaces())[0]!
    const queue = await founder.listDecisionQueue({ workspaceSlug })
    return { founder, prompts: queue.flatMap(row => (row.kind === 'prompt' ? row.prompt : [])) }
  }
  try {
    const first = open()
    await createSample(first.services, clock)
    await first.listen()
    expect((await waiting(first)).prompts).toHaveLength(3)
    await first.close()

    const next = open()
    await attendSample(next.services)
    await next.listen()
    const { founder, prompts } = await waiting(next)
    expect(prompts).toHaveLength(3)
    const [question, ...permissions] = prompts.toSorted((one, other) => (one.kind < other.kind ? 1 : -1))
    for (const { id } of permissions) await founder.answerRunPrompt({ id, decision: 'allow' })
    const build = () => founder.getBuildSession({ sessionId: permissions[0]!.build!.id })
    await expect.poll(async () => (await build()).runStatus).toBe('Completed')
    const sessionId = question!.missionId!
    const runId = async () => (await founder.getMission({ sessionId })).run!.id
    const asking = await runId()
    await founder.steerMission({ sessionId, content: 'Yes, ask for it later' })
    // An agent of their own is to go on.
    await expect.poll(runId).not.toBe(asking)
    await next.close()
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
})
