import type { CreativeBrief } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest'
import { startClocks } from '../clocks.ts'
import { conversationById } from '../conversations/conversation.ts'
import { dispatchQueued } from '../decisions/execution.ts'
import { finishProduction } from '../sample/finish-production.ts'
import { harbourMedia } from '../sample/harbour-clips.ts'
import { keepSampleFile } from '../sample/keep-media.ts'
import { calls } from '../sample/sample-agent.ts'
import { startFal } from '../testing/fal-stand-in.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { greyPicture } from '../testing/grey-picture.ts'
import { until } from '../testing/test-server.ts'
import { givenTo } from '../turns/given/given.ts'
import type { CreativeRun } from './records.ts'
import { releaseTakes } from './release-takes.ts'
import { type RunFacts, runState } from './run-state.ts'

let fal: Awaited<ReturnType<typeof startFal>>
let work: FounderAtWork
let ahead = 0
const now = () => new Date(Date.now() + ahead)
beforeAll(async () => {
  const [clip] = await harbourMedia()
  fal = await startFal({ film: clip!.bytes })
  work = await founderAtWork({ now, clocks: false, fal: fal.settings })
  await work.founder.saveFalConnection({ workspaceId: work.workspace.id, key: fal.state.key })
})
afterAll(async () => {
  await work.close()
  await fal.close()
})

const brief: CreativeBrief = {
  version: 1,
  revision: 0,
  title: 'The season opens',
  audience: 'Harbour masters',
  message: 'Berths fill themselves.',
  callToAction: '',
  topic: '',
  durationSeconds: 15,
  criteria: [
    { id: 'seen', description: 'A boat is shown.', blocking: true, evidenceKind: 'visual' },
    { id: 'heard', description: 'Waves are heard.', blocking: true, evidenceKind: 'audio' },
  ],
  referenceMediaIds: [],
  referenceHashes: {},
  formatVersionId: null,
  companySourceVersionIds: [],
  candidateProjectIds: [],
}

async function started(missionId?: string) {
  const { founder, workspaceSlug } = work
  const request = { workspaceSlug, brief, missionId, requestKey: crypto.randomUUID() }
  const { runId } = await founder.createCreativeRun(request)
  const run = async () => (await founder.getCreativeRun({ workspaceSlug, runId }))!
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: 0 })
  return { runId, run }
}
async function uploaded(bytes: Uint8Array) {
  const { services, founder, workspace, workspaceSlug } = work
  const { key, mimeType } = await keepSampleFile(services.store, workspace.id, bytes)
  return (await founder.uploadMedia({ workspaceSlug, title: 'Pier', storageKey: key, mimeType })).id
}
const picture = async () => uploaded(await greyPicture())
const film = async () => uploaded((await harbourMedia())[0]!.bytes)

const scene = { title: 'Dawn', prompt: 'A boat leaves.', durationSeconds: 15 }

async function planned(missionId?: string) {
  const { agent } = work
  const { runId, run } = await started(missionId)
  const [{ projectId, scenes }] = (await agent.reports(
    runId,
    calls('save_candidate', { title: 'Dawn', script: 'Off they go.', scenes: [scene] }),
  )) as [{ projectId: string; scenes: { id: string }[] }]
  const take = { projectId, sceneId: scenes[0]!.id, prompt: 'A boat leaves.', durationSeconds: 15 }
  return { runId, run, projectId, sceneId: scenes[0]!.id, take }
}

it('names the way on that its room has when its device went away', async () => {
  const { runId, run } = await started()
  await work.agent.ends(runId, 'This device went to sleep.')
  expect(await run()).toMatchObject({
    lastError: 'This device went to sleep. Resume the production to go on.',
  })
})

