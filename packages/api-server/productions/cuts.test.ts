import { afterAll, beforeAll, expect, it } from 'vitest'
import { harbourMedia } from '../sample/harbour-clips.ts'
import { keepSampleFile } from '../sample/keep-media.ts'
import { calls } from '../sample/sample-agent.ts'
import { caller } from '../testing/fill-workspace.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { until } from '../testing/test-server.ts'

let work: FounderAtWork
let filmId: string
beforeAll(async () => {
  work = await founderAtWork({ runnerReturnMs: 20 })
  const { founder, workspaceSlug } = work
  filmId = (
    await founder.uploadMedia({ workspaceSlug, title: 'Dawn', storageKey: await film(), mimeType: '' })
  ).id
})
afterAll(() => work.close())

async function film() {
  const [clip] = await harbourMedia()
  return (await keepSampleFile(work.services.store, work.workspace.id, clip!.bytes)).key
}

/** A run whose cut was ordered and waits. */
async function ordered() {
  const { founder, agent, workspaceSlug } = work
  const { runId } = await founder.createCreativeRun({
    workspaceSlug,
    requestKey: crypto.randomUUID(),
    brief: {
      version: 1,
      revision: 0,
      title: 'Opening day',
      audience: 'Boaters',
      message: 'Come back.',
      callToAction: '',
      topic: '',
      durationSeconds: 4,
      criteria: [{ id: 'said', description: 'It invites.', blocking: true, evidenceKind: 'script' }],
      referenceMediaIds: [],
      referenceHashes: {},
      companySourceVersionIds: [],
      candidateProjectIds: [],
    },
  })
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: 0 })
  const scenes = [{ title: 'Dawn', prompt: 'Boats', durationSeconds: 4, selectedMediaId: filmId }]
  const [saved] = await agent.reports(
    runId,
    calls('save_candidate', { title: 'Spring', script: 'Come back.', scenes }),
  )
  const { projectId } = saved as { projectId: string }
  const findings = [{ criterionId: 'said', verdict: 'pass', note: 'It does.' }]
  const [, cut] = await agent.reports(
    runId,
    calls('review_video', { projectId, stage: 'footage', findings }),
    calls('render_cut', { projectId }),
  )
  await agent.ends(runId)
  const { renderId } = cut as { renderId: string }
  const run = async () => (await founder.getCreativeRun({ workspaceSlug, runId }))!
  return { runId, renderId, run, status: async () => (await run()).renders[0]!.status }
}

/** Takes the cut up on a device of its own, which then leaves. */
async function takenAndLost(renderId: string, deviceId: string) {
  const { founder } = work
  const leave = new AbortController()
  const device = caller(work.services, 'ada@example.com', leave.signal)
  const items = (
    await device.onRunnerWork({ deviceId, name: deviceId, appVersion: '0.1.0', capabilities: ['video'] })
  )[Symbol.asyncIterator]()
  await items.next()
  const heard = items.next()
  const { cut } = await founder.claimRunnerWork({ executionId: renderId, deviceId })
  leave.abort()
  await heard.catch(() => {})
  while (!(await items.next()).done);
  return cut
}

it('a cut goes to one device, and a lost one gives it back, but not for ever', async () => {
  const { founder, agent } = work
  const { runId, renderId, run, status } = await ordered()
  expect(await run()).toMatchObject({ state: 'rendering', nextAction: expect.stringContaining('waits') })
  expect(await takenAndLost(renderId, 'one')).toMatchObject({ title: 'Spring' })
  await expect(founder.claimRunnerWork({ executionId: renderId, deviceId: 'two' })).rejects.toThrow(
    'no longer waits',
  )
  await until(async () => (await status()) === 'queued', 'the cut to be given back')
  for (const deviceId of ['two', 'three']) {
    await takenAndLost(renderId, deviceId)
    await until(async () => (await status()) !== 'running', 'the device to be given up')
  }
  expect(await run()).toMatchObject({
    state: 'reviewing',
    lastError: 'The device stopped each time during this cut.',
  })
  await agent.ends(runId)
  await expect(agent.renders(renderId, await film())).rejects.toThrow('no longer waits')
})

