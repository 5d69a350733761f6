// A programme from its first slot to what its posts taught, with networks that really publish.
import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { heldTopic, type VideoDocument } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { companySituation } from '../automations/situation/company-situation.ts'
import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import { uploadFolder } from '../media/uploads.ts'
import { finishProduction } from '../sample/finish-production.ts'
import { calls } from '../sample/sample-agent.ts'
import { followPosts } from '../social/follow-posts.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { startZernio, type ZernioStandIn } from '../testing/zernio/stand-in.ts'
import { givenTo } from '../turns/given/given.ts'
import { beginDueSlots } from './begin-slots.ts'
import { proposeCuts } from './propose-cuts.ts'
import { cursorIn } from './topics.ts'

const HOUR = 60 * 60_000
const DAY = 24 * HOUR
/** A Sunday noon. */
const START = Date.parse('2027-03-07T12:00:00Z')
let at: FounderAtWork
let zernio: ZernioStandIn
let own: { workspaceSlug: string }
let workspaceId: string
let clock = START
const now = () => new Date(clock)

beforeAll(async () => {
  zernio = await startZernio({ now })
  at = await founderAtWork({ now, zernioAddress: zernio.address })
})
afterAll(async () => {
  await at.close()
  await zernio.close()
})
beforeEach(async () => {
  clock = START
  const workspace = await at.founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  workspaceId = workspace.id
  own = { workspaceSlug: workspace.slug }
  await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
})

type Draft = Parameters<FounderAtWork['founder']['proposeSocialPost']>[0]['draft']
type Saved = Parameters<FounderAtWork['founder']['saveContentProgram']>[0]
async function documentOf(accountIds: string[] = ['li']): Promise<Saved['document']> {
  const { id } = await at.founder.saveContentFormat({
    ...own,
    document: {
      title: 'Walkthrough',
      structure: 'Problem first.',
      brandDirection: '',
      referenceMediaIds: [],
      tags: ['pier'],
      criteria: [{ id: 'main-message', description: 'A berth is seen.', blocking: true }],
    },
  })
  const { connectionId } = await at.founder.listSocialAccounts(own)
  return {
    title: 'Weekly',
    audience: 'Harbour masters',
    offer: 'Book a demo.',
    objective: 'How berths fill',
    formatIds: [id],
    topics: ['Depth', 'Payment'],
    destinations: accountIds.map(accountId => ({
      connectionId: connectionId!,
      accountId,
      platform: accountId === 'ig' ? 'instagram' : 'linkedin',
    })),
    cronExpression: '0 9 * * 1',
    measurementQuestion: 'Do they watch?',
  }
}
async function activated(accountIds?: string[]) {
  const draft = await at.founder.saveContentProgram({ ...own, document: await documentOf(accountIds) })
  return at.founder.setContentProgramState({ ...own, ...seen(draft), state: 'active' })
}
const seen = ({ id, document }: { id: string; document: { revision: number } }) => ({
  programId: id,
  expectedRevision: document.revision,
})
/** The newest last. */
const runsOf = async (programId: string) => {
  const runs = await at.founder.listCreativeRuns(own)
  const mine = runs.filter(run => run.programId === programId).reverse()
  return Promise.all(mine.map(async ({ id }) => (await at.founder.getCreativeRun({ ...own, runId: id }))!))
}
/** Time passes, and the programme's clock strikes. */
async function pass(ms: number) {
  clock += ms
  beginDueSlots(at.services.store)
}
/** The key of a film, as a device leaves it there. */
async function keptFilm() {
  const { store } = at.services
  const key = randomUUID()
  const folder = uploadFolder(store, workspaceId)
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, key), key)
  const common = { workspace_id: workspaceId, mime_type: 'video/mp4', created_at: now().toISOString() }
  store.write(() => store.insert('uploads', { ...common, key, bytes: key.length }))
  return key
}
const film = async (title = 'Film') =>
  (
    await at.founder.uploadMedia({
      ...own,
      title,
      storageKey: await keptFilm(),
      mimeType: 'video/mp4',
    })
  ).id
async function finish(runId: string, filmed?: string) {
  const mediaId = filmed ?? (await film())
  await at.agent.ends(runId)
  finishProduction(at.services.store, workspaceId, runId, mediaId)
  await proposeCuts(at.services)
  return mediaId
}
const posts = async () => (await at.founder.listSocialPosts(own)).posts

/** What the founder writes for a film. */
async function wrote(
  mediaId: string,
  time: Draft['time'] = { kind: 'on_approval' },
  text = 'In my own words.',
  accountId = 'li',
  insteadOf?: string,
) {
  const { connectionId } = await at.founder.listSocialAccounts(own)
  const draft = {
    connectionId: connectionId!,
    missionId: null,
    text,
    media: [{ mediaId }],
    destinations: [{ accountId, caption: null, settings: {} }],
    time,
  }
  await at.founder.proposeSocialPost({ ...own, draft, requestKey: randomUUID(), insteadOf })
  return (await posts()).at(-1)!
}
async function corrected(runId: string, candidateId?: string) {
  const mediaId = await film()
  finishProduction(at.services.store, workspaceId, runId, mediaId, candidateId)
  const run = (await at.founder.getCreativeRun({ ...own, runId }))!
  const { id: renderId } = run.renders.find(render => render.mediaId === mediaId)!
  await at.founder.selectCreativeRender({ ...own, runId, expectedRevision: run.revision, renderId })
  for (let looks = 0; looks < 2; looks++) await proposeCuts(at.services)
  return mediaId
}
async function storyboard(runId: string, title: string) {
  const scene = { title: 'Berth', prompt: 'A berth.', durationSeconds: 5, selectedMediaId: await film() }
  const [{ projectId }] = (await at.agent.reports(
    runId,
    calls('save_candidate', { title, script: 'Look.', scenes: [scene] }),
  )) as [{ projectId: string }]
  return projectId
}
/** The agent leaves it to the founder, who watches and is content. */
async function judged(
  runId: string,
  projectId: string,
  stage: 'footage' | 'final',
  meanwhile = async () => {},
) {
  const findings = [{ criterionId: 'main-message', verdict: 'unknown', note: 'Please watch.' }]
  await at.agent.reports(runId, calls('review_video', { projectId, stage, findings }))
  await meanwhile()
  const run = (await at.founder.getCreativeRun({ ...own, runId }))!
  await at.founder.confirmCreativeReview({
    ...own,
    review: run.findings.findLast(review => review.stage === stage)!,
    expectedRunRevision: run.revision,
    confirmedCriterionIds: ['main-message'],
  })
}
const decide = (
  { action }: { action: { id: string; hash: string } | null },
  decision: 'approve' | 'reject',
) => at.founder.decideAction({ actionId: action!.id, decision, expectedActionHash: action!.hash })

it('begins one run for each time of its cadence, topic after topic, and proposes the post of its cut once', async () => {
  const { id, document } = await activated()
  await pass(20 * HOUR)
  expect(await runsOf(id)).toEqual([])
  // It carries a tag of the format in its title.
  const pier = await film('The pier at dawn')
  await pass(2 * HOUR)
  await pass(HOUR)
  const [first, ...more] = await runsOf(id)
  expect(more).toEqual([])
  expect(first).toMatchObject({
    state: 'planning',
    brief: { topic: 'Depth', callToAction: 'Book a demo.', criteria: [{ description: 'A berth is seen.' }] },
  })
  expect(first!.brief.guidance).toContain('Problem first.')
  expect(first!.brief.guidance).toContain(`The pier at dawn (${pier}`)

  // It is due again three times, and waits for the run before it.
  await pass(21 * DAY)
  expect(await runsOf(id)).toHaveLength(1)
  const mediaId = await finish(first!.id)
  await proposeCuts(at.services)
  expect(await posts()).toMatchObject([
    {
      status: 'awaiting_approval',
      intent: { text: 'Depth\n\nBook a demo.', media: [{ mediaId, kind: 'video' }] },
      destinations: [{ accountId: 'li' }],
    },
  ])
  await pass(0)
  await pass(0)
  const both = await runsOf(id)
  expect(both.map(({ brief }) => brief.topic)).toEqual(['Depth', 'Payment'])
  // The weeks that it waited for are not made up for.
  await finish(both[1]!.id)
  await pass(0)
  expect(await runsOf(id)).toHaveLength(2)
  expect(await at.founder.getContentProgram({ ...own, id })).toMatchObject({
    runtimeTopicCursor: 2,
    document: { revision: document.revision, state: 'active', timezone: 'UTC' },
  })

  // Round again, its agent knows what was said of the topic.
  await pass(7 * DAY)
  const { brief } = (await runsOf(id))[2]!
  expect(brief).toMatchObject({
    topic: 'Depth',
    guidance: expect.stringContaining('“Depth\n\nBook a demo.”'),
  })
})