it('says where the founder answers what its agent asks', async () => {
  const { founder, agent, workspaceSlug } = work
  const { runId, run } = await started()
  const input = { questions: [{ question: 'Which pier?' }] }
  await agent.reports(runId, { kind: 'prompt', id: 'pier', asks: 'question', toolName: 'Ask', input })
  const { nextAction, revision: expectedRevision } = await run()
  expect(nextAction).toBe('Its agent has a question for you. Answer it under Decisions.')
  await expect(founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision })).rejects.toThrow(
    'under Decisions',
  )
  const [asked] = await founder.listDecisionQueue({ workspaceSlug })
  expect(asked).toMatchObject({ prompt: { room: { route: `/video/runs/${runId}` } } })
  await founder.answerRunPrompt({
    id: asked!.kind === 'prompt' ? asked!.prompt.id : '',
    decision: 'allow',
    answers: { 'Which pier?': 'The old one.' },
  })
  const goesOn = await run()
  expect(goesOn.nextAction).toBe('Its agent is at work.')
  // The button stands there while it works, too.
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: goesOn.revision })
  expect(await run()).toEqual(goesOn)
})

it('has one take waiting once the founder worded it anew, and goes on with that', async () => {
  const { founder, agent, workspaceSlug } = work
  const { runId, run, projectId, take } = await planned()
  await agent.reports(runId, calls('generate_take', take))
  await agent.ends(runId)
  const { generations } = await founder.getVideoProject({ workspaceSlug, projectId })
  const [{ id: insteadOf, request }] = generations as [(typeof generations)[number]]
  const revision = { ...request, prompt: 'A red boat leaves.' }
  const { id } = await founder.proposeMediaGeneration({ workspaceSlug, request: revision, insteadOf })
  expect(await run()).toMatchObject({ state: 'awaiting_approval', pendingActions: [{ id }] })
  await expect(founder.decideAction({ actionId: insteadOf, decision: 'approve' })).rejects.toThrow()
})

it('goes from a brief to an accepted cut, and costs what its parts cost', async () => {
  onTestFinished(startClocks(work.services))
  const { founder, agent, services, workspaceSlug } = work
  const { runId, run, projectId, sceneId, take } = await planned()
  expect((await run()).state).toBe('planning')
  await agent.reports(runId, calls('generate_take', take))
  await agent.ends(runId)
  const waiting = await run()
  expect(waiting.state).toBe('awaiting_approval')
  const [{ id, hash, quote }] = waiting.pendingActions as [(typeof waiting.pendingActions)[number]]
  await founder.decideAction({ actionId: id, decision: 'approve', expectedActionHash: hash })
  expect((await run()).state).toBe('generating')
  fal.state.finish()
  await until(async () => (await run()).state === 'planning', 'the agent to hear of its take')
  expect((await run()).costs).toEqual({
    accountedCents: quote.estimatedCostCents,
    reservedCents: quote.estimatedCostCents,
    actualCents: null,
  })

  const { generations } = await founder.getVideoProject({ workspaceSlug, projectId })
  const findings = [
    { criterionId: 'seen', verdict: 'pass', note: 'At 0:02.' },
    // It can't hear: what it says of sound is left to the founder.
    { criterionId: 'heard', verdict: 'pass', note: 'Surely.' },
  ]
  const mediaId = generations[0]!.mediaId!
  const reviewFootage = calls('review_video', { projectId, stage: 'footage', findings })
  await agent.reports(
    runId,
    calls('save_candidate', {
      projectId,
      title: 'Dawn',
      script: 'Off they go.',
      scenes: [{ ...scene, id: sceneId, selectedMediaId: mediaId }],
    }),
  )
  await expect(agent.reports(runId, reviewFootage)).rejects.toThrow(/Look with look_at_video before/)
  const [look, review] = await agent.reports(runId, calls('look_at_video', { mediaId }), reviewFootage)
  expect(look).toMatchObject({ content: [{ type: 'text' }, { type: 'image', mimeType: 'image/jpeg' }] })
  expect(review).toMatchObject({ decision: 'human_review' })
  await expect(agent.reports(runId, calls('render_cut', { projectId }))).rejects.toThrow(
    /must watch the footage/,
  )
  await agent.ends(runId)

  const open = await run()
  expect(open).toMatchObject({
    state: 'needs_attention',
    nextAction: expect.stringContaining('watching'),
    findings: [{ inspectionReceiptIds: [expect.any(String)] }],
  })
  const confirm = (confirmedCriterionIds: string[]) =>
    founder.confirmCreativeReview({
      workspaceSlug,
      review: open.findings[0]!,
      expectedRunRevision: open.revision,
      confirmedCriterionIds,
    })
  await expect(confirm([])).rejects.toThrow('This must be true first: Waves are heard.')
  await confirm(['heard'])
  // The screen goes on with the revision that it read.
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: open.revision })
  const [{ renderId }] = (await agent.reports(runId, calls('render_cut', { projectId }))) as [
    { renderId: string },
  ]
  await agent.ends(runId)
  expect((await run()).state).toBe('rendering')
  const { key } = await keepSampleFile(services.store, work.workspace.id, fal.state.film)
  await agent.renders(renderId, key)
  const rendered = await run()
  expect(rendered).toMatchObject({ state: 'reviewing', renders: [{ id: renderId, status: 'ready' }] })
  await expect(
    founder.selectCreativeRender({ workspaceSlug, runId, renderId, expectedRevision: rendered.revision }),
  ).rejects.toThrow(/accepted cut/)

  await agent.reports(
    runId,
    calls('look_at_video', { mediaId: rendered.renders[0]!.mediaId }),
    calls('review_video', { projectId, stage: 'final', findings }),
  )
  await agent.ends(runId)
  const final = await run()
  await founder.confirmCreativeReview({
    workspaceSlug,
    review: final.findings.find(({ stage }) => stage === 'final')!,
    expectedRunRevision: final.revision,
    confirmedCriterionIds: ['heard'],
  })
  expect(await run()).toMatchObject({ state: 'ready', selectedRenderId: renderId })
  expect(await founder.listVideoProjects({ workspaceSlug })).toEqual([])
})

