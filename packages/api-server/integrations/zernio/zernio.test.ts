/*
 * Runs the integration's functions against a local service that is started afresh for each test,
 * and checks both what they answer and what the service then holds. A test first sets the
 * service's state or queues entries in `zernio.faults`, which pair a request with a way to go
 * wrong, then makes the call. The central question is whether a change happens once, and is
 * reported as done, refused or unconfirmed, when its answer goes astray. The helpers share
 * `zernio` and `access`, so they work only once `beforeEach` has run.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it } from 'vitest'
import { Refusal } from '../../refusal.ts'
import type { Fault } from '../../testing/outside-service.ts'
import { startZernio, type ZernioStandIn } from '../../testing/zernio/stand-in.ts'
import { readAccounts, readProfiles } from './accounts.ts'
import { readAds } from './ads.ts'
import { replyPrivately, sendMessage } from './answers.ts'
import type { ZernioAccess } from './ask-zernio.ts'
import { readConversations } from './inbox.ts'
import { startConversation } from './lead-messages.ts'
import { uploadFile } from './media.ts'
import { toCents, toUnits } from './money.ts'
import { checkPost, findPost, handOverPost, readPost, retryPost } from './posts.ts'
import { metricsOf } from './results.ts'
import { changeAdBudget, startAd, switchAd } from './run-ads.ts'

let zernio: ZernioStandIn
let access: ZernioAccess
// The seeded records are what the helpers below refer to: comment c1 for the private reply,
// conversation d1 for the message. The function returned at the end is run by Vitest after each
// test, and closes the service.
beforeEach(async () => {
  zernio = await startZernio()
  access = zernio
  zernio.inbox.reachable.add('ada')
  zernio.inbox.commentedPosts.push({
    id: 'p1',
    accountId: 'ig',
    platform: 'instagram',
    content: 'Ahoy',
    createdTime: '2026-03-01T09:00:00Z',
    comments: [
      {
        id: 'c1',
        message: 'Berths?',
        createdTime: '2026-03-01T10:00:00Z',
        from: { name: 'Ada', username: 'ada' },
      },
    ],
  })
  zernio.inbox.conversations.push({
    id: 'd1',
    accountId: 'x',
    platform: 'twitter',
    participantName: 'Ada',
    participantUsername: 'ada',
    messages: [],
  })
  return () => zernio.close()
})

/**
 * Each caption equals the text, so `bodyOf` sends no `customContent`.
 */
const order = {
  text: 'Ahoy',
  media: [],
  destinations: ['li', 'x'].map(accountId => ({
    accountId,
    platform: accountId === 'x' ? 'x' : 'linkedin',
    caption: 'Ahoy',
    settings: {},
  })),
}
/**
 * The reference is fixed, so calling this twice in one test repeats the same request id.
 */
const post = () => handOverPost(access, order, { reference: 'ours', at: new Date().toISOString() })
const ad = () =>
  startAd(
    access,
    {
      kind: 'boost',
      reference: 'our-ad',
      name: 'Ahoy',
      platform: 'linkedin',
      accountId: 'li',
      adAccountId: 'card',
      dailyBudgetCents: 1999,
      endsAt: '2026-04-11T00:00:00.000Z',
      audience: { kind: 'reach', countries: ['SE'], ageMin: 18, ageMax: 65 },
      goal: 'traffic',
      networkPostId: 'post-1',
    },
    'key-1',
  )
const message = () =>
  sendMessage(access, { conversationId: 'd1', accountId: 'x', text: 'Hello', requestKey: 'key-2' })
const first = () => startConversation(access, { accountId: 'x', handle: '@ada', text: 'Hello' })
const aside = () => replyPrivately(access, { postId: 'p1', commentId: 'c1', accountId: 'ig', text: 'Hello' })

/**
 * Label, request that a fault must match, the change, what the service made of it, and whether the
 * change carries a key. The fourth entry is a function because the table is built before
 * `beforeEach` assigns `zernio`. For first messages, `slice(1)` leaves out the seeded
 * conversation.
 */
const CHANGES: [string, string, () => Promise<{ state: string }>, () => unknown[], isKeyed: boolean][] = [
  ['a post', 'POST /v1/posts', post, () => zernio.posts.posts, true],
  ['an ad', 'POST /v1/ads/boost', ad, () => zernio.ads.ads, true],
  [
    'a message',
    'POST /v1/inbox/conversations/d1/messages',
    message,
    () => zernio.inbox.conversations[0]!.messages,
    true,
  ],
  [
    'a first message',
    'POST /v1/inbox/conversations',
    first,
    () => zernio.inbox.conversations.slice(1),
    false,
  ],
  ['a private reply', 'POST /v1/inbox/comments', aside, () => zernio.inbox.privateReplies, false],
]