it('works for its initiative, which its posts belong to', async () => {
  const { sessionId: missionId } = await at.founder.startMission({ ...own, objective: 'Fill the berths' })
  const document = { ...(await documentOf()), missionId }
  const draft = await at.founder.saveContentProgram({ ...own, document })
  await at.founder.setContentProgramState({ ...own, ...seen(draft), state: 'active' })
  await pass(DAY)
  const [run] = await runsOf(draft.id)
  expect(run!.missionId).toBe(missionId)
  await finish(run!.id)
  expect(await posts()).toMatchObject([{ missionId }])
  expect((await at.founder.getMission({ sessionId: missionId })).decisions).toMatchObject([
    { kind: 'publish_social_post' },
  ])

  // Its film's agent writes it anew: the initiative's hears that it isn't asked to.
  const { action } = (await posts())[0]!
  await at.founder.decideAction({ actionId: action!.id, decision: 'reject', reason: 'Too loud.' })
  const told = at.services.store.all<{ content: string }>(
    'SELECT content FROM messages WHERE conversation_id = ?',
    missionId,
  )
  expect(told.at(-1)!.content).toContain(`from the program “${document.title}”`)

  // The founder's own post of a cut takes it from there too.
  const request = { brief: run!.brief, missionId, requestKey: 'for the berths' }
  const { runId } = await at.founder.createCreativeRun({ ...own, ...request })
  expect(await at.founder.getCreativeRun({ ...own, runId })).toMatchObject({ missionId })
})

it('posts what the agent wrote for the film, and orders no cut without it', async () => {
  const { agent, founder } = at
  const { id: programId } = await activated()
  await pass(DAY)
  const [begun] = await runsOf(programId)
  const { id: runId, brief } = begun!
  expect(brief.guidance).toContain('posted on:\n- LinkedIn')
  const projectId = await storyboard(runId, 'Depth')
  const judge = (stage: 'footage' | 'final') => judged(runId, projectId, stage)
  await judge('footage')
  const order = (words: object) => agent.reports(runId, calls('render_cut', { projectId, ...words }))
  await expect(order({})).rejects.toThrow('Write the text of its post too')
  const [{ renderId }] = (await order({ postText: 'Your draught is known before you moor.' })) as [
    { renderId: string },
  ]
  await agent.ends(runId)
  await agent.renders(renderId, await keptFilm())
  await judge('final')
  await agent.ends(runId)
  await proposeCuts(at.services)
  const [post] = await posts()
  expect(post!.intent.text).toBe('Your draught is known before you moor.')

  // Turned down for its words, the film waits again with better ones, once.
  const { id: actionId } = post!.action!
  await founder.decideAction({ actionId, decision: 'reject', reason: 'Say it shorter.' })
  await order({ postText: 'Know your draught.' })
  await agent.ends(runId)
  for (let looks = 0; looks < 2; looks++) await proposeCuts(at.services)
  const waiting = (await posts()).filter(({ status }) => status === 'awaiting_approval')
  expect(waiting.map(({ intent }) => intent.text)).toEqual(['Know your draught.'])
})

it('can be resumed where its agent broke off over the new words of its post', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const mediaId = await finish(run!.id)
  const { action } = (await posts())[0]!
  await at.founder.decideAction({ actionId: action!.id, decision: 'reject', reason: 'Say it shorter.' })
  await at.agent.ends(run!.id, 'Claude Code is out of its limit.')
  expect((await runsOf(id))[0]).toMatchObject({
    state: 'needs_attention',
    lastError: expect.stringContaining('Resume the production to go on.'),
  })
  await wrote(mediaId)
  expect((await runsOf(id))[0]!.state).toBe('ready')
})

it('posts each version of a film with the words that were written for it', async () => {
  const { agent, founder } = at
  const { id: programId } = await activated()
  await pass(DAY)
  const [{ id: runId } = { id: '' }] = await runsOf(programId)
  for (const title of ['Sea first', 'Warm first']) {
    const projectId = await storyboard(runId, title)
    await judged(runId, projectId, 'footage')
    const order = (words: object) => agent.reports(runId, calls('render_cut', { projectId, ...words }))
    await expect(order({})).rejects.toThrow('Write the text of its post too')
    const [{ renderId }] = (await order({ postText: `${title}, then the price.` })) as [{ renderId: string }]
    await agent.ends(runId)
    await agent.renders(renderId, await keptFilm())
    await judged(runId, projectId, 'final')
  }
  await agent.ends(runId)
  const proposed = async () => {
    await proposeCuts(at.services)
    const waiting = (await posts()).filter(({ status }) => status === 'awaiting_approval')
    return waiting.map(({ intent }) => intent.text)
  }
  expect(await proposed()).toEqual(['Warm first, then the price.'])
  const choose = async (nth: 0 | 1) => {
    const { renders, revision: expectedRevision } = (await founder.getCreativeRun({ ...own, runId }))!
    const { id: renderId } = renders[nth]!
    await founder.selectCreativeRender({ ...own, runId, expectedRevision, renderId })
    return renders[nth]!
  }
  const { id: renderId, mediaId } = await choose(0)
  expect(await proposed()).toEqual(['Sea first, then the price.'])
  const { situation } = givenTo(at.services.store, conversationById(at.services.store, runId))
  expect(situation).toContain(`"chosenCut":"${renderId}"`)
  // The founder's own post of it begins with them, too, and as long as they are unchanged they go with the film.
  const { postText } = (await founder.getCreativeRun({ ...own, runId }))!
  await wrote(mediaId!, undefined, postText!)
  expect(await proposed()).toEqual(['Sea first, then the price.'])
  await choose(1)
  expect(await proposed()).toEqual(['Warm first, then the price.'])
})

it('knows of a film where it is out and where a post of it waits, with any of its cuts', async () => {
  const { id } = await activated(['li', 'ig'])
  await pass(DAY)
  const [run] = await runsOf(id)
  const first = await finish(run!.id)
  const there = async (mediaId: string) => {
    const found = await at.founder.listFilmPosts({ ...own, mediaId })
    return found.flatMap(({ destinations }) => destinations.map(one => [one.accountId, one.status]))
  }
  expect(await there(first)).toEqual([
    ['li', 'awaiting_approval'],
    ['ig', 'awaiting_approval'],
  ])
  await decide(await wrote(first), 'approve')
  for (let looks = 0; looks < 2; looks++) {
    clock += HOUR
    await followPosts(at.services)
  }
  expect(await there(first)).toEqual([['li', 'published']])
  const second = await corrected(run!.id)
  expect(await there(second)).toEqual([
    ['li', 'published'],
    ['ig', 'awaiting_approval'],
  ])
  await decide((await posts()).at(-1)!, 'reject')
  expect(await there(second)).toEqual([['li', 'published']])
  expect(await there(await film())).toEqual([])
})