async function bounded(dailyLimitCents: number) {
  const { founder, workspaceSlug } = work
  const policy = await founder.getCreativePolicy({ workspaceSlug })
  await founder.setCreativePolicy({
    workspaceSlug,
    expectedRevision: policy.revision,
    policy: { ...policy, mode: 'bounded_task', defaultTaskLimitCents: 1000, dailyLimitCents },
  })
}

/** Two videos of up to $10 together. */
async function allow(runId: string, run: () => Promise<CreativeRun>) {
  const { founder, workspaceSlug } = work
  const allowance = {
    version: 1 as const,
    scope: 'run' as const,
    subjectId: runId,
    subjectVersionId: (await run()).briefVersionId,
    maxCostCents: 1000,
    maxAttempts: 2,
    allowedModels: ['seedance-2.5'],
    referenceMediaIds: [],
    referenceHashes: {},
    formatVersionIds: [],
    expiresAt: new Date(now().getTime() + 604_800_000).toISOString(),
  }
  const propose = (given: object) =>
    founder.proposeCreativeAllowance({ workspaceSlug, allowance: { ...allowance, ...given } })
  await expect(propose({ maxCostCents: 1e6 })).rejects.toThrow('This goes beyond the limits in Settings.')
  await expect(propose({ subjectVersionId: 'other' })).rejects.toThrow('for another brief')
  await expect(propose({ expiresAt: '2026-01-01T00:00:00.000Z' })).rejects.toThrow('has expired')
  await propose({})
  const { id, hash } = (await run()).pendingAllowances[0]!
  await founder.decideAction({ actionId: id, decision: 'approve', expectedActionHash: hash })
  expect((await run()).authorization).toMatchObject({ id, status: 'Executed' })
  return id
}

