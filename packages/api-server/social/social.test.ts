// Posts against networks that really publish: what the founder approves stands there, once and in those words.
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { dispatchDue } from '../decisions/execution.ts'
import { uploadFolder } from '../media/uploads.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { type SocialNetworks, startSocialNetworks } from '../testing/social-tool-server.ts'

const HOUR = 3_600_000
let at: FounderAtWork
let networks: SocialNetworks
let own: { workspaceSlug: string }
let workspaceId: string
let clock = 0
const inHours = (hours: number) => new Date(Date.now() + clock + hours * HOUR).toISOString()

beforeAll(async () => {
  at = await founderAtWork({ now: () => new Date(Date.now() + clock) })
})
afterAll(() => at.close())

beforeEach(async () => {
  clock = 0
  networks = await startSocialNetworks()
  const workspace = await at.founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  workspaceId = workspace.id
  own = { workspaceSlug: workspace.slug }
  const { url, token } = networks
  await at.founder.saveCompanyMcpConnection({ workspaceId, url, token })
  return () => networks.close()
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

async function picture(bytes: Buffer) {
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
      mime_type: 'image/png',
      bytes: bytes.length,
      created_at,
    }),
  )
  return at.founder.uploadMedia({ ...own, title: 'Harbour', storageKey: key, mimeType: 'image/png' })
}

it('publishes what was approved, with each account’s own words and every byte of its pictures', async () => {
  const bytes = randomBytes(2_500_000)
  const { id: mediaId } = await picture(bytes)
  const postId = await proposed({
    media: [{ mediaId }],
    destinations: [
      { accountId: 'li', caption: ' ', settings: {} },
      { accountId: 'ig', caption: 'Ahoy!', settings: { shareToFeed: true } },
    ],
  })
  expect(networks.published).toEqual([])
  expect(await read(postId)).toMatchObject({ status: 'awaiting_approval', mediaKind: 'image' })
  expect(await approve(postId)).toMatchObject({ dispatch: { status: 'Executed' } })
  expect(networks.published).toEqual([
    { account: 'li', platform: 'linkedin', text: 'The season opens.', media: [mediaId], settings: {} },
    {
      account: 'ig',
      platform: 'instagram',
      text: 'Ahoy!',
      media: [mediaId],
      settings: { shareToFeed: true },
    },
  ])
  expect(networks.hashOfFile(mediaId)).toBe(createHash('sha256').update(bytes).digest('hex'))
  expect(await read(postId)).toMatchObject({
    status: 'published',
    action: null,
    retryableUntil: null,
    destinations: [
      { label: 'Havn', postUrl: 'https://networks.example/li/1' },
      { label: '@havn.boats', publishedAt: expect.any(String) },
    ],
  })
})

it('publishes nothing on another account than the one that was approved', async () => {
  const postId = await proposed()
  networks.state.accounts = networks.state.accounts.map(one =>
    one.id === 'x' ? { ...one, label: '@somebody' } : one,
  )
  await approve(postId)
  expect(networks.published).toMatchObject([{ account: 'li' }])
  expect(await read(postId)).toMatchObject({
    status: 'partial',
    destinations: [{ status: 'published' }, { status: 'failed', error: expect.stringContaining('approved') }],
  })
})