it('tells the networks that a cut is generated where an earlier generated film is in it', async () => {
  const { store } = at.services
  const request = {
    title: 'Pier',
    prompt: 'A pier.',
    model: 'seedance-2.5',
    mode: 'text-to-video' as const,
    durationSeconds: 5,
    resolution: '720p' as const,
    aspectRatio: '9:16' as const,
    referenceMediaIds: [],
    generateAudio: true,
  }
  const { id: action_id } = await at.founder.proposeMediaGeneration({ ...own, request })
  const generated = await film()
  const made = { state: 'succeeded', media_id: generated, submitted_at: now().toISOString() }
  store.write(() => store.insert('generations', { ...made, action_id, workspace_id: workspaceId }))
  const { id } = await activated(['ig'])
  const cuts = [await film(), await film(), await film()]
  // The second is made of the first one's cut, the third of the founder's own film.
  for (const [nth, footage] of [generated, cuts[0]!, await film()].entries()) {
    await pass(7 * DAY)
    const run = (await runsOf(id)).at(-1)!
    await at.agent.ends(run.id)
    finishProduction(store, workspaceId, run.id, footage)
    store.write(() =>
      store.run('UPDATE creative_renders SET media_id = ? WHERE run_id = ?', cuts[nth]!, run.id),
    )
    await proposeCuts(at.services)
  }
  const intents = (await posts()).map(({ intent }) => intent)
  const told = cuts.map(
    cut => intents.find(({ media }) => media[0]!.mediaId === cut)!.destinations[0]!.settings,
  )
  expect(told.map(({ isAiGenerated }) => isAiGenerated)).toEqual([true, true, false])

  // Another agent that posts such a film says so, too.
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Fill the berths' })
  for (const [nth, mediaId] of cuts.entries()) {
    const post = { text: `Look ${nth}`, accounts: [{ accountId: 'ig' }], mediaIds: [mediaId], reason: 'New.' }
    await at.agent.reports(sessionId, calls('propose_social_post', post))
  }
  const agents = (await posts()).filter(({ intent }) => intent.text.startsWith('Look'))
  expect(agents.map(({ intent }) => intent.destinations[0]!.settings.isAiGenerated)).toEqual([
    true,
    true,
    false,
  ])
})

it('proposes no second post of a film that the founder took first', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const mediaId = await film()
  await wrote(mediaId)
  await finish(run!.id, mediaId)
  expect(await posts()).toMatchObject([{ intent: { text: 'In my own words.' } }])
})

it.each([false, true])(
  'proposes nothing anew where the founder changed its post, to fewer accounts, then cancelled that: %s',
  async isCancelled => {
    const { id } = await activated(['li', 'ig'])
    await pass(DAY)
    const [run] = await runsOf(id)
    const mediaId = await finish(run!.id)
    const [post] = await posts()
    const changed = await wrote(mediaId, undefined, undefined, 'li', post!.id)
    await proposeCuts(at.services)
    if (isCancelled)
      await at.founder.cancelSocialPost({ ...own, postId: changed.id, expectedRevision: changed.revision })
    await proposeCuts(at.services)
    expect((await posts()).map(({ status }) => status)).toEqual([
      'cancelled',
      isCancelled ? 'cancelled' : 'awaiting_approval',
    ])
  },
)

it.each([
  ['was turned down', async () => decide((await posts())[0]!, 'reject')],
  ['waited', async () => {}],
])(
  'keeps the founder’s words and time with a corrected film whose post by the programme %s',
  async (_, before) => {
    const { id } = await activated()
    await pass(DAY)
    const [run] = await runsOf(id)
    const first = await finish(run!.id)
    await before()
    const friday = { kind: 'at' as const, at: new Date(clock + 4 * DAY).toISOString(), timezone: 'UTC' }
    const written = await wrote(first, friday)
    const second = await corrected(run!.id)
    // Its time has passed, and still its words are there.
    clock += 5 * DAY
    const third = await corrected(run!.id)
    expect(second).not.toBe(third)
    const now = (await posts()).filter(({ status }) => status === 'awaiting_approval')
    expect(now).toMatchObject([
      { id: written.id, intent: { text: 'In my own words.', time: friday, media: [{ mediaId: third }] } },
    ])
  },
)

it('finds what the founder wrote for a film that the programme could not post', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  zernio.faults.push({ on: 'POST /v1/tools/validate', does: 403, times: 1 })
  const first = await finish(run!.id)
  const news = async () =>
    (await at.founder.listNotifications({ workspaceId })).items.map(({ title }) => title.split(':')[0])
  expect(await news()).toContain('Ready to post')
  const isTold = () =>
    companySituation(at.services.store, { workspace_id: workspaceId } as ConversationRow)!.text.includes(
      `(/video/runs/${run!.id}): ready to post`,
    )
  expect(isTold()).toBe(true)
  const written = await wrote(first)
  expect(isTold()).toBe(false)
  const second = await corrected(run!.id)
  expect(await posts()).toMatchObject([{ id: written.id, intent: { media: [{ mediaId: second }] } }])
})

it('says so once when an approved post goes out with the film as it was', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const first = await finish(run!.id)
  await decide((await posts())[0]!, 'reject')
  const friday = { kind: 'at' as const, at: new Date(clock + 4 * DAY).toISOString(), timezone: 'UTC' }
  const written = await wrote(first, friday)
  await decide(written, 'approve')
  await corrected(run!.id)
  const { items } = await at.founder.listNotifications({ workspaceId })
  expect(items.filter(({ title }) => title.startsWith('Goes out with the earlier film'))).toMatchObject([
    { route: `/growth/posts/${written.id}` },
  ])
  expect((await posts()).filter(({ status }) => status === 'awaiting_approval')).toEqual([])
})

it('follows the correction of a film that belongs to no series, too', async () => {
  const brief = {
    ...{
      version: 1 as const,
      revision: 0,
      title: 'Gloves',
      audience: 'Beginners',
      message: 'They cost £18.',
    },
    ...{ callToAction: '', topic: '', durationSeconds: 15, referenceMediaIds: [], referenceHashes: {} },
    ...{ formatVersionId: null, companySourceVersionIds: [], candidateProjectIds: [] },
    criteria: [{ id: 'seen', description: 'The price.', blocking: true, evidenceKind: 'visual' as const }],
  }
  const { runId } = await at.founder.createCreativeRun({ ...own, brief, requestKey: randomUUID() })
  const [first, second, third] = [await film(), await film(), await film()]
  const accepted = (mediaId: string, candidateId?: string) =>
    finishProduction(at.services.store, workspaceId, runId, mediaId, candidateId)
  const candidateId = accepted(first)
  const friday = { kind: 'at' as const, at: new Date(clock + 4 * DAY).toISOString(), timezone: 'UTC' }
  const approved = await wrote(first, friday)
  await decide(approved, 'approve')
  const waits = await wrote(first, friday)
  for (const next of [second, third]) accepted(next, candidateId)
  // Another idea replaces nothing.
  accepted(await film())
  expect(await posts()).toMatchObject([
    { id: approved.id, intent: { media: [{ mediaId: first }] } },
    { id: waits.id, intent: { media: [{ mediaId: third }] } },
  ])
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Post about gloves' })
  const [{ assets }] = (await at.agent.reports(sessionId, calls('read_assets', {}))) as [
    { assets: { replacedBy?: string }[] },
  ]
  expect(assets.map(({ replacedBy }) => replacedBy)).toEqual([undefined, undefined, third, third])
  const { items } = await at.founder.listNotifications({ workspaceId })
  expect(items.filter(({ title }) => title === 'Goes out with the earlier film: Gloves')).toMatchObject([
    { route: `/growth/posts/${approved.id}` },
  ])
  const { revision } = await at.founder.getSocialPost({ ...own, postId: approved.id })
  await at.founder.cancelSocialPost({ ...own, postId: approved.id, expectedRevision: revision })
  // Another one begins with it.
  expect(await posts()).toMatchObject([{ intent: { media: [{ mediaId: third }] } }, {}])
  const again = { text: 'Again', accounts: [{ accountId: 'li' }], mediaIds: [first], reason: 'Liked.' }
  expect(await at.agent.reports(sessionId, calls('propose_social_post', again))).toMatchObject([
    { correctedSince: expect.stringContaining(third) },
  ])
})