/** A run whose agent may ask for videos within an allowance. */
async function allowed(missionId?: string) {
  const { agent } = work
  const { runId, run, take } = await planned(missionId)
  const id = await allow(runId, run)
  const ask = async (changes: object = {}) => {
    const [answer] = await agent.reports(runId, calls('generate_take', { ...take, ...changes }))
    return (answer as { status: string }).status
  }
  return { id, ask, runId, run }
}
const WITHIN = 'It is being made, within the allowance.'

it('has its agent go on from a no, since nobody writes to it', async () => {
  const { founder, agent } = work
  const { runId, run, take } = await planned()
  const asked = await agent.reports(runId, calls('generate_take', take))
  await agent.ends(runId)
  const [waiting] = (await run()).pendingActions
  // A no may name a sum.
  expect(asked).toMatchObject([{ costCents: waiting!.quote.estimatedCostCents }])
  await founder.decideAction({ actionId: waiting!.id, decision: 'reject', reason: 'Use what we have.' })
  expect((await run()).state).toBe('planning')
})

it('asks for no yes within an allowance, and for one beyond it', async () => {
  await bounded(5000)
  const { id, ask } = await allowed()
  expect(await ask()).toBe(WITHIN)
  expect(await ask({ model: 'seedance-2.0-fast' })).toMatch(/does not cover seedance-2.0-fast/)
  expect(await ask()).toMatch(/would cost more than the allowance has left/)
  const mediaId = await picture()
  expect(await ask({ mode: 'image-to-video', referenceMediaIds: [mediaId], durationSeconds: 4 })).toMatch(
    /covers the references of the brief alone/,
  )
  expect(await ask({ durationSeconds: 4 })).toBe(WITHIN)
  expect(await ask({ durationSeconds: 4 })).toMatch(/number of videos is used up/)
  await work.founder.revokeCreativeAllowance({ workspaceSlug: work.workspaceSlug, actionId: id })
  expect(await ask({ durationSeconds: 4 })).toMatch(/No allowance is approved/)
})

it('has a take show the references that it is asked for with, and accepts no picture as a take', async () => {
  const { agent } = work
  const { runId, run, take } = await planned()
  const referenceMediaIds = [await picture()]
  const ask = (changes: object = {}) =>
    agent.reports(runId, calls('generate_take', { ...take, referenceMediaIds, ...changes }))
  await ask()
  expect((await run()).pendingActions).toMatchObject([{ request: { mode: 'reference-to-video' } }])
  await expect(ask({ mode: 'text-to-video' })).rejects.toThrow('shows no references')
  const scenes = [{ ...scene, selectedMediaId: referenceMediaIds[0] }]
  const candidate = calls('save_candidate', { title: 'Pier', script: '', scenes })
  await expect(agent.reports(runId, candidate)).rejects.toThrow('“Pier” is no film')
  const look = calls('look_at_video', { mediaId: referenceMediaIds[0] })
  await expect(agent.reports(runId, look)).rejects.toThrow('Takes can still refer to it')
})

it('sends nothing any more that had not gone out when its allowance was revoked', async () => {
  await dispatchQueued(work.services)
  const before = fal.state.jobs.length
  const { id, ask, run, runId } = await allowed()
  expect(await ask()).toBe(WITHIN)
  // It has another turn, to hear of the allowance.
  for (let turns = 0; turns < 2; turns++) await work.agent.ends(runId)
  await work.founder.revokeCreativeAllowance({ workspaceSlug: work.workspaceSlug, actionId: id })
  await dispatchQueued(work.services)
  expect(fal.state.jobs).toHaveLength(before)
  expect((await run()).costs.reservedCents).toBe(0)
  // Its agent would only ask for the same again.
  expect((await run()).state).toBe('needs_attention')
})

it('buys no take of a scene that was taken out before the take had gone out', async () => {
  await dispatchQueued(work.services)
  const before = fal.state.jobs.length
  const { ask, run, runId } = await allowed()
  expect(await ask()).toBe(WITHIN)
  const { id: projectId } = (await run()).candidates[0]!
  const other = { projectId, title: 'Dusk', script: 'They come back.', scenes: [{ ...scene, title: 'Dusk' }] }
  await work.agent.reports(runId, calls('save_candidate', other))
  await dispatchQueued(work.services)
  expect(fal.state.jobs).toHaveLength(before)
  expect((await run()).costs.reservedCents).toBe(0)
})