it('takes a better draft under the same key, and proposes it once', async () => {
  const requestKey = randomUUID()
  const send = async (given: Partial<Proposal['draft']>) =>
    at.founder.proposeSocialPost({ ...own, draft: await draftOf(given), requestKey })
  expect(await send({ text: ' ' })).toMatchObject({
    status: 'refused',
    issues: [{ message: 'Write something or attach media.' }],
  })
  networks.state.accounts[1]!.status = 'expired'
  await at.founder.checkCompanyMcpConnection({ workspaceId })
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

it('publishes again only where a network refused', async () => {
  networks.state.interrupt.set('x', () => ({ status: 'rejected', message: 'Too fast' }))
  const postId = await proposed()
  expect(await approve(postId)).toMatchObject({
    dispatch: { status: 'Failed', resultSummary: 'Published on LinkedIn. Not published on X.' },
  })
  expect(await read(postId)).toMatchObject({
    status: 'partial',
    destinations: [{ status: 'published' }, { status: 'failed', error: 'Too fast' }],
  })
  networks.state.interrupt.clear()
  const stale = await change(postId)
  await at.founder.retrySocialPost(stale)
  expect(await read(postId)).toMatchObject({ status: 'published', lastError: null })
  expect(networks.published.map(post => post.account)).toEqual(['li', 'x'])
  await expect(at.founder.retrySocialPost(stale)).rejects.toThrow('changed since you opened it')
  await expect(at.founder.retrySocialPost(await change(postId))).rejects.toThrow('can’t be published again')
})

it.each([true, false])('asks the founder where the answer got lost (it was published: %s)', async applied => {
  networks.state.interrupt.set('x', publish => {
    publish()
    throw new Error('boom')
  })
  const postId = await proposed()
  await approve(postId)
  const uncertain = await read(postId)
  expect(uncertain).toMatchObject({ status: 'uncertain', retryableUntil: null })
  await at.founder.resolveWorkspaceOperation({
    workspaceId,
    executionId: uncertain.unconfirmedExecutionId!,
    applied,
  })
  const settled = await read(postId)
  expect(settled.status).toBe(applied ? 'published' : 'partial')
  expect(Boolean(settled.retryableUntil)).toBe(!applied)
})

it('publishes again only on the account where the founder missed it', async () => {
  networks.state.interrupt.set('li', () => Promise.reject(new Error('boom')))
  networks.state.interrupt.set('x', publish => {
    publish()
    throw new Error('boom')
  })
  const postId = await proposed()
  await approve(postId)
  networks.state.interrupt.clear()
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
  expect(networks.published.map(post => post.account)).toEqual(['x', 'li'])
})

it('publishes at the chosen time, and not when that has long passed', async () => {
  const time = { kind: 'at' as const, at: inHours(5), timezone: 'Europe/Berlin' }
  const [punctual, late, cancelled] = [
    await proposed({ time }),
    await proposed({ time }),
    await proposed({ time }),
  ]
  for (const postId of [punctual, cancelled]) await approve(postId)
  expect(await read(punctual)).toMatchObject({ status: 'scheduled', scheduledAt: time.at })
  await at.founder.cancelSocialPost(await change(cancelled))
  dispatchDue(at.services)
  expect(networks.published).toEqual([])
  clock = 5.1 * HOUR
  await expect(approve(late)).rejects.toThrow('has passed')
  await dispatchDue(at.services)
  expect(await read(punctual)).toMatchObject({ status: 'published' })
  expect(await read(cancelled)).toMatchObject({ status: 'cancelled' })
  expect(networks.published).toHaveLength(2)

  const missed = await proposed({ time: { ...time, at: inHours(1) } })
  await approve(missed)
  clock += 3 * HOUR
  await dispatchDue(at.services)
  expect(await read(missed)).toMatchObject({ status: 'expired', retryableUntil: expect.any(String) })
  expect(networks.published).toHaveLength(2)
  await at.founder.retrySocialPost(await change(missed))
  expect(await read(missed)).toMatchObject({ status: 'published' })
})

it('fails where nothing can be reached, and can be cancelled before it is approved', async () => {
  const [gone, unwanted] = [await proposed(), await proposed()]
  await at.founder.cancelSocialPost(await change(unwanted))
  expect(await read(unwanted)).toMatchObject({ status: 'cancelled', action: null })
  await networks.close()
  await approve(gone)
  expect(await read(gone)).toMatchObject({
    status: 'failed',
    lastError: expect.stringContaining('tool server'),
    destinations: [{ status: 'failed' }, { status: 'failed' }],
  })
  await at.founder.removeCompanyMcpConnection({ workspaceId })
  expect(await at.founder.listSocialAccounts(own)).toMatchObject({ connected: false, accounts: [] })
  await expect(at.founder.retrySocialPost(await change(gone))).rejects.toThrow('no longer connected')
})

it('lets an agent propose, and the founder decide', async () => {
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Tell boaters' })
  const [known] = (await at.agent.reports(sessionId, calls('read_social_posts', {}))) as [
    { accounts: { accountId: string }[] },
  ]
  expect(known.accounts.map(({ accountId }) => accountId)).toEqual(['li', 'x', 'ig'])
  const [{ postId }] = (await at.agent.reports(
    sessionId,
    calls('propose_social_post', {
      text: 'Ahoy',
      accounts: [{ accountId: 'li' }],
      reason: 'Spring is here.',
    }),
  )) as [{ postId: string }]
  expect(await read(postId)).toMatchObject({ status: 'awaiting_approval', reason: 'Spring is here.' })
  expect(networks.published).toEqual([])
  await approve(postId)
  expect(networks.published).toMatchObject([{ text: 'Ahoy' }])
})