// Each change meets each fault. After a lost answer, a keyed change is asked for again and ends as
// done, still made once; one without a key isn't repeated and stays unconfirmed. A dropped request
// shows the difference in the count: 1 with a key, 0 without. A 403 is a plain no, so nothing is
// made and nothing is left open.
it.each(
  CHANGES.flatMap(([what, on, change, made, isKeyed]) =>
    (
      [
        ['lost', isKeyed ? 'done' : 'unconfirmed', 1],
        ['cut off', isKeyed ? 'done' : 'unconfirmed', 1],
        ['dropped', isKeyed ? 'done' : 'unconfirmed', isKeyed ? 1 : 0],
        ['page', isKeyed ? 'done' : 'unconfirmed', isKeyed ? 1 : 0],
        [503, 'unconfirmed', 0],
        ['failed after', 'unconfirmed', 1],
        [403, 'refused', 0],
      ] as [Fault['does'], string, number][]
    ).map(([does, state, times]) => ({ what, on, change, made, does, state, times })),
  ),
)('$what happens $times times when its answer is $does, and is $state', async given => {
  const { on, change, made, does, state, times } = given
  // The fault strikes once, so a second try gets through.
  zernio.faults.push({ on, does, times: 1 })
  expect(await change()).toMatchObject({ state })
  // The state alone wouldn't show a change that was made twice.
  expect(made()).toHaveLength(times)
})

// Only keyed changes are tried again, so only they can meet a second, different answer. A `then`
// of 0 marks the case in which the service goes away altogether.
it.each(
  CHANGES.filter(([, , , , isKeyed]) => isKeyed).flatMap(change =>
    [429, 400, 0].map(then => [...change, then] as const),
  ),
)(
  '%s whose answer got lost is not taken for refused because the next try is turned away',
  async (_what, on, change, made, _isKeyed, then) => {
    // The second fault has no `times`, so it isn't limited to one try.
    zernio.faults.push({ on, does: 'lost', times: 1 }, { on, does: then })
    // Not awaited yet, so that the service can be closed between two tries.
    const sent = change()
    if (!then) {
      // Closing before the first try has arrived would leave nothing made, and the case would
      // prove nothing.
      await expect.poll(made).toHaveLength(1)
      await zernio.close()
    }
    // A 400 to the second try says nothing about the first, which did make something. Reporting
    // "refused" would invite the user to send it again.
    expect(await sent).toEqual({ state: 'unconfirmed' })
    expect(made()).toHaveLength(1)
  },
)

it('knows its own post among others, also where no answer ever came', async () => {
  // Without `times` the fault outlasts the retries, so no try gets an answer although the post
  // exists.
  zernio.faults.push({ on: 'POST /v1/posts', does: 'lost' })
  expect(await post()).toEqual({ state: 'unconfirmed' })
  const place = { profileId: 'harbour', since: '2026-01-01T00:00:00Z' }
  expect(await findPost(access, { ...place, reference: 'ours' })).toMatchObject({ id: 'post-1' })
  expect(await findPost(access, { ...place, reference: 'others' })).toBeNull()
  // Emptying the array in place lifts the fault, so the next call hears the service's objection.
  zernio.faults.length = 0
  // Same words under another reference: the post that stands there carries 'ours', not 'second',
  // so it isn't taken for this one.
  const again = await handOverPost(access, order, { reference: 'second', at: new Date().toISOString() })
  expect(again).toMatchObject({ state: 'refused', reason: expect.stringContaining('same text') })
})

it('says of a post that is moved to another hour that the first one is still to be cancelled', async () => {
  const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString()
  // Four hours ahead, so the first post is still 'scheduled' at all destinations when the second
  // is refused. That selects the reason that advises cancelling.
  await handOverPost(access, order, { reference: 'at noon', at: inHours(4) })
  const moved = await handOverPost(access, order, { reference: 'at six', at: inHours(10) })
  expect(moved).toMatchObject({ state: 'refused', reason: expect.stringContaining('Cancel that post') })
})

it('lets no row that lacks something hide the others', async () => {
  await post()
  await ad()
  // A post without our mark, whose destination lacks even an account id. It is put in front, so
  // the search has to get past it.
  const bare = { metadata: {}, platforms: [{ platform: 'twitter' }] }
  zernio.posts.posts.unshift({ ...zernio.posts.posts[0]!, ...(bare as object), _id: 'theirs' })
  expect(await findPost(access, { reference: 'ours', since: '2026-01-01' })).toMatchObject({ id: 'post-1' })
  // An ad with an empty id can't be named again. The expected array has one row, so this ad must
  // be left out without costing the other.
  zernio.ads.ads.push({ ...zernio.ads.ads[0]!, _id: '' })
  const { ads } = await readAds(access, { profileId: 'harbour', from: '2026-03-01', to: '2026-03-31' })
  expect(ads).toMatchObject([{ id: 'ad-1' }])
})