it('says so once while the programme can’t ask the networks about its own post', async () => {
  const { id } = await activated(['li', 'ig'])
  await pass(DAY)
  const [run] = await runsOf(id)
  const first = await finish(run!.id)
  const friday = { kind: 'at' as const, at: new Date(clock + 4 * DAY).toISOString(), timezone: 'UTC' }
  await decide(await wrote(first, friday), 'approve')
  zernio.faults.push({ on: 'POST /v1/tools/validate', does: 503, times: 20 })
  await corrected(run!.id)
  for (let looks = 0; looks < 3; looks++) await proposeCuts(at.services)
  zernio.faults.length = 0
  const third = await corrected(run!.id)
  const { items } = await at.founder.listNotifications({ workspaceId })
  expect(items.filter(({ title }) => title.startsWith('Goes out with the earlier film'))).toHaveLength(1)
  const waiting = (await posts()).filter(({ status }) => status === 'awaiting_approval')
  expect(waiting).toMatchObject([{ intent: { media: [{ mediaId: third }] } }])
})

it('brings the latest film into the founder’s own post when it was corrected twice while nobody could ask the networks', async () => {
  const { id } = await activated(['li', 'ig'])
  await pass(DAY)
  const [run] = await runsOf(id)
  await wrote(await finish(run!.id))
  zernio.faults.push({ on: 'POST /v1/tools/validate', does: 503, times: 20 })
  await corrected(run!.id)
  const third = await corrected(run!.id)
  zernio.faults.length = 0
  await proposeCuts(at.services)
  const waiting = (await posts()).filter(({ status }) => status === 'awaiting_approval')
  expect(waiting.map(({ intent }) => intent.media[0]!.mediaId)).toEqual([third, third])
})

it('begins anew with the corrected film where a post of the earlier one was cancelled for it', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const first = await finish(run!.id)
  await decide((await posts())[0]!, 'reject')
  const friday = { kind: 'at' as const, at: new Date(clock + 4 * DAY).toISOString(), timezone: 'UTC' }
  const { store } = at.services
  const says = (mediaId: string, words: string) =>
    store.write(() =>
      store.run('UPDATE creative_renders SET post_text = ? WHERE media_id = ?', words, mediaId),
    )
  says(first, 'From 29.')
  const written = await wrote(first, friday, 'From 29.')
  await decide(written, 'approve')
  clock += 1000
  const second = await corrected(run!.id)
  says(second, 'From 39.')
  const shown = async () => (await posts()).find(post => post.id === written.id)!.intent
  expect(await shown()).toMatchObject({ text: 'From 29.', media: [{ mediaId: first }] })
  const { revision, corrected: since } = await at.founder.getSocialPost({ ...own, postId: written.id })
  // Whoever changes it instead goes on with that one, too, and with the words that came with it.
  const latest = { text: 'From 39.', media: [{ mediaId: second }] }
  expect(since).toMatchObject(latest)
  await at.founder.cancelSocialPost({ ...own, postId: written.id, expectedRevision: revision })
  expect(await shown()).toMatchObject(latest)
  // It still tells what it would have shown.
  const { intent } = await at.founder.getSocialPost({ ...own, postId: written.id })
  expect(intent.media).toMatchObject([{ mediaId: first }])
})

it.each([
  ['once where every network refused the one before', ['li'], 1],
  ['no more where it stands on one of them', ['li', 'ig'], 0],
])('proposes a corrected film %s', async (_, accounts, waiting) => {
  const { id } = await activated(accounts)
  await pass(DAY)
  const [run] = await runsOf(id)
  await finish(run!.id)
  zernio.posts.refusals.set('li', 'Too long')
  await decide((await posts())[0]!, 'approve')
  for (let looks = 0; looks < 2; looks++) {
    clock += HOUR
    await followPosts(at.services)
  }
  zernio.posts.refusals.clear()
  await proposeCuts(at.services)
  expect((await posts()).map(({ status }) => status)).toEqual([waiting ? 'failed' : 'partial'])
  const second = await corrected(run!.id)
  const proposed = (await posts()).slice(1)
  expect(proposed.map(({ status, intent }) => [status, intent.media[0]!.mediaId])).toEqual(
    Array(waiting).fill(['awaiting_approval', second]),
  )
})

it.each([
  ['the film was corrected since, and waits', 'The film was changed since'],
  ['the corrected film came there', 'A later post already brings this film there'],
  ['the founder posted the same film there instead', 'A later post already brings this film there.'],
])('publishes no failed post again where %s', async (what, refusal) => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const mediaId = await finish(run!.id)
  const look = async () => {
    for (let looks = 0; looks < 2; looks++) {
      clock += HOUR
      await followPosts(at.services)
    }
  }
  zernio.posts.refusals.set('li', 'Sign in again')
  await decide((await posts())[0]!, 'approve')
  await look()
  zernio.posts.refusals.clear()
  clock += 1000
  if (what.startsWith('the founder')) await wrote(mediaId)
  else await corrected(run!.id, (await runsOf(id))[0]!.candidates[0]!.id)
  const waits = what.endsWith('waits')
  if (!waits) await decide((await posts())[1]!, 'approve')
  await look()
  const { id: postId, revision: expectedRevision, retryableUntil } = (await posts())[0]!
  // A window that was open before may still offer it.
  expect(retryableUntil).toEqual(waits ? expect.any(String) : null)
  await expect(at.founder.retrySocialPost({ ...own, postId, expectedRevision })).rejects.toThrow(refusal)
  expect((await posts()).map(({ status }) => status)).toEqual([
    'failed',
    waits ? 'awaiting_approval' : 'published',
  ])
})

it.each([false, true])(
  'publishes the earlier film again where the founder chose that, unless the later came there since: %s',
  async cameSince => {
    const { id } = await activated()
    await pass(DAY)
    const [run] = await runsOf(id)
    const earlier = await finish(run!.id)
    clock += 1000
    const later = await corrected(run!.id, (await runsOf(id))[0]!.candidates[0]!.id)
    const goesOut = async (mediaId: string) => {
      clock += 1000
      await decide(await wrote(mediaId), 'approve')
      for (let looks = 0; looks < 2; looks++) {
        clock += HOUR
        await followPosts(at.services)
      }
    }
    zernio.posts.refusals.set('li', 'Sign in again')
    await goesOut(earlier)
    zernio.posts.refusals.clear()
    if (cameSince) await goesOut(later)
    const { id: postId, revision: expectedRevision } = (await posts()).find(
      ({ status }) => status === 'failed',
    )!
    const again = at.founder.retrySocialPost({ ...own, postId, expectedRevision })
    if (cameSince) await expect(again).rejects.toThrow('A later post already brings this film there.')
    else await again
  },
)

it('publishes no failed post again once the founder chose another cut', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const warm = await finish(run!.id)
  clock += 1000
  await corrected(run!.id)
  zernio.posts.refusals.set('li', 'Sign in again')
  clock += 1000
  await decide((await posts()).find(({ status }) => status === 'awaiting_approval')!, 'approve')
  for (let looks = 0; looks < 2; looks++) {
    clock += HOUR
    await followPosts(at.services)
  }
  zernio.posts.refusals.clear()
  const { renders, revision } = (await at.founder.getCreativeRun({ ...own, runId: run!.id }))!
  const { id: renderId } = renders.find(({ mediaId }) => mediaId === warm)!
  await at.founder.selectCreativeRender({ ...own, runId: run!.id, expectedRevision: revision, renderId })
  await proposeCuts(at.services)
  const { id: postId, revision: expectedRevision } = (await posts()).find(
    ({ status }) => status === 'failed',
  )!
  await expect(at.founder.retrySocialPost({ ...own, postId, expectedRevision })).rejects.toThrow(
    'The film was changed since',
  )
  const waiting = (await posts()).find(({ status }) => status === 'awaiting_approval')
  expect(waiting?.intent.media).toMatchObject([{ mediaId: warm }])
})

