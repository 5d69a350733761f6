// Posts against networks that really publish: what the founder approves stands there, once and in those words.
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { companySituation } from '../automations/situation/company-situation.ts'
import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import { dispatchQueued, recoverExecutions } from '../decisions/execution.ts'
import { uploadFolder } from '../media/uploads.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import type { Fault } from '../testing/outside-service.ts'
import { STRANGERS_KEY, startZernio, type ZernioStandIn } from '../testing/zernio/stand-in.ts'
import { givenTo } from '../turns/given/given.ts'
import { followPosts } from './follow-posts.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
let at: FounderAtWork
let zernio: ZernioStandIn
let own: { workspaceSlug: string }
let workspaceId: string
let clock = 0
const now = () => new Date(Date.now() + clock)
const inHours = (hours: number) => new Date(now().getTime() + hours * HOUR).toISOString()

let port = 0
beforeAll(async () => {
  const first = await startZernio()
  at = await founderAtWork({ now, clocks: false, zernioAddress: first.address })
  port = Number(new URL(first.address).port)
  await first.close()
})
afterAll(() => at.close())

beforeEach(async () => {
  clock = 0
  zernio = await startZernio({ now, port })
  const workspace = await at.founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  workspaceId = workspace.id
  own = { workspaceSlug: workspace.slug }
  await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
  return () => zernio.close()
})

type Proposal = Parameters<FounderAtWork['founder']['proposeSocialPost']>[0]
const draftOf = async (given: Partial<Proposal['draft']> = {}): Promise<Proposal['draft']> => ({
  connectionId: (await at.founder.listSocialAccounts(own)).connectionId!,
  missionId: null,
  text: 'The season opens.',
  media: [],
  destinations: ['li', 'x'].map(accountId => ({ accountId, caption: null, settings: {} })),
  time: { kind: 'on_approval' },
  ...given,
})
async function proposed(given: Partial<Proposal['draft']> = {}) {
  const answer = await at.founder.proposeSocialPost({
    ...own,
    draft: await draftOf(given),
    requestKey: randomUUID(),
  })
  if (answer.status === 'refused') throw new Error(JSON.stringify(answer.issues))
  return answer.postId
}
const read = (postId: string) => at.founder.getSocialPost({ ...own, postId })
async function approve(postId: string) {
  const { action } = await read(postId)
  return at.founder.decideAction({
    actionId: action!.id,
    decision: 'approve',
    expectedActionHash: action!.hash,
  })
}
const change = async (postId: string) => ({
  ...own,
  postId,
  expectedRevision: (await read(postId)).revision,
})
/** Time passes, and the networks are asked as often as it takes. */
async function pass(ms: number) {
  clock += ms
  for (let look = 0; look < 4; look++) {
    await followPosts(at.services)
    clock += MINUTE
  }
}
const published = () =>
  zernio.posts.posts.flatMap(({ content, platforms }) =>
    platforms
      .filter(({ status }) => status === 'published')
      .map(({ accountId, customContent = content }) => `${accountId}: ${customContent}`),
  )
async function picture(bytes: Buffer, mimeType = 'image/png') {
  const { store } = at.services
  const folder = uploadFolder(store, workspaceId)
  const key = randomUUID()
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, key), bytes)
  const created_at = store.now().toISOString()
  store.write(() =>
    store.insert('uploads', {
      key,
      workspace_id: workspaceId,
      mime_type: mimeType,
      bytes: bytes.length,
      created_at,
    }),
  )
  return at.founder.uploadMedia({ ...own, title: 'Harbour', storageKey: key, mimeType })
}

it('publishes what was approved, with each account’s own words and every byte of its pictures', async () => {
  const bytes = randomBytes(2_500_000)
  const { id: mediaId } = await picture(bytes)
  const postId = await proposed({
    media: [{ mediaId }],
    destinations: [
      { accountId: 'li', caption: ' ', settings: {} },
      { accountId: 'ig', caption: 'Ahoy!', settings: { shareToFeed: true, isAiGenerated: false } },
    ],
  })
  expect(zernio.posts.posts).toEqual([])
  expect(zernio.posts.files.size).toBe(0)
  const { intent, ...waiting } = await read(postId)
  expect(waiting).toMatchObject({ status: 'awaiting_approval', mediaKind: 'image' })
  expect(Object.keys(intent.destinations[1]!.settings)).toEqual(['shareToFeed', 'isAiGenerated'])
  expect(await approve(postId)).toMatchObject({ dispatch: { status: 'Executed' } })
  expect(await read(postId)).toMatchObject({ status: 'submitted', action: null })
  await pass(2 * MINUTE)
  expect(published()).toEqual(['li: The season opens.', 'ig: Ahoy!'])
  const [post] = zernio.posts.posts
  expect(post).toMatchObject({ platforms: [{}, { platformSpecificData: { shareToFeed: true } }] })
  expect(zernio.hashOfFile(post!.mediaItems[0]!.url)).toBe(createHash('sha256').update(bytes).digest('hex'))
  expect(await read(postId)).toMatchObject({
    status: 'published',
    lastError: null,
    retryableUntil: null,
    destinations: [
      { label: 'Havn', postUrl: 'https://networks.example/li/post-1' },
      { label: '@havn.boats', publishedAt: expect.any(String) },
    ],
  })
})