it('sends nothing whose allowance was revoked while its references were on their way', async () => {
  await dispatchQueued(work.services)
  const before = fal.state.jobs.length
  const { founder, workspaceSlug } = work
  const { id, ask, run } = await allowed()
  await ask({ mode: 'image-to-video', referenceMediaIds: [await picture()], durationSeconds: 4 })
  const { id: actionId, hash: expectedActionHash } = (await run()).pendingActions[0]!
  fal.ears.hear = async asked => {
    if (!asked.startsWith('POST /storage')) return
    fal.ears.hear = async () => {}
    await founder.revokeCreativeAllowance({ workspaceSlug, actionId: id })
  }
  await founder.decideAction({ actionId, decision: 'approve', expectedActionHash })
  await dispatchQueued(work.services)
  await until(async () => (await run()).costs.reservedCents === 0, 'the end of it')
  expect(fal.state.jobs).toHaveLength(before)
})

it('releases what was asked for before its allowance, and of two requests for a scene the last alone', async () => {
  const { founder, agent, workspaceSlug } = work
  const { runId, run, take } = await planned()
  for (const durationSeconds of [15, 5])
    await agent.reports(runId, calls('generate_take', { ...take, durationSeconds }))
  expect((await run()).pendingActions).toMatchObject([{ request: { durationSeconds: 5 } }])
  await allow(runId, run)
  releaseTakes(work.services)
  const again = agent.reports(runId, calls('generate_take', { ...take, durationSeconds: 5 }))
  await expect(again).rejects.toThrow('is being made already')
  expect(await run()).toMatchObject({ pendingActions: [], costs: { reservedCents: 232 } })
  const { generations } = await founder.listCreativeLibrary({ workspaceSlug })
  const replaced = generations.find(({ state }) => state === 'Superseded')!
  await expect(
    founder.decideAction({
      actionId: replaced.id,
      decision: 'approve',
      expectedActionHash: replaced.actionHash,
    }),
  ).rejects.toThrow('already decided')
})

it('keeps what the founder wrote while its agent worked, and all that the agent leaves as it is', async () => {
  const { founder, agent, workspaceSlug } = work
  const { runId, run, projectId, sceneId } = await planned()
  const [pier, waves, music] = [await film(), await film(), await film()]
  const candidate = async () => (await run()).candidates[0]!
  const save = (input: object) => {
    const scenes = [{ ...scene, id: sceneId, selectedMediaId: waves }]
    return agent.reports(
      runId,
      calls('save_candidate', { projectId, title: 'Dawn', script: 'Off they go.', scenes, ...input }),
    )
  }
  const trimmed = { ...scene, id: sceneId, selectedMediaId: pier, trimStartSeconds: 1, trimEndSeconds: 2 }
  await save({ scenes: [trimmed], soundtrackMediaId: music })
  await save({ scenes: [{ ...scene, id: sceneId }] })
  expect((await candidate()).document.scenes).toMatchObject([{ trimStartSeconds: 1, trimEndSeconds: 2 }])
  await save({})
  const { document, versionId } = await candidate()
  expect(document).toMatchObject({
    soundtrackMediaId: music,
    scenes: [{ mediaIds: [pier, waves], trimStartSeconds: 0, trimEndSeconds: null }],
  })

  const edited = { ...document, script: 'My own words.' }
  const expectedRevision = document.revision
  await founder.saveVideoProject({ workspaceSlug, projectId, expectedRevision, document: edited })
  for (const late of [{}, { versionId }])
    await expect(save(late)).rejects.toThrow(/was changed meanwhile.*My own words/)
  const now = (await candidate()).versionId
  await save({ versionId: now, script: 'My own words. Off they go.', soundtrackMediaId: null })
  expect((await candidate()).document).toMatchObject({
    script: 'My own words. Off they go.',
    soundtrackMediaId: null,
  })
})