it('leaves a post that waits the cut that the founder gave it, also when they change its words', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const warm = await finish(run!.id)
  clock += 1000
  const cold = await corrected(run!.id)
  const { renders, revision } = (await at.founder.getCreativeRun({ ...own, runId: run!.id }))!
  const { id: renderId } = renders.find(({ mediaId }) => mediaId === warm)!
  await at.founder.selectCreativeRender({ ...own, runId: run!.id, expectedRevision: revision, renderId })
  await proposeCuts(at.services)
  const { id: postId } = await wrote(cold)
  const post = await at.founder.getSocialPost({ ...own, postId })
  expect([post.intent.media[0]!.mediaId, post.corrected]).toEqual([cold, undefined])
})

it('brings no film to an account twice where the founder posted it there anew, and only there', async () => {
  const mediaId = await film()
  const { connectionId } = await at.founder.listSocialAccounts(own)
  const draft = {
    connectionId: connectionId!,
    missionId: null,
    text: 'Now open.',
    media: [{ mediaId }],
    destinations: ['li', 'ig'].map(accountId => ({ accountId, caption: null, settings: {} })),
    time: { kind: 'on_approval' as const },
  }
  const look = async () => {
    for (let looks = 0; looks < 2; looks++) {
      clock += HOUR
      await followPosts(at.services)
    }
  }
  for (const accountId of ['li', 'ig']) zernio.posts.refusals.set(accountId, 'Sign in again')
  await at.founder.proposeSocialPost({ ...own, draft, requestKey: randomUUID() })
  await decide((await posts())[0]!, 'approve')
  await look()
  zernio.posts.refusals.clear()
  clock += 1000
  await decide(await wrote(mediaId), 'approve')
  await look()
  const { id: postId, revision: expectedRevision } = (await posts())[0]!
  await expect(at.founder.retrySocialPost({ ...own, postId, expectedRevision })).rejects.toThrow(
    'A later post already brings this film there.',
  )
  expect((await posts()).map(({ status }) => status)).toEqual(['failed', 'published'])
})

it.each(['before it failed', 'since'])(
  'publishes a failed post again though the founder approved the same film for another day %s',
  async when => {
    await activated()
    const mediaId = await film()
    zernio.posts.refusals.set('li', 'Sign in again')
    const first = await wrote(mediaId)
    const friday = { kind: 'at' as const, at: new Date(clock + 4 * DAY).toISOString(), timezone: 'UTC' }
    const second = await wrote(mediaId, friday, 'Last chance!')
    await decide(first, 'approve')
    clock += 1000
    if (when !== 'since') await decide(second, 'approve')
    for (let looks = 0; looks < 2; looks++) {
      clock += HOUR
      await followPosts(at.services)
    }
    clock += 1000
    if (when === 'since') await decide(second, 'approve')
    zernio.posts.refusals.clear()
    const { id: postId, revision: expectedRevision, status } = (await posts())[0]!
    expect(status).toBe('failed')
    await at.founder.retrySocialPost({ ...own, postId, expectedRevision })
    for (let looks = 0; looks < 2; looks++) {
      clock += HOUR
      await followPosts(at.services)
    }
    expect((await posts()).map(post => post.status)).toEqual(['published', 'scheduled'])
  },
)

it('proposes a film no more once it was published, however often it is corrected', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  await finish(run!.id)
  await decide((await posts())[0]!, 'approve')
  for (let times = 0; times < 3; times++) await corrected(run!.id)
  expect(await posts()).toHaveLength(1)
})

it.each([
  ['nowhere', 'there', ['li'], []],
  ['only where it is not yet', 'on one of its accounts', ['li', 'ig'], [['ig']]],
])('posts a film %s once the founder wrote for it %s', async (_, __, accounts, left) => {
  const { id } = await activated(accounts)
  await pass(DAY)
  const [run] = await runsOf(id)
  const written = await wrote(await finish(run!.id))
  const waiting = async () => {
    const still = (await posts()).filter(({ status }) => status === 'awaiting_approval')
    return still.map(({ destinations }) => destinations.map(({ accountId }) => accountId))
  }
  // At once: whoever goes on to what else waits would post it twice.
  expect(await waiting()).toEqual([['li']])
  await proposeCuts(at.services)
  expect(await waiting()).toEqual([['li'], ...left])
  await decide(written, 'approve')
  for (let looks = 0; looks < 2; looks++) {
    clock += HOUR
    await followPosts(at.services)
  }
  await proposeCuts(at.services)
  expect(await waiting()).toEqual(left)
  await corrected(run!.id)
  expect(await waiting()).toEqual(left)
})

it.each([
  ['in its place', ['li'], false],
  ['on one of its accounts', ['li', 'ig'], false],
  ['after another account got it', ['li'], true],
])(
  'posts a film again as the programme wrote it once the founder rejects what they wrote %s',
  async (_, accounts, isElsewhere) => {
    const { id } = await activated(accounts)
    await pass(DAY)
    const [run] = await runsOf(id)
    const film = await finish(run!.id)
    if (isElsewhere) await decide(await wrote(film, undefined, undefined, 'ig'), 'approve')
    const { action } = await wrote(film)
    await proposeCuts(at.services)
    await at.founder.decideAction({ actionId: action!.id, decision: 'reject', reason: 'Not in my words.' })
    await proposeCuts(at.services)
    const waiting = (await posts()).filter(({ status }) => status === 'awaiting_approval')
    expect(waiting).toMatchObject([{ destinations: accounts.map(accountId => ({ accountId })) }])
    // Nothing was said of the film: its agent has nothing to make better.
    expect((await runsOf(id))[0]!.state).toBe('ready')
  },
)

it.each([
  [
    'takes back what they had scheduled',
    async (postId: string) => {
      const { revision: expectedRevision } = await at.founder.getSocialPost({ ...own, postId })
      await at.founder.cancelSocialPost({ ...own, postId, expectedRevision })
    },
  ],
  [
    'deletes that at the publishing service',
    async () => {
      zernio.posts.posts.length = 0
      clock += 4 * DAY
      await followPosts(at.services)
    },
  ],
])('posts a film again as the programme wrote it once the founder %s', async (_, takeBack) => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const friday = { kind: 'at' as const, at: new Date(clock + 4 * DAY).toISOString(), timezone: 'UTC' }
  const written = await wrote(await finish(run!.id), friday)
  await proposeCuts(at.services)
  await decide(written, 'approve')
  await takeBack(written.id)
  await proposeCuts(at.services)
  const waiting = (await posts()).filter(({ status }) => status === 'awaiting_approval')
  expect(waiting).toMatchObject([{ intent: { text: 'Depth\n\nBook a demo.' } }])
})

it('posts a film again as the programme wrote it once no network took what the founder had scheduled', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const soon = { kind: 'at' as const, at: new Date(clock + HOUR).toISOString(), timezone: 'UTC' }
  const written = await wrote(await finish(run!.id), soon)
  await proposeCuts(at.services)
  await decide(written, 'approve')
  zernio.posts.refusals.set('li', 'Too long')
  for (let looks = 0; looks < 3; looks++) {
    clock += HOUR
    await followPosts(at.services)
  }
  zernio.posts.refusals.clear()
  const stand = async () => {
    await proposeCuts(at.services)
    return (await posts()).map(({ status }) => status)
  }
  // They can still publish theirs again.
  expect(await stand()).toEqual(['cancelled', 'failed'])
  // Nobody waits for the films of an earlier season, as after an update.
  const failedAt = clock
  clock += 60 * DAY
  expect(await stand()).toEqual(['cancelled', 'failed'])
  clock = failedAt + DAY
  expect(await stand()).toEqual(['cancelled', 'failed', 'awaiting_approval'])
  expect(await stand()).toHaveLength(3)
})