it('publishes nothing on another account than the one that was approved', async () => {
  const postId = await proposed()
  zernio.accounts.accounts[1]!.id = 'another'
  await at.founder.checkZernioConnection({ workspaceId })
  await approve(postId)
  expect(zernio.posts.posts).toEqual([])
  expect(await read(postId)).toMatchObject({
    status: 'failed',
    lastError: expect.stringContaining('no longer among your accounts'),
  })
})

it('publishes on an account that was renamed, and says its new name before the founder’s yes', async () => {
  const postId = await proposed()
  const shown = (await read(postId)).action
  zernio.accounts.accounts[1]!.username = '@havn.ab'
  await at.founder.checkZernioConnection({ workspaceId })
  const seen = { actionId: shown!.id, decision: 'approve', expectedActionHash: shown!.hash } as const
  await expect(at.founder.decideAction(seen)).rejects.toThrow('changed since you opened it')
  expect((await read(postId)).destinations).toMatchObject([{ label: 'Havn' }, { label: '@havn.ab' }])
  zernio.posts.refusals.set('x', 'Too fast')
  await approve(postId)
  await pass(2 * MINUTE)
  zernio.posts.refusals.clear()
  zernio.accounts.accounts[1]!.username = '@havn.se'
  await at.founder.checkZernioConnection({ workspaceId })
  await at.founder.retrySocialPost(await change(postId))
  await pass(MINUTE)
  expect(published()).toHaveLength(2)
})

it('says of an iPhone’s photo that no network takes it before the founder approves it', async () => {
  const { id: mediaId } = await picture(randomBytes(9), 'image/heic')
  await expect(proposed({ media: [{ mediaId }] })).rejects.toThrow('saved as JPEG')
})

it('takes a better draft under the same key, and proposes it once', async () => {
  const requestKey = randomUUID()
  const send = async (given: Partial<Proposal['draft']>) =>
    at.founder.proposeSocialPost({ ...own, draft: await draftOf(given), requestKey })
  expect(await send({ text: ' ' })).toMatchObject({
    status: 'refused',
    issues: [{ message: 'Write something or attach media.' }],
  })
  zernio.posts.objections.set('twitter', 'A post on X holds 280 characters.')
  expect(await send({})).toEqual({
    status: 'refused',
    issues: [{ message: 'A post on X holds 280 characters.', accountId: 'x' }],
  })
  zernio.posts.objections.clear()
  zernio.accounts.accounts[1]!.isActive = false
  await at.founder.checkZernioConnection({ workspaceId })
  expect(await send({})).toMatchObject({ status: 'refused', issues: [{ accountId: 'x' }] })
  const destinations = [{ accountId: 'li', caption: null, settings: {} }]
  const first = await send({ destinations })
  expect(first).toMatchObject({ status: 'proposed' })
  expect(await send({ destinations })).toEqual(first)
  expect((await at.founder.listSocialPosts(own)).posts).toHaveLength(1)
  // The answer got lost, and the founder wrote on.
  const second = await send({ destinations, text: 'The season opens on Friday.' })
  expect((await at.founder.listSocialPosts(own)).posts).toMatchObject([
    { status: 'cancelled' },
    { id: (second as { postId: string }).postId, status: 'awaiting_approval' },
  ])
  expect(await at.founder.listDecisionQueue(own)).toMatchObject([
    { payload: { intent: { text: 'The season opens on Friday.' } } },
  ])
})

const switchedOn = async (accountIds: string[]) => {
  const { connectionId, revision } = await at.founder.listSocialAccounts(own)
  const place = { ...own, connectionId: connectionId!, expectedRevision: revision! }
  await at.founder.setSocialAccounts({ ...place, accountIds })
}

it('publishes nothing on an account that was switched off since, until it is on again', async () => {
  const postId = await proposed()
  await switchedOn(['li'])
  await expect(approve(postId)).rejects.toThrow('Publishing to @havn is switched off.')
  await switchedOn(['li', 'x'])
  zernio.posts.refusals.set('x', 'Too fast')
  await approve(postId)
  await pass(2 * MINUTE)
  zernio.posts.refusals.clear()
  await switchedOn(['li'])
  await expect(at.founder.retrySocialPost(await change(postId))).rejects.toThrow('switched off')
  // Of the account that has the post it doesn't matter how it is called now, or whether it is on.
  await switchedOn(['x'])
  zernio.accounts.accounts[0]!.username = 'Havn AB'
  await at.founder.checkZernioConnection({ workspaceId })
  await at.founder.retrySocialPost(await change(postId))
  // The network still tells why the first try failed.
  expect((await read(postId)).destinations).toMatchObject([{}, { status: 'submitted', error: null }])
  await pass(MINUTE)
  expect(published()).toEqual(['li: The season opens.', 'x: The season opens.'])
})