it('follows a post that one network refuses, and publishes there again alone', async () => {
  zernio.posts.refusals.set('x', 'Too long')
  await post()
  // The first two readings are passed over; the final statuses are expected at the third.
  await readPost(access, 'post-1')
  await readPost(access, 'post-1')
  expect((await readPost(access, 'post-1')).destinations).toMatchObject([
    { accountId: 'li', status: 'published', postUrl: expect.stringContaining('https://') },
    { accountId: 'x', status: 'failed', error: 'Too long' },
  ])
  zernio.posts.refusals.clear()
  expect(await retryPost(access, 'post-1')).toMatchObject({ state: 'done' })
  // `{}` matches whatever the first account shows, so only the retried one is checked here.
  expect((await readPost(access, 'post-1')).destinations).toMatchObject([{}, { status: 'published' }])
})

it('says what a network objects to, by our names, and sends files without the key', async () => {
  // The objection is filed under the service's word 'twitter' and must come back as 'x'.
  zernio.posts.objections.set('twitter', 'A post on X holds 280 characters.')
  expect(await checkPost(access, order)).toEqual([
    { platform: 'x', message: 'A post on X holds 280 characters.' },
  ])
  const folder = await mkdtemp(join(tmpdir(), 'quorvane-upload-'))
  const path = join(folder, 'quay.png')
  await writeFile(path, 'a picture')
  // Called twice: once with the file in place, and once after its folder is gone, when `stat`
  // fails before the service is asked for anything.
  const upload = () => uploadFile(access, { path, name: 'Quay & co.png', type: 'image/png' })
  expect(zernio.posts.files.get(await upload())?.toString()).toBe('a picture')
  await rm(folder, { recursive: true })
  // Nothing was published: that is certain, and no question for the founder.
  await expect(upload()).rejects.toBeInstanceOf(Refusal)
})

it('reads accounts by our names, and offers what each of them really allows', async () => {
  const account = { username: '@havn', isActive: true, canPost: true }
  zernio.accounts.accounts = [
    { ...account, id: 'x', platform: 'twitter' },
    { ...account, id: 'ads', platform: 'xads' },
    { ...account, id: 'tt', platform: 'tiktok', isForBusiness: true },
    { ...account, id: 'gone', platform: 'facebook', isActive: false },
  ]
  // Three rows for four accounts: the one on 'xads' is left out. The inactive one stays in the
  // list but can't publish, although its `canPost` is true.
  expect(await readAccounts(access, 'harbour')).toMatchObject([
    { id: 'x', platform: 'x', status: 'active', publishing: 'available', privacyLevels: [] },
    { id: 'tt', privacyLevels: ['PUBLIC_TO_EVERYONE'] },
    { id: 'gone', status: 'disconnected', publishing: 'unavailable' },
  ])
})

it('reads again where the service was only busy, and hides no account behind one that fails', async () => {
  // Each fault strikes once, so the reading has to outlast a 429 and a 502.
  zernio.faults.push(
    { on: 'GET /v1/inbox', does: 429, times: 1 },
    { on: 'GET /v1/inbox', does: 502, times: 1 },
  )
  zernio.inbox.conversations[0]!.messages.push({
    id: 'm',
    direction: 'incoming',
    message: 'Hello',
    senderName: 'Ada',
    createdAt: '2026-03-01T09:00:00Z',
  })
  // This account's failure must appear under `errors`, beside the row of the account that works.
  zernio.inbox.failing.set('ig', 'Sign in again.')
  expect(await readConversations(access, { profileId: 'harbour' })).toMatchObject({
    rows: [{ id: 'd1', platform: 'x', isUnread: true }],
    errors: ['@ig: Sign in again.'],
  })
})