it('offers no post of a film while it is corrected, and one of its new cut', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const first = await finish(run!.id)
  const waiting = async () =>
    (await posts()).flatMap(({ status, intent }) =>
      status === 'awaiting_approval' ? intent.media.map(({ mediaId }) => mediaId) : [],
    )
  expect(await waiting()).toEqual([first])
  const { id: projectId, document } = (await runsOf(id))[0]!.candidates[0]!
  const edited = { ...document, scenes: document.scenes.map(scene => ({ ...scene, title: '690 kr each' })) }
  let expectedRevision = document.revision
  const saves = async (document: VideoDocument) => {
    await at.founder.saveVideoProject({ ...own, projectId, expectedRevision, document })
    expectedRevision++
    await proposeCuts(at.services)
    return waiting()
  }
  expect(await saves(edited)).toEqual([])
  // Changed back, it is the film that was rendered.
  expect(await saves(document)).toEqual([first])
  expect(await saves(edited)).toEqual([])
  const { items } = await at.founder.listNotifications({ workspaceId })
  const told = { route: `/video/runs/${run!.id}` }
  expect(items.filter(({ title }) => title.startsWith('Its post waits for the new film'))).toMatchObject([
    told,
    told,
  ])
  const second = await corrected(run!.id, projectId)
  expect(await waiting()).toEqual([second])
})

it('leaves the post of a film where the founder changes only its name and their notes', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  await finish(run!.id)
  const { id: projectId, document } = (await runsOf(id))[0]!.candidates[0]!
  await at.founder.saveVideoProject({
    ...own,
    projectId,
    expectedRevision: document.revision,
    document: { ...document, title: 'Depth, 690 kr', brief: 'Next time with the bigger boat.' },
  })
  await proposeCuts(at.services)
  expect((await posts()).map(({ status }) => status)).toEqual(['awaiting_approval'])
})

it('goes on with a film of which the founder changes only the name', async () => {
  const { id } = await activated(['li', 'ig'])
  await pass(DAY)
  const [{ id: runId } = { id: '' }] = await runsOf(id)
  const renames = async (title: string) => {
    const { id: projectId, document } = (await runsOf(id))[0]!.candidates[0]!
    const change = { expectedRevision: document.revision, document: { ...document, title } }
    await at.founder.saveVideoProject({ ...own, projectId, ...change })
  }
  // It waits to be watched, and then to be rendered.
  const projectId = await storyboard(runId, 'Depth')
  await judged(runId, projectId, 'footage', () => renames('Depth, 690 kr'))
  const order = calls('render_cut', { projectId, postText: 'Know your draught.' })
  const [{ renderId }] = (await at.agent.reports(runId, order)) as [{ renderId: string }]
  await at.agent.ends(runId)
  await renames('Depth in May')
  await at.agent.renders(renderId, await keptFilm())
  await judged(runId, projectId, 'final', () => renames('Depth in June'))
  await at.agent.ends(runId)
  await proposeCuts(at.services)
  const [post] = await posts()
  await renames('Depth')
  expect((await runsOf(id))[0]!.state).toBe('ready')
  expect(await posts()).toMatchObject([{ id: post!.id, status: 'awaiting_approval' }])
  // What they write for one account leaves the other to the series.
  await wrote(post!.intent.media[0]!.mediaId)
  await proposeCuts(at.services)
  const waiting = (await posts()).filter(({ status }) => status === 'awaiting_approval')
  expect(waiting.map(({ destinations }) => destinations.map(({ accountId }) => accountId))).toEqual([
    ['li'],
    ['ig'],
  ])
})

it('leaves the post of a film where the founder tries another take, until they choose it', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  await finish(run!.id)
  const other = await film()
  const saves = async (fields: Partial<VideoDocument['scenes'][number]>) => {
    const { id: projectId, document } = (await runsOf(id))[0]!.candidates[0]!
    const tried = { ...document, scenes: document.scenes.map(scene => ({ ...scene, ...fields })) }
    const { revision: expectedRevision } = document
    await at.founder.saveVideoProject({ ...own, projectId, expectedRevision, document: tried })
    await proposeCuts(at.services)
    return (await posts()).map(({ status }) => status)
  }
  const { selectedMediaId: first } = (await runsOf(id))[0]!.candidates[0]!.document.scenes[0]!
  expect(await saves({ mediaIds: [first!, other] })).toEqual(['awaiting_approval'])
  expect((await runsOf(id))[0]!.state).toBe('ready')
  expect(await saves({ selectedMediaId: other })).toEqual(['cancelled'])
})

it('lets the founder resume a finished film once they want to see something else in it', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  await finish(run!.id)
  const { id: projectId, document } = (await runsOf(id))[0]!.candidates[0]!
  const scenes = document.scenes.map(scene => ({ ...scene, prompt: 'The same from the sea.' }))
  const { revision: expectedRevision } = document
  await at.founder.saveVideoProject({
    ...own,
    projectId,
    expectedRevision,
    document: { ...document, scenes },
  })
  expect((await runsOf(id))[0]!.state).toBe('needs_attention')
  expect((await posts()).map(({ status }) => status)).toEqual(['cancelled'])
})

it('posts the corrected film in place of the one that waits or was turned down', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const first = await finish(run!.id)
  const choose = async (mediaId: string) => {
    const { renders, revision: expectedRevision } = (await at.founder.getCreativeRun({
      ...own,
      runId: run!.id,
    }))!
    const { id: renderId } = renders.find(render => render.mediaId === mediaId)!
    await at.founder.selectCreativeRender({ ...own, runId: run!.id, expectedRevision, renderId })
    await proposeCuts(at.services)
    await proposeCuts(at.services)
  }
  const correct = async () => {
    const mediaId = await film()
    finishProduction(at.services.store, workspaceId, run!.id, mediaId)
    await choose(mediaId)
    return mediaId
  }
  const waiting = async () => (await posts()).filter(({ status }) => status === 'awaiting_approval')
  const second = await correct()
  expect(await waiting()).toMatchObject([{ intent: { media: [{ mediaId: second }] } }])
  const { action } = (await waiting())[0]!
  await at.founder.decideAction({ actionId: action!.id, decision: 'reject', reason: 'Too loud.' })
  // Its agent hears why, and leaves the film to the founder.
  await at.agent.ends(run!.id)
  await proposeCuts(at.services)
  expect(await waiting()).toEqual([])
  const third = await correct()
  expect(await waiting()).toMatchObject([{ intent: { media: [{ mediaId: third }] } }])
  for (const earlier of [first, second]) {
    await choose(earlier)
    expect(await waiting()).toMatchObject([{ intent: { media: [{ mediaId: earlier }] } }])
  }
})

it.each([
  ['', 0],
  [' once its time had passed', 5 * DAY],
])('leaves a film alone whose post the founder cancelled%s', async (_, later) => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const mediaId = await film()
  // Their own, written before the programme’s, stands in its place.
  if (later) await wrote(mediaId, { kind: 'at', at: new Date(clock + DAY).toISOString(), timezone: 'UTC' })
  await finish(run!.id, mediaId)
  const turns = () => at.services.store.all('SELECT status FROM runs WHERE conversation_id = ?', run!.id)
  const before = turns()
  clock += later
  const [post] = await posts()
  await at.founder.cancelSocialPost({ ...own, postId: post!.id, expectedRevision: post!.revision })
  expect(turns()).toEqual(before)
})