it('publishes again only where a network refused, and tells the founder of it', async () => {
  zernio.posts.refusals.set('x', 'Too fast')
  const postId = await proposed()
  await approve(postId)
  await pass(2 * MINUTE)
  expect(await read(postId)).toMatchObject({
    status: 'partial',
    lastError: 'Published on LinkedIn. Not published on X.',
    destinations: [{ status: 'published' }, { status: 'failed', error: 'Too fast' }],
  })
  expect(await at.founder.listNotifications({ workspaceId })).toMatchObject({
    unreadCount: 1,
    items: [{ kind: 'run_failed', route: `/growth/posts/${postId}` }, {}],
  })
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Is it out?' })
  expect(await at.agent.reports(sessionId, calls('read_social_posts', {}))).toMatchObject([
    { posts: [{ postId, founderCanRetryUntil: expect.any(String) }] },
  ])
  const told = () =>
    companySituation(at.services.store, { workspace_id: workspaceId } as ConversationRow)!.text
  expect(told()).toContain(`(/growth/posts/${postId}), “The season opens.”: Published on LinkedIn.`)
  zernio.posts.refusals.clear()
  const stale = await change(postId)
  // Whether it was asked to is told by the post itself.
  zernio.faults.push({ on: 'POST /v1/posts/post-1/retry', does: 'lost' })
  await at.founder.retrySocialPost(stale)
  await pass(MINUTE)
  expect(await read(postId)).toMatchObject({ status: 'published', lastError: null })
  expect(told()).not.toContain(postId)
  expect(zernio.requests.filter(({ path }) => path.endsWith('/retry'))).toHaveLength(1)
  await expect(at.founder.retrySocialPost(stale)).rejects.toThrow('changed since you opened it')
  await expect(at.founder.retrySocialPost(await change(postId))).rejects.toThrow('can’t be published again')
})

it('tells the brief of a failed post whose initiative is resolved, where no agent goes on', async () => {
  const { sessionId: missionId } = await at.founder.startMission({ ...own, objective: 'Open day' })
  const postId = await proposed({ missionId })
  zernio.posts.refusals.set('x', 'Too fast')
  await approve(postId)
  await pass(2 * MINUTE)
  const told = () =>
    companySituation(at.services.store, { workspace_id: workspaceId } as ConversationRow)!.text
  expect(told()).not.toContain(postId)
  await at.founder.resolveMission({ sessionId: missionId, verdict: 'met', summary: 'Sixty came.' })
  expect(told()).toContain(postId)
})

it.each<[Fault['does'], string]>([
  ['dropped', 'Not published on X.'],
  ['page', 'Not published on X.'],
  [409, 'Zernio refused: Not now'],
])('says that a post is still missing where publishing again came to nothing: %s', async (does, told) => {
  zernio.posts.refusals.set('x', 'Too fast')
  const postId = await proposed({ destinations: [{ accountId: 'x', caption: null, settings: {} }] })
  await approve(postId)
  await pass(2 * MINUTE)
  zernio.faults.push({ on: 'POST /v1/posts/post-1/retry', does })
  await at.founder.retrySocialPost(await change(postId))
  await pass(MINUTE)
  expect(await read(postId)).toMatchObject({ status: 'failed', lastError: told })
})

it('takes a no to publishing again for none while an earlier try is under way', async () => {
  zernio.posts.refusals.set('x', 'Too fast')
  const postId = await proposed()
  await approve(postId)
  await pass(2 * MINUTE)
  zernio.posts.refusals.clear()
  zernio.posts.posts[0]!.status = 'publishing'
  zernio.posts.posts[0]!.platforms[1]!.status = 'processing'
  await at.founder.retrySocialPost(await change(postId))
  await pass(MINUTE)
  expect(await read(postId)).toMatchObject({ status: 'published', lastError: null })
})

it('finds a post by itself whose answer got lost for good', async () => {
  zernio.faults.push({ on: 'POST /v1/posts', does: 'lost' })
  const postId = await proposed()
  await approve(postId)
  expect(await read(postId)).toMatchObject({ status: 'uncertain', retryableUntil: null })
  zernio.faults.length = 0
  await pass(2 * MINUTE)
  expect(await read(postId)).toMatchObject({ status: 'published', unconfirmedExecutionId: null })
  expect(published()).toHaveLength(2)
})

it('never sends a post again that was being sent when Quorvane ended', async () => {
  const { services } = at
  const postId = await proposed()
  zernio.faults.push({ on: 'POST /v1/posts', does: 'dropped' })
  await approve(postId)
  // As a server finds it that died in between.
  services.store.write(() => {
    services.store.run(`UPDATE executions SET state = 'running' WHERE state = 'unconfirmed'`)
    services.store.run(`UPDATE social_posts SET deliveries = replace(deliveries, 'uncertain', 'submitting')`)
  })
  zernio.faults.length = 0
  recoverExecutions(services)
  await dispatchQueued(services)
  await pass(2 * MINUTE)
  expect(await read(postId)).toMatchObject({ status: 'uncertain' })
  expect(zernio.posts.posts).toEqual([])
})

it('publishes again only on the account where the founder missed it', async () => {
  zernio.faults.push({ on: 'POST /v1/posts', does: 'dropped' })
  const postId = await proposed()
  await approve(postId)
  zernio.faults.length = 0
  await pass(6 * MINUTE)
  const found = async (accountId: string, published: boolean) =>
    at.founder.settleSocialPost({ ...(await change(postId)), accountId, published })
  await found('x', true)
  expect(await read(postId)).toMatchObject({ status: 'uncertain', retryableUntil: null })
  await expect(found('x', false)).rejects.toThrow('no longer waits')
  await found('li', false)
  expect(await read(postId)).toMatchObject({
    status: 'partial',
    unconfirmedExecutionId: null,
    destinations: [{ status: 'failed' }, { status: 'published' }],
  })
  await at.founder.retrySocialPost(await change(postId))
  await pass(2 * MINUTE)
  expect(published()).toEqual(['li: The season opens.'])
  expect(await read(postId)).toMatchObject({ status: 'published' })
})