it('asks for takes of two candidates whose scenes go by the same ids', async () => {
  const { agent } = work
  const { runId, run, take } = await planned()
  const copy = { title: 'Dusk', script: 'Home again.', scenes: [{ ...scene, id: take.sceneId }] }
  const [other] = (await agent.reports(runId, calls('save_candidate', copy))) as [{ projectId: string }]
  for (const { projectId } of [take, other])
    await agent.reports(runId, calls('generate_take', { ...take, projectId }))
  expect((await run()).pendingActions).toHaveLength(2)
})

it('holds what is asked for at the same moment to the limit of the day', async () => {
  await dispatchQueued(work.services)
  const before = fal.state.jobs.length
  await bounded(2000)
  const runs = [await allowed(), await allowed()]
  // Each alone would fit into what the earlier tests left.
  for (const { ask } of runs) expect(await ask()).toBe(WITHIN)
  await dispatchQueued(work.services)
  expect(fal.state.jobs).toHaveLength(before + 1)
})

it.each([
  ['it was paused', false],
  ['its initiative was abandoned', true],
])('buys nothing any more that had not gone out when %s', async (_, isAbandoned) => {
  await dispatchQueued(work.services)
  const before = fal.state.jobs.length
  await bounded(5000)
  const { founder, workspaceSlug } = work
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Open the season' })
  const { ask, runId, run } = await allowed(sessionId)
  expect(await ask()).toBe(WITHIN)
  const { revision } = await run()
  if (isAbandoned) await founder.closeMission({ sessionId })
  else await founder.stopCreativeRun({ workspaceSlug, runId, expectedRevision: revision })
  await dispatchQueued(work.services)
  expect(fal.state.jobs).toHaveLength(before)
  expect((await run()).costs.reservedCents).toBe(0)
})

it.each([
  ['was made', true],
  ['was not made', false],
])('pays for no scene again while a take of it is unconfirmed, which then %s', async (_, applied) => {
  await bounded(100_000)
  await dispatchQueued(work.services)
  const { ask, run } = await allowed()
  expect(await ask({ durationSeconds: 4 })).toBe(WITHIN)
  fal.faults.push({ on: 'POST /bytedance', does: 'lost', times: 1 })
  await dispatchQueued(work.services)
  expect(await ask({ durationSeconds: 4 })).toMatch(/waits for the founder. An earlier take .* unconfirmed/)
  releaseTakes(work.services)
  const { pendingActions, unconfirmed } = await run()
  expect(pendingActions).toHaveLength(1)
  await work.founder.resolveWorkspaceOperation({
    workspaceId: work.workspace.id,
    executionId: unconfirmed[0]!.executionId,
    applied,
  })
  releaseTakes(work.services)
  expect((await run()).pendingActions).toHaveLength(applied ? 1 : 0)
  // Whoever asks now knows what came of it.
  expect(await ask({ durationSeconds: 4, prompt: 'Another boat leaves.' })).toBe(WITHIN)
})

it('takes the founder’s word for what was left open alone, and for the video that they saw', async () => {
  const { founder, agent, workspaceSlug } = work
  const { runId, run, projectId, sceneId } = await planned()
  const save = async (title: string) =>
    agent.reports(
      runId,
      calls('save_candidate', {
        projectId,
        title,
        script: '',
        scenes: [{ ...scene, id: sceneId, selectedMediaId: await film() }],
      }),
    )
  await save('Dawn')
  const review = async (seen: 'unknown' | 'fail') => {
    const findings = [
      { criterionId: 'seen', verdict: seen, note: 'Fog.' },
      { criterionId: 'heard', verdict: 'unknown', note: 'Listen.' },
    ]
    await agent.reports(runId, calls('review_video', { projectId, stage: 'footage', findings }))
  }
  const confirm = ({ findings, revision }: Awaited<ReturnType<typeof run>>) =>
    founder.confirmCreativeReview({
      workspaceSlug,
      review: findings[0]!,
      expectedRunRevision: revision,
      confirmedCriterionIds: ['seen', 'heard'],
    })
  await review('fail')
  await confirm(await run())
  expect((await run()).findings).toMatchObject([{ decision: 'revise' }])
  await review('unknown')
  const seen = await run()
  await save('Dusk')
  await expect(confirm(seen)).rejects.toThrow('changed since it was reviewed')
})