it('proposes no cut that its last review turned down', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [{ id: runId } = { id: '' }] = await runsOf(id)
  finishProduction(at.services.store, workspaceId, runId, await film())
  const { candidates } = (await at.founder.getCreativeRun({ ...own, runId }))!
  const findings = [{ criterionId: 'main-message', verdict: 'fail', note: 'No berth.' }]
  const review = { projectId: candidates[0]!.id, stage: 'final', findings }
  await at.agent.reports(runId, calls('review_video', review))
  await at.agent.ends(runId)
  await proposeCuts(at.services)
  expect(await posts()).toEqual([])
})

it('begins no film while one waits to be watched', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [{ id: runId } = { id: '' }] = await runsOf(id)
  const scene = { title: 'Berth', prompt: 'A berth.', durationSeconds: 5, selectedMediaId: await film() }
  const [{ projectId }] = (await at.agent.reports(
    runId,
    calls('save_candidate', { title: 'Depth', script: 'Look.', scenes: [scene] }),
  )) as [{ projectId: string }]
  const findings = [{ criterionId: 'main-message', verdict: 'unknown', note: 'Please watch.' }]
  await at.agent.reports(runId, calls('review_video', { projectId, stage: 'footage', findings }))
  await at.agent.ends(runId)
  await pass(14 * DAY)
  const runs = await runsOf(id)
  expect(runs).toHaveLength(1)
  // Nor does one that the founder gave up keep the series.
  await at.founder.stopCreativeRun({ ...own, runId, expectedRevision: runs[0]!.revision })
  await pass(HOUR)
  expect(await runsOf(id)).toHaveLength(2)
})

it('begins the next film though the founder changed the last one, and tells no brief otherwise', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  await finish(run!.id)
  const { id: projectId, document } = (await runsOf(id))[0]!.candidates[0]!
  const change = { expectedRevision: document.revision, document: { ...document, script: 'Look twice.' } }
  await at.founder.saveVideoProject({ ...own, projectId, ...change })
  const { text } = companySituation(at.services.store, { workspace_id: workspaceId } as ConversationRow)!
  expect(text).toContain('It was changed since this cut was made.')
  expect(text).not.toContain('begins no other film')
  await pass(7 * DAY)
  expect(await runsOf(id)).toHaveLength(2)
})

it('makes one film of a Monday that comes twice, and goes on after its last topic', async () => {
  const active = await activated()
  await pass(DAY)
  const [run] = await runsOf(active.id)
  await finish(run!.id)
  await at.founder.updateAccountTimezone({ timezone: 'America/New_York' })
  await pass(6 * HOUR)
  expect(await runsOf(active.id)).toHaveLength(1)
  await at.founder.updateAccountTimezone({ timezone: 'UTC' })

  const { document } = await at.founder.getContentProgram({ ...own, id: active.id })
  const paused = await at.founder.setContentProgramState({
    ...own,
    ...seen({ id: active.id, document }),
    state: 'paused',
  })
  const save = { ...own, id: active.id, expectedRevision: paused.document.revision }
  const topics = ['Payment', 'Winter', 'Storm']
  const saved = await at.founder.saveContentProgram({
    ...save,
    document: { ...(await documentOf()), topics },
  })
  await at.founder.setContentProgramState({ ...own, ...seen(saved), state: 'active' })
  await pass(7 * DAY)
  expect((await runsOf(active.id)).map(({ brief }) => brief.topic)).toEqual(['Depth', 'Payment'])
})

it('keeps its place among topics that come more than once', async () => {
  const document = { ...(await documentOf()), topics: ['Tips', 'Tips', 'Storm'] }
  const draft = await at.founder.saveContentProgram({ ...own, document })
  const { id } = await at.founder.setContentProgramState({ ...own, ...seen(draft), state: 'active' })
  for (const days of [1, 7]) {
    await pass(days * DAY)
    await finish((await runsOf(id)).at(-1)!.id)
  }
  const active = await at.founder.getContentProgram({ ...own, id })
  const paused = await at.founder.setContentProgramState({ ...own, ...seen(active), state: 'paused' })
  const { revision: expectedRevision } = paused.document
  const renamed = { ...document, title: 'Every week' }
  const saved = await at.founder.saveContentProgram({ ...own, id, expectedRevision, document: renamed })
  expect(saved.runtimeTopicCursor).toBe(2)
})

it.each<[string, string[], number, string[], string]>([
  ['one was added before it', ['Depth', 'Storm'], 1, ['Winter', 'Depth', 'Storm'], 'Storm'],
  ['one was added after it', ['Depth', 'Storm'], 1, ['Depth', 'Winter', 'Storm'], 'Winter'],
  ['later ones took the places of all', ['In May', 'In June'], 2, ['In July', 'In August'], 'In July'],
  ['another one took its place', ['Depth', 'Payment'], 1, ['How berths fill', 'Payment'], 'How berths fill'],
  ['it was moved', ['Depth', 'Payment', 'Storm'], 2, ['Payment', 'Depth', 'Storm'], 'Storm'],
  ['all were made, and one was added', ['Depth', 'Payment'], 2, ['Depth', 'Payment', 'Storm'], 'Storm'],
  ['it was the first of two alike', ['Tips', 'Storm', 'Tips'], 1, ['Tips', 'Storm', 'Tips'], 'Storm'],
  ['all are gone', ['Depth'], 1, ['Winter', 'Storm'], 'Winter'],
  ['there is none any more', ['Depth'], 1, [], ''],
])('goes on after the topic that it filmed last when %s', (_, earlier, cursor, topics, next) => {
  expect(heldTopic(topics, cursorIn(topics, earlier, cursor)) ?? '').toBe(next)
})

it('goes on where the founder says, whatever became of the words', async () => {
  const active = await activated()
  await pass(DAY)
  await finish((await runsOf(active.id))[0]!.id)
  const { document } = await at.founder.getContentProgram({ ...own, id: active.id })
  const paused = await at.founder.setContentProgramState({
    ...own,
    ...seen({ id: active.id, document }),
    state: 'paused',
  })
  const saved = await at.founder.saveContentProgram({
    ...own,
    id: active.id,
    expectedRevision: paused.document.revision,
    document: { ...(await documentOf()), topics: ['How deep it is', 'Depths', 'Payment'] },
    runtimeTopicCursor: 1,
  })
  await at.founder.setContentProgramState({ ...own, ...seen(saved), state: 'active' })
  await pass(7 * DAY)
  expect((await runsOf(active.id)).map(({ brief }) => brief.topic)).toEqual(['Depth', 'Depths'])
})

it('makes up for nothing that its clock struck while it was paused', async () => {
  const active = await activated()
  const { revision: expectedRevision } = active.document
  const edited = { ...own, id: active.id, expectedRevision, document: await documentOf() }
  await expect(at.founder.saveContentProgram(edited)).rejects.toThrow('Only a draft or a paused program')
  const paused = await at.founder.setContentProgramState({ ...own, ...seen(active), state: 'paused' })
  await pass(14 * DAY)
  await at.founder.setContentProgramState({ ...own, ...seen(paused), state: 'active' })
  await pass(HOUR)
  expect(await runsOf(active.id)).toEqual([])
  await pass(DAY)
  expect(await runsOf(active.id)).toHaveLength(1)
})

it('tells the agent at work on a film where it is posted by now', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const told = () => givenTo(at.services.store, conversationById(at.services.store, run!.id)).situation
  expect(told()).not.toContain('has changed')
  const active = await at.founder.getContentProgram({ ...own, id })
  const paused = await at.founder.setContentProgramState({ ...own, ...seen(active), state: 'paused' })
  const { revision: expectedRevision } = paused.document
  await at.founder.saveContentProgram({ ...own, id, expectedRevision, document: await documentOf(['ig']) })
  expect(told()).toMatch(/has changed.*\n- Instagram: /)
})