/** A post that arrived although no answer came, and that can't be found until the founder was asked. */
async function lostPost(given: Partial<Proposal['draft']> = {}) {
  const postId = await proposed(given)
  zernio.faults.push({ on: 'POST /v1/posts', does: 'lost' }, { on: 'GET /v1/posts', does: 500 })
  await approve(postId)
  const say = async (published: boolean) => {
    for (const { accountId } of (await read(postId)).destinations)
      await at.founder.settleSocialPost({ ...(await change(postId)), accountId, published })
    zernio.faults.length = 0
  }
  return { postId, say }
}

it('asks what became of a post after its time, and makes none again that arrived', async () => {
  const { id: mediaId } = await picture(randomBytes(99))
  const time = { kind: 'at' as const, at: inHours(5), timezone: 'UTC' }
  const { postId, say } = await lostPost({ time, media: [{ mediaId }] })
  const questions = async () => (await at.founder.listNotifications({ workspaceId })).unreadCount
  await pass(4.8 * HOUR)
  expect(await read(postId)).toMatchObject({ status: 'uncertain', unconfirmedExecutionId: null })
  await expect(say(false)).rejects.toThrow()
  expect(await questions()).toBe(0)
  await pass(HOUR)
  expect(await questions()).toBe(1)
  // Its network is late: nothing stands there yet.
  await say(false)
  expect(await read(postId)).toMatchObject({ status: 'failed' })
  await at.founder.retrySocialPost(await change(postId))
  await pass(6 * MINUTE)
  expect(zernio.posts.posts).toHaveLength(1)
  expect(published()).toHaveLength(2)
  expect(await read(postId)).toMatchObject({ status: 'published', lastError: null })
})

it.each([true, false])('finds a post also after the founder said whether it stands there: %s', async said => {
  const { postId, say } = await lostPost()
  await pass(6 * MINUTE)
  await say(said)
  await pass(10 * MINUTE)
  await pass(10 * MINUTE)
  expect(await read(postId)).toMatchObject({
    status: 'published',
    destinations: [{ postUrl: 'https://networks.example/li/post-1', publishedAt: expect.any(String) }, {}],
  })
  zernio.posts.numbers.set('li', { views: 9 })
  await pass(25 * HOUR)
  const { rows } = await at.founder.listSocialResults(own)
  expect(rows.find(row => row.accountId === 'li')?.readings).toHaveLength(1)
})

it.each<[string, RegExp, () => unknown]>([
  [
    'no answer',
    /may still go out/,
    () => zernio.faults.push({ on: 'DELETE /v1/posts', does: 'dropped', times: 3 }),
  ],
  [
    'somebody’s page',
    /may still go out/,
    () => zernio.faults.push({ on: 'DELETE /v1/posts', does: 'page', times: 3 }),
  ],
  ['a limit', /asked too often/, () => zernio.faults.push({ on: 'DELETE /v1/posts', does: 429, times: 3 })],
  [
    '“not found” to another customer',
    /may still go out/,
    () => at.founder.saveZernioConnection({ workspaceId, key: STRANGERS_KEY }),
  ],
])('takes no post for cancelled that may still go out: %s', async (_what, refusal, goWrong) => {
  const postId = await proposed({ time: { kind: 'at', at: inHours(5), timezone: 'UTC' } })
  await approve(postId)
  await goWrong()
  await expect(at.founder.cancelSocialPost(await change(postId))).rejects.toThrow(refusal)
  await pass(5 * HOUR)
  expect((await read(postId)).status).not.toBe('cancelled')
  await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
  await pass(2 * MINUTE)
  expect(published()).toHaveLength(2)
  expect(await read(postId)).toMatchObject({ status: 'published' })
})

it('offers no post again to an account that has it, whatever its network says later', async () => {
  const postId = await proposed()
  await approve(postId)
  zernio.posts.refusals.set('x', 'Too fast')
  await pass(2 * MINUTE)
  const [there] = zernio.posts.posts[0]!.platforms
  expect(there).toMatchObject({ accountId: 'li', status: 'published' })
  there!.status = 'failed'
  await at.founder.retrySocialPost(await change(postId))
  expect(await read(postId)).toMatchObject({ destinations: [{ status: 'published' }, {}] })
})

it('publishes nothing again that failed long ago', async () => {
  zernio.posts.refusals.set('li', 'No').set('x', 'No')
  const postId = await proposed()
  await approve(postId)
  await pass(2 * MINUTE)
  clock += 25 * HOUR
  await expect(at.founder.retrySocialPost(await change(postId))).rejects.toThrow('can’t be published again')
})