it('a film that comes late counts, one that comes twice enters the library once, and none is waited for again', async () => {
  const { agent, founder, workspaceSlug } = work
  const { run, runId, renderId, status } = await ordered()
  await takenAndLost(renderId, 'late')
  await until(async () => (await status()) === 'queued', 'the cut to be given back')
  const films = async () => (await founder.listCreativeLibrary({ workspaceSlug })).assets.length
  const before = await films()
  const delivery = { executionId: renderId, storageKey: await film() }
  await founder.deliverRunnerCut(delivery)
  await founder.deliverRunnerCut(delivery)
  expect([await status(), await films()]).toEqual(['ready', before + 1])

  const { candidates, renders } = await run()
  expect(await agent.reports(runId, calls('render_cut', { projectId: candidates[0]!.id }))).toEqual([
    { renderId, status: expect.stringContaining(`in the library as ${renders[0]!.mediaId} already`) },
  ])
})

it('a film is found in the library by the name that the founder gave its production', async () => {
  const { runId, renderId, run } = await ordered()
  await work.agent.renders(renderId, await film())
  const { mediaId } = (await run()).renders[0]!
  const [found] = await work.agent.reports(runId, calls('read_assets', { search: 'opening day' }))
  expect(found).toMatchObject({ assets: expect.arrayContaining([expect.objectContaining({ mediaId })]) })
})

it('a version that the founder changes is rendered anew, though another one is finished', async () => {
  const { founder, agent, workspaceSlug } = work
  const { runId, renderId, run } = await ordered()
  const findings = [{ criterionId: 'said', verdict: 'pass', note: 'It does.' }]
  const review = (projectId: string, stage: string) => calls('review_video', { projectId, stage, findings })
  const order = async (projectId: string) => {
    const [, cut] = await agent.reports(
      runId,
      review(projectId, 'footage'),
      calls('render_cut', { projectId }),
    )
    await agent.ends(runId)
    await agent.renders((cut as { renderId: string }).renderId, await film())
    await agent.reports(runId, review(projectId, 'final'))
    await agent.ends(runId)
  }
  const { id, document } = (await run()).candidates[0]!
  await agent.renders(renderId, await film())
  const scenes = [{ title: 'Dusk', prompt: 'Boats', durationSeconds: 4, selectedMediaId: filmId }]
  const [, other] = await agent.reports(
    runId,
    review(id, 'final'),
    calls('save_candidate', { title: 'Autumn', script: 'Stay.', scenes }),
  )
  await order((other as { projectId: string }).projectId)
  expect((await run()).state).toBe('ready')

  const edited = { ...document, script: 'Come back in May.' }
  await founder.saveVideoProject({ workspaceSlug, projectId: id, expectedRevision: 1, document: edited })
  const { state, nextAction, revision } = await run()
  expect([state, nextAction]).toEqual(['needs_attention', expect.stringContaining('“Resume production”')])
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: revision })
  await order(id)
  expect((await run()).state).toBe('ready')
})

it('a cut that ends while its run is paused waits with its news', async () => {
  const { founder, agent, workspaceSlug } = work
  const { runId, renderId, run } = await ordered()
  const { revision } = await run()
  await founder.stopCreativeRun({ workspaceSlug, runId, expectedRevision: revision })
  await agent.renders(renderId, await film())
  expect(await run()).toMatchObject({ state: 'paused', renders: [{ status: 'ready' }] })
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: revision + 1 })
  const { run: turn } = (await founder.getMission({ sessionId: runId }))!
  const { turn: given } = await founder.claimRunnerWork({ executionId: turn!.id, deviceId: 'sample' })
  expect(given!.messages.map(({ content }) => content)).toEqual([
    expect.stringMatching(/^Cut rendered/),
    'Go on from where the work stands now.',
  ])
})