// These faults have no `times`, so trying again doesn't help and the error reaches the caller.
// Where the service gives no words of its own, a sentence of ours must stand in; where its words
// repeat the key, the key is replaced by "…".
it.each<[string, Fault, string]>([
  ['a wrong key', { on: '', does: 401 }, 'does not accept this API key'],
  ['a wrong key without words', { on: '', does: 401, body: { error: null } }, 'does not accept this key'],
  [
    'a no by its code alone',
    { on: '', does: 403, body: { error: null, code: 'ADS_ADDON_REQUIRED' } },
    'has no ads',
  ],
  ['its own trouble', { on: '', does: 500 }, 'has trouble'],
  ['an answer without its list', { on: '', does: { without: ['profiles'] } }, 'can’t read'],
  ['an answer of another kind', { on: '', does: 200, body: { profiles: 7 } }, 'can’t read'],
  [
    'an error that repeats the key',
    { on: '', does: 400, body: { error: 'sk_stand_in_key is bad' } },
    '… is bad',
  ],
])('tells %s in a sentence', async (_what, fault, sentence) => {
  zernio.faults.push(fault)
  // A rejection becomes its message. Should the call succeed, `told` would be no sentence and the
  // next check would fail.
  const told = await readProfiles(access).catch((cause: Error) => cause.message)
  expect(told).toContain(sentence)
  expect(told).not.toContain(zernio.key)
})

it('counts money in units there and in cents here', async () => {
  expect(await ad()).toMatchObject({ ad: { dailyBudgetCents: 1999, reference: 'our-ad', countries: ['SE'] } })
  // 1999 cents leave as 19.99 units, and the line above shows them coming back as 1999.
  expect(zernio.ads.orders).toMatchObject([{ budgetAmount: 19.99 }])
  await changeAdBudget(access, 'ad-1', 10)
  expect(zernio.ads.ads[0]?.budget.amount).toBe(0.1)
  // 1.005 × 100 gives 100.49999999999999, which would round to 100; cutting it to 15 digits first
  // gives 100.5, hence 101. Conversions are no money, so 0.5 stays as it is.
  zernio.ads.ads[0]!.days = [{ date: '2026-03-02', spend: 1.005, conversions: 0.5, purchaseValue: 3 }]
  const { ads } = await readAds(access, { profileId: 'harbour', from: '2026-03-01', to: '2026-03-31' })
  expect(ads).toMatchObject([{ spendCents: 101, results: 0.5, revenueCents: 300 }])
  expect([toUnits(toCents(0.29)), toCents(19.99), toCents(1e7)]).toEqual([0.29, 1999, 1e9])
  expect(() => toCents(Number.NaN)).toThrow()
})

it('ends a list of ads that says for ever that there is more', async () => {
  await ad()
  zernio.faults.push({ on: 'GET /v1/ads', does: 'endless' })
  const read = readAds(access, { profileId: 'harbour', from: '2026-03-01', to: '2026-03-31' })
  // The reading has to stop by itself and admit that it is incomplete. One expected row also means
  // that further pages add no second 'ad-1'.
  expect(await read).toMatchObject({ ads: [{ id: 'ad-1' }], isComplete: false })
})

it('takes a switch for done only when the ad stands so', async () => {
  await ad()
  expect(await switchAd(access, 'ad-1', 'paused')).toMatchObject({ state: 'done' })
  // Pausing a paused ad is done too: where the service reports nothing updated, `switchAd` reads
  // the ad and compares its status.
  expect(await switchAd(access, 'ad-1', 'paused')).toMatchObject({ state: 'done' })
  // The answer to the switch is lost and reading the ad fails as well, so nothing can settle how
  // it stands.
  zernio.faults.push(
    { on: 'PUT /v1/ads/ad-1/status', does: 'lost', times: 1 },
    { on: 'GET /v1/ads/ad-1', does: 500, times: 1 },
  )
  expect(await switchAd(access, 'ad-1', 'active')).toEqual({ state: 'unconfirmed' })
  // With a single try and the ad still under review, it is certain that this call changed nothing,
  // so it is refused. The reason shows the status with a space for the underscore.
  zernio.ads.ads[0]!.status = 'pending_review'
  expect(await switchAd(access, 'ad-1', 'active')).toMatchObject({
    state: 'refused',
    reason: expect.stringContaining('pending review'),
  })
  // The same standing after a lost first try proves less: that try may have switched the ad and
  // caused the review.
  zernio.faults.push({ on: 'PUT /v1/ads/ad-1/status', does: 'lost', times: 1 })
  expect(await switchAd(access, 'ad-1', 'active')).toEqual({ state: 'unconfirmed' })
})

it('takes a 0 for no number where others were active', () => {
  // Keeps only the readings that have a number, as "id value", so a gap shows up as a missing
  // entry.
  const told = (numbers: Parameters<typeof metricsOf>[0]) =>
    metricsOf(numbers).flatMap(({ id, status, value }) => (status === 'available' ? `${id} ${value}` : []))
  // Three likes prove activity, so the zeros of views and clicks are gaps, while comments may
  // truly be 0.
  expect(told({ views: 0, likes: 3, comments: 0, clicks: 0 })).toEqual(['likes 3', 'comments 0'])
  expect(told({ views: 0, likes: 0 })).toEqual(['views 0', 'likes 0'])
  expect(told(null)).toEqual([])
})