it.each([
  ['twice on one account', ['li', 'li'], 'Name each account once.'],
  ['on an account that the founder left out', ['li', 'x'], 'This account can’t publish now.'],
])('proposes nothing %s', async (_, accountIds, message) => {
  const { connectionId, revision } = await at.founder.listSocialAccounts(own)
  const chosen = { ...own, connectionId: connectionId!, expectedRevision: revision!, accountIds: ['li'] }
  await at.founder.setSocialAccounts(chosen)
  const destinations = accountIds.map(accountId => ({ accountId, caption: null, settings: {} }))
  const draft = await draftOf({ destinations })
  expect(await at.founder.proposeSocialPost({ ...own, draft, requestKey: randomUUID() })).toMatchObject({
    status: 'refused',
    issues: [{ message }],
  })
})

it('leaves a chosen time to the networks, until it is cancelled', async () => {
  const time = { kind: 'at' as const, at: inHours(5), timezone: 'Europe/Berlin' }
  const words = (text: string) => ({ time, text })
  const { sessionId: missionId } = await at.founder.startMission({ ...own, objective: 'Tell boaters' })
  const [punctual, late, cancelled, gone] = [
    await proposed(words('One')),
    await proposed({ ...words('Two'), missionId }),
    await proposed(words('Three')),
    await proposed(words('Four')),
  ]
  for (const postId of [punctual, cancelled, gone]) await approve(postId)
  expect(await read(punctual)).toMatchObject({ status: 'scheduled', scheduledAt: time.at })
  const situation = () => givenTo(at.services.store, conversationById(at.services.store, missionId)).situation
  const brief = () =>
    companySituation(at.services.store, { workspace_id: workspaceId } as ConversationRow)!.text
  for (const told of [situation, brief]) expect(told()).toContain('can only be approved before its time, ')
  // The founder presses again, since no answer came.
  zernio.faults.push({ on: 'DELETE /v1/posts/post-2', does: 'lost', times: 1 })
  await at.founder.cancelSocialPost(await change(cancelled))
  expect(await read(cancelled)).toMatchObject({ status: 'cancelled', retryableUntil: null })
  zernio.posts.posts = zernio.posts.posts.filter(post => post.content !== 'Four')
  await pass(HOUR)
  expect(published()).toEqual([])
  await pass(4.5 * HOUR)
  await expect(approve(late)).rejects.toThrow('has passed')
  expect(brief()).toMatch(/- Post to .* can’t be approved any more/)
  expect(situation()).toMatch(/- a social post “Two” .* can’t be approved any more/)
  await at.founder.cancelSocialPost(await change(late))
  expect(at.services.store.all('SELECT rejection_reason AS reason FROM actions')).toContainEqual({
    reason: 'Cancelled, since its time had passed.',
  })
  expect(published()).toEqual(['li: One', 'x: One'])
  expect(await read(punctual)).toMatchObject({ status: 'published' })
  expect(await read(gone)).toMatchObject({ status: 'cancelled' })
  const [ledger] = at.services.store.all(
    'SELECT a.status, a.result_summary FROM actions a JOIN social_posts p ON p.action_id = a.id WHERE p.id = ?',
    gone,
  )
  expect(ledger).toEqual({ status: 'Rejected', result_summary: 'It was deleted at Zernio.' })
  await expect(at.founder.cancelSocialPost(await change(punctual))).rejects.toThrow('can’t be cancelled')
})

it.each([
  ['waits', false],
  ['is scheduled', true],
])(
  'puts a corrected post in the place of one that %s, and of the two publishes one',
  async (_, isApproved) => {
    const time = { kind: 'at' as const, at: inHours(5), timezone: 'UTC' }
    const { sessionId: missionId } = await at.founder.startMission({ ...own, objective: 'Tell boaters' })
    const earlier = await proposed({ text: 'The saeson opens.', time, missionId })
    if (isApproved) await approve(earlier)
    const correct = async (given: Partial<Proposal['draft']>, requestKey: string = randomUUID()) =>
      at.founder.proposeSocialPost({
        ...own,
        draft: await draftOf({ time, ...given }),
        requestKey,
        insteadOf: earlier,
      })
    // What can't be proposed leaves the earlier one as it is.
    expect(await correct({ destinations: [] })).toMatchObject({ status: 'refused' })
    expect(await read(earlier)).toMatchObject({ status: isApproved ? 'scheduled' : 'awaiting_approval' })
    const key = randomUUID()
    const answer = await correct({}, key)
    // The founder presses again, since no answer came.
    expect(await correct({}, key)).toEqual(answer)
    // Nor does its agent take it for unwanted.
    const told = at.services.store.all('SELECT content FROM messages WHERE conversation_id = ?', missionId)
    expect(JSON.stringify(told)).not.toContain('Cancelled before')
    // No new post begins with its words.
    expect(await read(earlier)).toMatchObject({ status: 'cancelled', cancelledAt: null })
    await approve((answer as { postId: string }).postId)
    // Another window still shows the earlier one, and so may this one after a lost answer.
    for (const other of [key, randomUUID()])
      await expect(correct({ text: 'Welcome!' }, other)).rejects.toThrow('already took its place')
    await pass(5 * HOUR)
    expect(published()).toEqual(['li: The season opens.', 'x: The season opens.'])
    const gone = (answer as { postId: string }).postId
    await expect(
      at.founder.proposeSocialPost({ ...own, draft: await draftOf(), requestKey: key, insteadOf: gone }),
    ).rejects.toThrow('can’t be cancelled')
  },
)