/** Its agent left the chosen take to the founder to watch, and is still saying so. */
async function leftToWatch() {
  const { runId, run, projectId, sceneId } = await planned()
  const scenes = [{ ...scene, id: sceneId, selectedMediaId: await film() }]
  const findings = ['seen', 'heard'].map(criterionId => ({
    criterionId,
    verdict: 'unknown',
    note: 'Watch it.',
  }))
  await work.agent.reports(
    runId,
    calls('save_candidate', { projectId, title: 'Dawn', script: '', scenes }),
    calls('review_video', { projectId, stage: 'footage', findings }),
  )
  return { runId, run, projectId }
}

it('goes on with what the founder confirmed while its agent still said that it waits for that', async () => {
  const { founder, agent, workspaceSlug } = work
  const { runId, run } = await leftToWatch()
  const { findings: reviews, revision } = await run()
  await founder.confirmCreativeReview({
    workspaceSlug,
    review: reviews[0]!,
    expectedRunRevision: revision,
    confirmedCriterionIds: ['seen', 'heard'],
  })
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: revision })
  await agent.ends(runId)
  expect((await run()).state).toBe('reviewing')
})

it('says how it goes on once the founder changed what they were to watch', async () => {
  const { founder, agent, workspaceSlug } = work
  const { runId, run, projectId } = await leftToWatch()
  await agent.ends(runId)
  const { document } = (await run()).candidates[0]!
  await founder.saveVideoProject({
    workspaceSlug,
    projectId,
    expectedRevision: document.revision,
    document: { ...document, aspectRatio: '16:9' },
  })
  expect((await run()).nextAction).toContain('“Resume production”')
})

it('begins nothing while it is paused', async () => {
  const { founder, workspaceSlug } = work
  const { runId, run } = await started()
  const { revision } = await run()
  await founder.stopCreativeRun({ workspaceSlug, runId, expectedRevision: revision })
  expect((await run()).state).toBe('paused')
  await founder.steerMission({ sessionId: runId, content: 'Make it warmer.' })
  expect((await run()).state).toBe('paused')
  await expect(
    founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: revision }),
  ).rejects.toThrow(/^This changed since/)
})

it('tells its agent once that a take failed, however often the founder looks again', async () => {
  onTestFinished(startClocks(work.services))
  const { founder, agent, workspaceSlug } = work
  await bounded(100_000)
  const { runId, run, take } = await planned()
  await agent.reports(runId, calls('generate_take', take))
  await agent.ends(runId)
  const { id, hash } = (await run()).pendingActions[0]!
  await founder.decideAction({ actionId: id, decision: 'approve', expectedActionHash: hash })
  fal.state.finish({ status: 422, body: { detail: 'Content policy.' } })
  await until(async () => (await run()).state === 'planning', 'the agent to hear of it')
  await agent.ends(runId)
  await founder.refreshMediaGeneration({ workspaceSlug, actionId: id })
  expect((await run()).state).toBe('needs_attention')
})

it('allows anew all of an allowance that was renewed', async () => {
  await dispatchQueued(work.services)
  await bounded(100_000)
  const { id, ask, run, runId } = await allowed()
  expect(await ask()).toBe(WITHIN)
  await dispatchQueued(work.services)
  expect(await ask()).toMatch(/would cost more than the allowance has left/)
  await work.founder.revokeCreativeAllowance({ workspaceSlug: work.workspaceSlug, actionId: id })
  await allow(runId, run)
  releaseTakes(work.services)
  expect((await run()).pendingActions).toEqual([])
  const { costs, allowance } = toldOf(runId)
  expect(allowance.used).toEqual({ cents: costs.reservedCents / 2, videos: 1 })
  expect(await ask()).toMatch(/would cost more than the allowance has left/)
})