it('tells the agent of a film why the founder turned down the post of an earlier one', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [first] = await runsOf(id)
  await finish(first!.id)
  const { action } = (await posts()).at(-1)!
  await at.founder.decideAction({ actionId: action!.id, decision: 'reject', reason: 'A demo is free now.' })
  await at.agent.ends(first!.id)
  await pass(7 * DAY)
  const [, second] = await runsOf(id)
  const told = (run?: { id: string }) =>
    givenTo(at.services.store, conversationById(at.services.store, run!.id)).situation
  expect(told(second)).toMatch(/: Depth · Weekly\. Rejected: .* A demo is free now\./)
  // It hears of it in its own talk.
  expect(told(first)).not.toContain('A demo is free now.')

  // What the founder wrote into the program since goes before it.
  await at.agent.ends(second!.id)
  const active = await at.founder.getContentProgram({ ...own, id })
  const paused = await at.founder.setContentProgramState({ ...own, ...seen(active), state: 'paused' })
  const { revision: expectedRevision } = paused.document
  const document = { ...(await documentOf()), offer: 'A demo costs £5.' }
  const saved = await at.founder.saveContentProgram({ ...own, id, expectedRevision, document })
  await at.founder.setContentProgramState({ ...own, ...seen(saved), state: 'active' })
  await pass(7 * DAY)
  const [, , third] = await runsOf(id)
  expect(told(third)).toMatch(/\(before the program was changed\) Depth .* A demo is free now\./)
})

it('leaves to the founder what nobody may propose for them, and says so once', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  const { connectionId, revision } = await at.founder.listSocialAccounts(own)
  await at.founder.setSocialAccounts({
    ...own,
    connectionId: connectionId!,
    expectedRevision: revision!,
    accountIds: [],
  })
  await finish(run!.id)
  await proposeCuts(at.services)
  expect(await posts()).toEqual([])
  const { items } = await at.founder.listNotifications({ workspaceId })
  expect(items.filter(({ route }) => route === `/growth/posts/new?runId=${run!.id}`)).toHaveLength(1)
})

it('tries again later where the networks can’t be asked', async () => {
  const { id } = await activated()
  await pass(DAY)
  const [run] = await runsOf(id)
  zernio.faults.push({ on: 'POST /v1/tools/validate', does: 500, times: 1 })
  await finish(run!.id)
  const before = await posts()
  await proposeCuts(at.services)
  await proposeCuts(at.services)
  expect([before.length, (await posts()).length]).toEqual([0, 1])
})

it('takes lessons from organic readings of this version alone, and tells the next brief what was accepted', async () => {
  const program = await activated()
  const { id: programId, versionId } = program
  const results = () => at.founder.getContentProgramResults({ ...own, programId })
  zernio.posts.numbers.set('li', { views: 120, likes: 4 })
  await pass(DAY)
  const [run] = await runsOf(programId)
  await finish(run!.id)
  const [post] = await posts()
  await at.founder.decideAction({
    actionId: post!.action!.id,
    decision: 'approve',
    expectedActionHash: post!.action!.hash,
  })
  for (const later of [HOUR, HOUR, 25 * HOUR, 6 * DAY]) {
    clock += later
    await followPosts(at.services)
  }
  const { growth } = await at.founder.listSurfaceCounts(own)
  expect(growth, 'the program and its published post').toBe(2)
  const { snapshots, comparisons } = await results()
  expect(snapshots).toMatchObject([
    { programVersionId: versionId, status: 'available', population: 'organic' },
    { programVersionId: versionId },
  ])
  expect(comparisons[0]).toMatchObject({
    definition: 'Views',
    hasPerformancePool: false,
    comparable: [{ metric: { value: 120 } }],
    excluded: [{}],
  })

  const lesson = {
    version: 1 as const,
    title: 'Show the berth first',
    programId,
    programVersionId: versionId,
    decision: 'repeat' as const,
    evidenceIds: [snapshots[0]!.id],
    rationale: 'They stayed.',
    limitations: ['One post'],
    status: 'proposed' as const,
  }
  const propose = (given: Partial<typeof lesson>, requestId?: string) =>
    at.founder.proposeFounderContentDecision({ ...own, decision: { ...lesson, ...given }, requestId })
  await expect(propose({ evidenceIds: ['another post'] })).rejects.toThrow('Cite only available organic')
  await expect(propose({ programVersionId: 'an earlier one' })).rejects.toThrow('changed since')
  await propose({}, 'one lesson')
  await propose({}, 'one lesson')
  await propose({ title: 'Never shown again' })
  const { decisions } = await at.founder.listContentDecisions({ ...own, programId })
  expect(decisions.map(({ document }) => document.title)).toEqual([
    'Never shown again',
    'Show the berth first',
  ])
  const decide = (index: number, status: 'accepted' | 'rejected') =>
    at.founder.decideContentLearning({ ...own, id: decisions[index]!.id, expectedRevision: 1, status })
  await decide(1, 'accepted')
  await expect(decide(1, 'rejected')).rejects.toThrow('changed since')

  // From here on an ad brings people, too.
  at.services.store.write(() =>
    at.services.store.insert('actions', {
      id: 'boost',
      workspace_id: workspaceId,
      type: 'run_ad',
      risk: 'high',
      payload: JSON.stringify({ intent: { op: 'boost', postId: post!.id, accountId: 'li' } }),
      action_hash: '',
      status: 'Executed',
      created_at: snapshots[1]!.capturedAt,
      decided_at: snapshots[0]!.capturedAt,
    }),
  )
  expect((await results()).snapshots.map(({ population }) => population)).toEqual(['boosted', 'organic'])
  await expect(propose({ title: 'Bought' })).rejects.toThrow('Cite only available organic')

  await pass(7 * DAY)
  const next = (await runsOf(programId)).at(-1)!
  const { situation } = givenTo(at.services.store, conversationById(at.services.store, next.id))
  expect(situation).toContain('Repeat this approach: Show the berth first. They stayed. (Limits: One post)')
  expect(situation).not.toContain('Never shown again')
})

it('is saved once for one intent, and its version follows what its readings test', async () => {
  const { founder } = at
  const document = await documentOf()
  const save = (given: Partial<typeof document>) =>
    founder.saveContentProgram({ ...own, document: { ...document, ...given }, requestId: 'one programme' })
  const first = await save({})
  await save({})
  const renamed = await save({ title: 'Mondays', topics: ['Depth'] })
  expect(await founder.listContentPrograms(own)).toHaveLength(1)
  expect(renamed).toMatchObject({ id: first.id, versionId: first.versionId, document: { title: 'Mondays' } })
  const change = (given: Partial<typeof document>, expectedRevision = renamed.document.revision) =>
    founder.saveContentProgram({
      ...own,
      id: first.id,
      expectedRevision,
      document: { ...document, ...given },
    })
  await expect(change({}, 1)).rejects.toThrow('changed since')
  await expect(change({ cronExpression: '0 9 31 2 *' })).rejects.toThrow('never comes')
  expect((await change({ audience: 'Sailors' })).versionId).not.toBe(first.versionId)
})

it.each([
  ['without a topic', { topics: [] }, 'List at least one topic first.'],
  ['without an account', { destinations: [] }, 'Choose a publishing account first.'],
  [
    'with an account that is gone',
    { destinations: [{ connectionId: 'gone', accountId: 'gone', platform: 'x' }] },
    'can’t publish now',
  ],
])('can’t be activated %s', async (_, given, message) => {
  const draft = await at.founder.saveContentProgram({
    ...own,
    document: { ...(await documentOf()), ...given },
  })
  await expect(
    at.founder.setContentProgramState({ ...own, ...seen(draft), state: 'active' }),
  ).rejects.toThrow(message)
})