it('lets the founder cancel a post that was moved to a later day at the service', async () => {
  const postId = await proposed({ time: { kind: 'at', at: inHours(5), timezone: 'UTC' } })
  await approve(postId)
  const later = inHours(50)
  zernio.posts.posts[0]!.scheduledFor = later
  await pass(6 * HOUR)
  expect(await read(postId)).toMatchObject({ status: 'scheduled', scheduledAt: later })
  await at.founder.cancelSocialPost(await change(postId))
  expect(zernio.posts.posts).toEqual([])
})

it('goes on with every post after the service was connected anew, but not with another customer’s key', async () => {
  const time = { kind: 'at' as const, at: inHours(5), timezone: 'UTC' }
  const [scheduled, waiting] = [await proposed({ time }), await proposed({ text: 'Soon' })]
  await approve(scheduled)
  await at.founder.removeZernioConnection({ workspaceId })
  await expect(approve(waiting)).rejects.toThrow('not connected')
  const { accounts, posts } = zernio
  const [ownAccounts, ownPosts] = [accounts.accounts, posts.posts]
  accounts.accounts = []
  posts.posts = []
  await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
  await pass(5 * HOUR)
  expect(await read(scheduled)).toMatchObject({ status: 'scheduled' })
  accounts.accounts = ownAccounts
  posts.posts = ownPosts
  await at.founder.checkZernioConnection({ workspaceId })
  await approve(waiting)
  await pass(2 * MINUTE)
  expect(await read(scheduled)).toMatchObject({ status: 'published' })
  expect(await read(waiting)).toMatchObject({ status: 'published' })
})

it.each([
  ['the founder found it there', true],
  ['the networks can be asked again', false],
])(
  'asks the founder about a post whose networks can’t be asked after its time, until %s',
  async (_, says) => {
    const postId = await proposed({ time: { kind: 'at', at: inHours(5), timezone: 'UTC' } })
    await approve(postId)
    await at.founder.removeZernioConnection({ workspaceId })
    await pass(5 * HOUR)
    expect(await read(postId)).toMatchObject({ status: 'scheduled' })
    await pass(2 * HOUR)
    await pass(HOUR)
    expect(await read(postId)).toMatchObject({
      status: 'uncertain',
      lastError: expect.stringContaining('not connected'),
      unconfirmedExecutionId: expect.any(String),
    })
    const troubles = () => at.founder.listTroubles(own)
    expect(await troubles()).toMatchObject([{ route: `/growth/posts/${postId}` }])
    expect((await at.founder.listNotifications({ workspaceId })).unreadCount).toBe(1)
    if (says)
      for (const accountId of ['li', 'x'])
        await at.founder.settleSocialPost({ ...(await change(postId)), accountId, published: true })
    else {
      await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
      await pass(2 * MINUTE)
    }
    expect(await read(postId)).toMatchObject({ status: 'published', unconfirmedExecutionId: null })
    expect(await troubles()).toEqual([])
    expect((await at.founder.listNotifications({ workspaceId })).unreadCount).toBe(0)
  },
)

it('asks no more about a post that was deleted at the service while it couldn’t be asked', async () => {
  const postId = await proposed({ time: { kind: 'at', at: inHours(5), timezone: 'UTC' } })
  await approve(postId)
  await at.founder.removeZernioConnection({ workspaceId })
  for (const hours of [5, 2, 1]) await pass(hours * HOUR)
  zernio.posts.posts = []
  await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
  await pass(2 * MINUTE)
  expect(await read(postId)).toMatchObject({ status: 'cancelled', unconfirmedExecutionId: null })
  expect((await at.founder.listNotifications({ workspaceId })).unreadCount).toBe(0)
})

it('does not publish what was approved long ago without reaching anyone', async () => {
  const { services } = at
  const postId = await proposed()
  const { action } = await read(postId)
  services.store.write(() => {
    services.store.run(`UPDATE actions SET status = 'Approved' WHERE id = ?`, action!.id)
    services.store.insert('executions', {
      id: randomUUID(),
      workspace_id: workspaceId,
      action_id: action!.id,
      state: 'queued',
      created_at: now().toISOString(),
      updated_at: now().toISOString(),
    })
  })
  clock += 3 * HOUR
  await dispatchQueued(services)
  expect(await read(postId)).toMatchObject({ status: 'expired', retryableUntil: expect.any(String) })
  await at.founder.retrySocialPost(await change(postId))
  await pass(2 * MINUTE)
  expect(await read(postId)).toMatchObject({ status: 'published' })
})