/** What the agent of a production reads of where it stands. */
function toldOf(runId: string) {
  const { store } = work.services
  const { situation } = givenTo(store, conversationById(store, runId))
  return JSON.parse(situation.slice(situation.indexOf('{')).split('\n')[0]!)
}

it('calls no cut of the founder’s own films generated for a take that it doesn’t show', async () => {
  const { founder, agent, services, workspace } = work
  const { runId, run, take } = await planned()
  await agent.reports(runId, calls('generate_take', take))
  await agent.ends(runId)
  const { id, hash } = (await run()).pendingActions[0]!
  await founder.decideAction({ actionId: id, decision: 'approve', expectedActionHash: hash })
  finishProduction(services.store, workspace.id, runId, await film())
  async function isGenerated(state: string, mediaId: string | null) {
    services.store.write(() =>
      services.store.run(
        'UPDATE generations SET state = ?, media_id = ? WHERE action_id = ?',
        state,
        mediaId,
        id,
      ),
    )
    return (await run()).isGenerated
  }
  expect(await isGenerated('succeeded', await film())).toBe(false)
  expect(await isGenerated('failed', null)).toBe(false)
  // Only fal has it: what the founder added since may be this take.
  expect(await isGenerated('succeeded', null)).toBe(true)
})

it('tells its agent how customers are written to, who read its captions and posts', async () => {
  const { runId } = await started()
  const { store } = work.services
  expect(givenTo(store, conversationById(store, runId)).instructions).toContain('Write for customers')
})

it('tells its agent which takes it has asked for, and how each stands', async () => {
  await dispatchQueued(work.services)
  await bounded(100_000)
  const { ask, run, runId } = await allowed()
  await ask({ durationSeconds: 4 })
  await dispatchQueued(work.services)
  await ask({ model: 'seedance-2.0-fast' })
  const { pendingActions, candidates } = await run()
  const { takesAskedFor } = toldOf(runId)
  const scene = { projectId: candidates[0]!.id, sceneId: candidates[0]!.document.scenes[0]!.id }
  expect(takesAskedFor).toEqual([
    {
      proposalId: pendingActions[0]!.id,
      title: 'Dawn — Dawn',
      ...scene,
      state: expect.stringContaining('yes'),
    },
    { proposalId: expect.any(String), title: 'Dawn — Dawn', ...scene, state: 'is being made' },
  ])
})

it('no longer shows an allowance as approved once it has expired, and takes a new one', async () => {
  const { runId, run } = await allowed()
  ahead += 604_800_000
  expect(await run()).toMatchObject({ authorization: { status: 'Superseded' }, authorizationActionId: null })
  await allow(runId, run)
})

const nothing: RunFacts = {
  isPaused: false,
  isAtWork: false,
  hasFootage: false,
  waitsForYes: false,
  isGenerating: false,
  isRendering: false,
  hasFinalCut: false,
}
it.each<[Partial<RunFacts>, ReturnType<typeof runState>]>([
  [{}, 'needs_attention'],
  [{ isAtWork: true }, 'planning'],
  [{ isAtWork: true, hasFootage: true, isGenerating: true }, 'reviewing'],
  [{ waitsForYes: true, isGenerating: true }, 'awaiting_approval'],
  [{ isGenerating: true, isRendering: true }, 'generating'],
  [{ isRendering: true, hasFinalCut: true }, 'rendering'],
  [{ hasFinalCut: true }, 'ready'],
  [{ isPaused: true, hasFinalCut: true }, 'paused'],
])('stands, with %j, at %s', (facts, state) => {
  expect(runState({ ...nothing, ...facts })).toBe(state)
})