it('reads numbers a day and a week after publishing, and holds them against those of other posts', async () => {
  const views = async (text: string, count: number) => {
    const postId = await proposed({ text })
    zernio.posts.numbers.set('li', { views: count, likes: 2 })
    await approve(postId)
    await pass(2 * MINUTE)
    await pass(25 * HOUR)
    await pass(6 * 24 * HOUR)
    return postId
  }
  for (const [text, count] of [
    ['One', 100],
    ['Two', 200],
    ['Three', 300],
  ] as const)
    await views(text, count)
  const postId = await views('Four', 500)
  const { rows } = await at.founder.listSocialResults(own)
  expect(rows.filter(row => row.accountId === 'li')).toHaveLength(4)
  expect(rows.find(row => row.postId === postId && row.accountId === 'li')).toMatchObject({
    text: 'Four',
    versusPool: 2.5,
    readings: [
      { ageDays: expect.closeTo(1, 0), status: 'available' },
      {
        ageDays: expect.closeTo(7, 0),
        metrics: expect.arrayContaining([{ id: 'views', status: 'available', value: 500 }]),
      },
    ],
  })
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Which post did best?' })
  const [{ posts }] = (await at.agent.reports(sessionId, calls('read_social_posts', {}))) as [
    { posts: object[] },
  ]
  expect(posts[0]).toMatchObject({
    accounts: [{ platform: 'linkedin', numbers: { 'after 7 days': { views: 500 } } }, { platform: 'x' }],
  })
  // X never tells; that isn't waited for until the end of days.
  await pass(4 * 24 * HOUR)
  const [told] = (await at.founder.listSocialResults(own)).rows.filter(row => row.accountId === 'x')
  expect(told).toMatchObject({
    versusPool: null,
    readings: [{ status: 'unavailable' }],
  })
})

it.each([
  [402, expect.stringContaining('plan has no analytics')],
  [424, null],
])('does not ask for numbers for ever that are refused with %i', async (status, note) => {
  await approve(await proposed())
  await pass(2 * MINUTE)
  zernio.faults.push({ on: 'GET /v1/analytics', does: status })
  const askedWithin = async (ms: number) => {
    zernio.requests.length = 0
    await pass(ms)
    return zernio.requests.filter(({ path }) => path === '/v1/analytics').length
  }
  const asked = [await askedWithin(25 * HOUR), await askedWithin(10 * 24 * HOUR)]
  expect([...asked, await askedWithin(30 * 24 * HOUR)]).toEqual([1, 1, 0])
  expect((await at.founder.listSocialResults(own)).note).toEqual(note)
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Which post did best?' })
  const [known] = await at.agent.reports(sessionId, calls('read_social_posts', {}))
  // Else it waits for them.
  expect('noNumbers' in (known as object)).toBe(note !== null)
  // Results asks for other posts too, and so hears of a better plan.
  zernio.faults.length = 0
  await at.founder.listOutsidePosts(own)
  expect((await at.founder.listSocialResults(own)).note).toBeNull()
})

it('counts the days of each account from its own publication', async () => {
  zernio.posts.refusals.set('x', 'Too fast')
  for (const account of ['li', 'x']) zernio.posts.numbers.set(account, { views: 9 })
  const postId = await proposed()
  await approve(postId)
  await pass(5 * HOUR)
  zernio.posts.refusals.clear()
  await at.founder.retrySocialPost(await change(postId))
  await pass(MINUTE)
  for (let hour = 0; hour < 8 * 24; hour += 6) await pass(6 * HOUR)
  const { rows } = await at.founder.listSocialResults(own)
  const ages = rows.map(({ readings }) => readings.map(({ ageDays }) => Math.floor(ageDays)))
  expect(ages).toEqual([
    [1, 7],
    [1, 7],
  ])
})

it.each([2, 8])('reads the numbers of a post that it only heard of %i days after it went out', async days => {
  zernio.posts.numbers.set('li', { views: 9 })
  await approve(await proposed({ time: { kind: 'at', at: inHours(1), timezone: 'UTC' } }))
  const [post] = zernio.posts.posts
  post!.status = 'published'
  for (const target of post!.platforms)
    Object.assign(target, { status: 'published', publishedAt: post!.scheduledFor })
  await pass(days * 24 * HOUR)
  const { rows } = await at.founder.listSocialResults(own)
  expect(rows.find(row => row.accountId === 'li')?.readings).toMatchObject([
    { ageDays: expect.closeTo(days, 0), status: 'available' },
  ])
})

it('fails where nothing can be reached, and can be cancelled before it is approved', async () => {
  const { sessionId: missionId } = await at.founder.startMission({ ...own, objective: 'Tell boaters' })
  const [lost, unwanted] = [await proposed({ text: 'One', missionId }), await proposed({ text: 'Two' })]
  await at.founder.cancelSocialPost(await change(unwanted))
  expect(await read(unwanted)).toMatchObject({ status: 'cancelled', action: null })
  await zernio.close()
  await approve(lost)
  expect(await read(lost)).toMatchObject({
    status: 'failed',
    lastError: expect.stringContaining('could not be reached'),
    destinations: [{ status: 'failed' }, { status: 'failed' }],
  })
  // Told only to try again, its agent proposes a second one.
  expect(
    at.services.store.all('SELECT content FROM messages WHERE conversation_id = ?', missionId),
  ).toContainEqual({ content: expect.stringMatching(/^Failed: .* can be published again under Growth/) })
  await at.founder.removeZernioConnection({ workspaceId })
  expect(await at.founder.listSocialAccounts(own)).toMatchObject({ connected: false, accounts: [] })
  await expect(at.founder.retrySocialPost(await change(lost))).rejects.toThrow('not connected')
  // Asked where to connect one, an agent knows no more than this.
  const looks = [calls('read_social_posts', {}), calls('read_social_inbox', {})]
  const unconnected = { connected: false, whereToConnect: expect.stringContaining('Social accounts') }
  expect(await at.agent.reports(missionId, ...looks)).toMatchObject([unconnected, unconnected])
})

it('tells an agent of an account that its network signed out', async () => {
  zernio.accounts.accounts[1]!.isActive = false
  await at.founder.checkZernioConnection({ workspaceId })
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Plan the week' })
  const [known] = await at.agent.reports(sessionId, calls('read_social_posts', {}))
  expect(known).toMatchObject({
    accounts: [{}, { accountId: 'x', cannotPublish: expect.stringContaining('signed it out') }, {}],
  })
})

it('tells every agent why the founder wanted no such post', async () => {
  const { action } = await read(await proposed())
  await at.founder.decideAction({ actionId: action!.id, decision: 'reject', reason: 'We open in May.' })
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Plan the week' })
  const [known] = await at.agent.reports(sessionId, calls('read_social_posts', {}))
  expect(known).toMatchObject({ posts: [{ status: 'cancelled', whyCancelled: 'We open in May.' }] })
})

const discussion = async () => {
  const asked = { title: 'Window', openingMessage: 'Write a post', requestId: randomUUID() }
  return (await at.founder.startWorkspaceDiscussion({ ...own, ...asked })).sessionId
}
const runByTheClock = async () => {
  const { automations } = await at.founder.listAutomations(own)
  const { id } = automations.find(({ config, status }) => config.kind === 'scheduled' && status === 'Active')!
  const { runId } = await at.founder.runAutomation({ ...own, id })
  return (await at.founder.getAutomationConversation({ ...own, runId })).conversationId
}
it.each([
  ['a discussion', discussion],
  ['a run by the clock', runByTheClock],
])('lets %s go on from why the founder rejected its post', async (_, begin) => {
  const sessionId = await begin()
  const post = { text: 'Open until six', accounts: [{ accountId: 'x' }], reason: 'It is new.' }
  const [made] = await at.agent.reports(sessionId, calls('propose_social_post', post))
  await at.agent.ends(sessionId)
  const { action } = await read((made as { postId: string }).postId)
  await at.founder.decideAction({ actionId: action!.id, decision: 'reject', reason: 'On Thursday' })
  expect((await at.founder.getMission({ sessionId })).run).toMatchObject({ status: 'Queued' })
})

it.each([
  ['took back', 0],
  ['took back once its time had passed', 6],
])('lets no agent go on from a post that the founder %s', async (_, hours) => {
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Tell boaters' })
  const time = { kind: 'at', at: inHours(5), timezone: 'UTC' }
  const post = { text: 'Open until six', accounts: [{ accountId: 'x' }], time, reason: 'It is new.' }
  const [made] = await at.agent.reports(sessionId, calls('propose_social_post', post))
  await at.agent.ends(sessionId)
  clock += hours * HOUR
  await at.founder.cancelSocialPost(await change((made as { postId: string }).postId))
  expect((await at.founder.getMission({ sessionId })).run).toMatchObject({ status: 'Completed' })
})

it('lets an agent propose a picture that it found in the library, and the founder decide', async () => {
  const { id: mediaId } = await picture(randomBytes(9))
  await switchedOn(['li', 'ig'])
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Tell boaters' })
  const [known] = (await at.agent.reports(sessionId, calls('read_social_posts', {}))) as [
    { accounts: { accountId: string }[] },
  ]
  expect(known.accounts.map(({ accountId }) => accountId)).toEqual(['li', 'ig'])
  const [{ assets }] = (await at.agent.reports(
    sessionId,
    calls('read_assets', { search: 'HARB', kind: 'image' }),
  )) as [{ assets: { mediaId: string }[] }]
  expect(assets).toMatchObject([{ mediaId, title: 'Harbour', bytes: 9 }])
  const proposes = async (post: { text: string; insteadOf?: string; accounts?: object[] }) => {
    const accounts = [{ accountId: 'ig' }]
    const whole = { accounts, mediaIds: [assets[0]!.mediaId], reason: 'Spring is here.', ...post }
    const [made] = await at.agent.reports(sessionId, calls('propose_social_post', whole))
    return (made as { postId: string }).postId
  }
  const first = await proposes({ text: 'Ahoy, ahoy' })
  const postId = await proposes({ text: 'Ahoy', insteadOf: first })
  expect(await read(first)).toMatchObject({ status: 'cancelled' })
  await expect(proposes({ text: 'Ahoy!', insteadOf: first })).rejects.toThrow('still waits')
  expect(await read(postId)).toMatchObject({ status: 'awaiting_approval', reason: 'Spring is here.' })
  expect(zernio.posts.posts).toEqual([])
  await approve(postId)
  expect(zernio.posts.posts).toMatchObject([{ content: 'Ahoy' }])
  await proposes({ text: 'Moor', accounts: [{ accountId: 'li', caption: 'Moor here' }, { accountId: 'ig' }] })
  const [{ posts }] = (await at.agent.reports(sessionId, calls('read_social_posts', {}))) as [
    { posts: { mediaIds: string[]; accounts: { caption?: string }[] }[] },
  ]
  expect(posts[0]!.mediaIds).toEqual([mediaId])
  expect(posts[0]!.accounts.map(({ caption }) => caption)).toEqual(['Moor here', undefined])
})
