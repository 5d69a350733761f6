// Ads against a network that really runs them: what the founder approves starts there once, and never beyond the
// month's ceiling.
import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AdDraft } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { uploadFolder } from '../media/uploads.ts'
import { calls } from '../sample/sample-agent.ts'
import { followPosts } from '../social/follow-posts.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { STRANGERS_KEY, startZernio, type ZernioStandIn } from '../testing/zernio/stand-in.ts'
import { followAds } from './follow-ads.ts'

const TODAY = '2026-03-28'
let at: FounderAtWork
let zernio: ZernioStandIn
let port = 0
let today = TODAY
let time = '09:00'
const now = () => new Date(`${today}T${time}:00Z`)
let own: { workspaceSlug: string }
let workspaceId: string
let mediaId: string

beforeAll(async () => {
  const first = await startZernio()
  at = await founderAtWork({ now, clocks: false, zernioAddress: first.address })
  port = Number(new URL(first.address).port)
  await first.close()
})
afterAll(() => at.close())

beforeEach(async () => {
  today = TODAY
  time = '09:00'
  zernio = await startZernio({ now, port })
  const workspace = await at.founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  workspaceId = workspace.id
  own = { workspaceSlug: workspace.slug }
  await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
  await ceiling(20_000)
  mediaId = await image()
  return async () => {
    // The next network has ads of the same names, which are none of this company's.
    await at.founder.removeZernioConnection({ workspaceId })
    await zernio.close()
  }
})

async function image() {
  const { store } = at.services
  const key = randomUUID()
  const folder = uploadFolder(store, workspaceId)
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, key), 'a picture')
  const common = { workspace_id: workspaceId, mime_type: 'image/png', created_at: TODAY }
  store.write(() => store.insert('uploads', { ...common, key, bytes: 9 }))
  const saved = { ...own, title: 'Berths', storageKey: key, mimeType: 'image/png' }
  return (await at.founder.uploadMedia(saved)).id
}

async function ceiling(amountCents: number) {
  const { revision } = await at.founder.getAdCeiling(own)
  const input = { amountCents, currency: 'EUR', expectedRevision: revision }
  return at.founder.setAdCeiling({ ...own, input })
}

const launch = (change: Partial<Extract<AdDraft, { op: 'launch' }>> = {}): AdDraft => ({
  op: 'launch',
  accountId: 'li',
  adAccountId: 'card',
  headline: 'Berths by phone?',
  body: 'Not any more.',
  linkUrl: 'https://havn.example/',
  callToAction: 'SIGN_UP',
  mediaId,
  dailyBudgetCents: 2000,
  endsAt: '2026-04-11T00:00:00.000Z',
  audience: { kind: 'reach', countries: ['SE'], ageMin: 18, ageMax: 65 },
  missionId: null,
  ...change,
})
const propose = (draft: AdDraft, requestKey: string = randomUUID()) =>
  at.founder.proposeAd({ ...own, input: { draft, requestKey } })
async function approve() {
  const [row] = await at.founder.listDecisionQueue(own)
  if (row?.kind !== 'action') throw new Error('Nothing waits.')
  return at.founder.decideAction({
    actionId: row.id,
    decision: 'approve',
    expectedActionHash: row.actionHash,
  })
}
const run = async (draft: AdDraft) => {
  const { adId } = await propose(draft)
  return { adId, ...(await approve()) }
}
const report = () => at.founder.listAds({ ...own, input: { days: 28 } })
const questions = () =>
  at.services.store.all(
    'SELECT 1 FROM notifications WHERE workspace_id = ? AND waits_for IN (SELECT id FROM executions)',
    workspaceId,
  )
const states = () =>
  at.services.store
    .all<{ state: string }>('SELECT state FROM executions WHERE workspace_id = ? ORDER BY rowid', workspaceId)
    .map(({ state }) => state)

it('starts exactly the approved ad, once, and counts it under the ceiling', async () => {
  const key = randomUUID()
  const { adId } = await propose(launch(), key)
  expect(await propose(launch(), key)).toEqual({ adId })
  expect(await at.founder.listDecisionQueue(own)).toMatchObject([
    {
      risk: 'Spend',
      payload: { maxSpendCents: 28_000, currency: 'EUR', labels: { adAccount: 'Havn card' } },
    },
  ])
  expect(await report()).toMatchObject({ pending: [{ adId, status: 'awaiting_approval' }], ads: [] })
  expect(zernio.ads.orders).toEqual([])
  // The answer gets lost: asked again, the network gives the same ad.
  zernio.faults.push({ on: 'POST /v1/ads/create', does: 'lost', times: 1 })
  expect((await approve()).dispatch).toMatchObject({ status: 'Executed' })
  expect(zernio.ads.orders).toMatchObject([
    { body: 'Not any more.', budgetAmount: 20, endDate: '2026-04-11T00:00:00.000Z', countries: ['SE'] },
  ])
  expect(zernio.posts.files.get(String(zernio.ads.orders[0]?.imageUrl))?.toString()).toBe('a picture')
  const now = await report()
  expect(now).toMatchObject({ pending: [], ads: [{ canChange: true, quorvane: { adId, status: 'active' } }] })
  // Four days of March are left.
  expect(now.ceiling).toMatchObject({ committedCents: 8000, leftCents: 12_000 })
})

it('shows an ad in the United Kingdom, also where the founder wrote UK', async () => {
  const audience = { kind: 'reach' as const, countries: ['UK'], ageMin: 18, ageMax: 65 }
  expect((await run(launch({ audience }))).dispatch).toMatchObject({ status: 'Executed' })
  expect(zernio.ads.orders).toMatchObject([{ countries: ['GB'] }])
})

it('shows an ad that runs among the others, also while its network hasn’t listed it', async () => {
  const { adId } = await run(launch())
  const unlisted = zernio.ads.ads.splice(0)
  expect(await report()).toMatchObject({ pending: [], ads: [{ status: 'active', quorvane: { adId } }] })
  zernio.ads.ads.push(...unlisted)
  expect((await report()).ads).toHaveLength(1)
})

it('asks for the last draft alone when the answer to an earlier one got lost', async () => {
  const key = randomUUID()
  await propose(launch(), key)
  const { adId } = await propose(launch({ dailyBudgetCents: 1000 }), key)
  expect(await at.founder.listDecisionQueue(own)).toMatchObject([
    { payload: { adId, intent: { dailyBudgetCents: 1000 } } },
  ])
})

it('lets nothing beyond the ceiling: when proposed, when approved, and when it starts', async () => {
  await expect(propose(launch({ dailyBudgetCents: 5001 }))).rejects.toThrow(
    'This could spend €200.04 in March; €200.00 is left under the ceiling.',
  )
  await propose(launch({ dailyBudgetCents: 5000 }))
  await ceiling(19_999)
  await expect(approve()).rejects.toThrow('€199.99 is left')
  await ceiling(20_000)
  // An ad of ours spent more than was known here.
  const { store } = at.services
  const common = { workspace_id: workspaceId, created_at: TODAY, updated_at: TODAY }
  const document = {
    name: 'Old',
    platform: 'x',
    currency: 'EUR',
    dailyBudgetCents: 1,
    endsAt: null,
    lastError: null,
  }
  store.write(() =>
    store.insert('ads', { ...common, id: 'old', status: 'active', document: JSON.stringify(document) }),
  )
  zernio.ads.ads.push({
    ...theirs,
    campaignName: 'Quorvane old',
    status: 'completed',
    days: [{ date: '2026-03-02', spend: 0.01 }],
  })
  expect((await approve()).dispatch).toMatchObject({
    status: 'Failed',
    resultSummary: 'This could spend €200.00 in March; €199.99 is left under the ceiling.',
  })
  expect(zernio.ads.orders).toEqual([])
  expect((await report()).pending).toMatchObject([
    { status: 'failed', lastError: expect.stringContaining('€199.99 is left') },
  ])
})

/** Made in the network's own manager. */
const theirs = {
  _id: 'theirs',
  name: 'By hand',
  platform: 'twitter',
  status: 'active',
  platformAdAccountId: 'elsewhere',
  budget: { amount: 1, type: 'daily' },
  days: [],
}

it('starts no ad on an account that was switched off since it was proposed, until it is on again', async () => {
  await propose(launch())
  const switchOn = async (accountIds: string[]) => {
    const { connectionId, revision } = await at.founder.listSocialAccounts(own)
    const place = { ...own, connectionId: connectionId!, expectedRevision: revision! }
    await at.founder.setSocialAccounts({ ...place, accountIds })
  }
  await switchOn(['x'])
  await expect(approve()).rejects.toThrow('Publishing to Havn is switched off.')
  await switchOn(['x', 'li'])
  expect(await approve()).toMatchObject({ status: 'Executed' })
  expect(zernio.ads.orders).toHaveLength(1)
})

it('refuses what the network would not take, before the founder approves it', async () => {
  await expect(propose(launch({ adAccountId: 'old' }))).rejects.toThrow('The card has expired.')
  await expect(
    propose(launch({ audience: { kind: 'saved', audienceId: 'skippers', name: 'Everyone' } })),
  ).rejects.toThrow('This saved audience changed.')
  await expect(propose(launch({ accountId: 'x' }))).rejects.toThrow('Boost a published post there instead.')
  await expect(propose(launch({ dailyBudgetCents: 99 }))).rejects.toThrow('no less than €1.00 a day')
  await expect(
    propose(launch({ audience: { kind: 'reach', countries: ['SE'], ageMin: 30, ageMax: 65 } })),
  ).rejects.toThrow('LinkedIn can’t limit ads by age')
  zernio.ads.payers[0]!.currency = 'USD'
  await expect(propose(launch())).rejects.toThrow(
    'This ad account pays in USD, and your monthly ceiling is in EUR.',
  )
})

it('lets an ad account that names no currency pay for nothing, and stand in the way of no other', async () => {
  zernio.ads.payers.unshift({ id: 'vague' }, { name: 'Nameless' })
  await expect(propose(launch({ adAccountId: 'vague' }))).rejects.toThrow('does not say in which currency')
  expect((await run(launch())).dispatch).toMatchObject({ status: 'Executed' })
})

it('changes, pauses and resumes an ad; spending less is always possible', async () => {
  const { adId } = await run(launch())
  await ceiling(100)
  await expect(propose({ op: 'budget', adId, dailyBudgetCents: 2001 })).rejects.toThrow('is left under')
  await run({ op: 'budget', adId, dailyBudgetCents: 1000 })
  expect(zernio.ads.ads[0]?.budget.amount).toBe(10)
  expect((await report()).ads[0]?.quorvane).toMatchObject({ dailyBudgetCents: 1000, status: 'active' })
  await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  expect(await report()).toMatchObject({
    ceiling: { committedCents: 0 },
    ads: [{ quorvane: { status: 'paused', lastError: null } }],
  })
  await expect(propose({ op: 'resume', adId })).rejects.toThrow('is left under')
  await ceiling(4000)
  await run({ op: 'resume', adId })
  expect(zernio.ads.ads[0]?.status).toBe('active')
  expect((await at.founder.getAdCeiling(own)).committedCents).toBe(4000)
})

it.each<[string, () => unknown]>([
  ['another ad account pays for it', () => (zernio.ads.payers[0]!.id = 'private')],
  ['it is paid in another currency', () => (zernio.ads.payers[0]!.currency = 'GBP')],
  [
    'another account publishes it',
    () => {
      zernio.accounts.accounts[0]!.id = 'somebody'
      return at.founder.checkZernioConnection({ workspaceId })
    },
  ],
])('starts no ad when %s than the founder approved', async (_what, change) => {
  await propose(launch())
  await change()
  expect((await approve()).dispatch).toMatchObject({
    status: 'Failed',
    resultSummary: expect.stringContaining('Propose the ad anew'),
  })
  expect(zernio.ads.orders).toEqual([])
})

it('starts an ad whose accounts were renamed, and says their new names before the founder’s yes', async () => {
  await propose(launch())
  zernio.accounts.accounts[0]!.username = 'Havn AB'
  zernio.ads.payers[0]!.name = 'Company card'
  await at.founder.checkZernioConnection({ workspaceId })
  await report()
  expect(await at.founder.listDecisionQueue(own)).toMatchObject([
    { payload: { labels: { account: 'Havn AB', adAccount: 'Company card' } } },
  ])
  expect((await approve()).dispatch).toMatchObject({ status: 'Executed' })
})

it.each<[string, Partial<ZernioStandIn['ads']['changes']>, string]>([
  [
    'a higher budget',
    { budget: { amount: 200, type: 'daily' } },
    'spends €200.00 a day, not €20.00 as approved',
  ],
  ['a later end', { schedule: { endDate: '2026-05-11T00:00:00Z' } }, 'end it after May 10, 2026'],
  ['other countries', { targeting: { geo_locations: { countries: ['US'] } } }, 'shows it in US'],
])('stops an ad at once that its network runs with %s', async (_what, changes, sentence) => {
  zernio.ads.changes = changes
  const { dispatch } = await run(launch())
  expect(dispatch?.resultSummary).toContain(sentence)
  expect(zernio.ads.ads[0]?.status).toBe('paused')
  expect(await report()).toMatchObject({
    ceiling: { committedCents: 0 },
    ads: [{ quorvane: { status: 'paused', lastError: expect.stringContaining('So it was paused.') } }],
  })
})

it('lets an ad run whose budget the founder raises while another look asks its network', async () => {
  const { adId } = await run(launch({ dailyBudgetCents: 1000 }))
  // Lists leave it out, so it is asked for by itself.
  zernio.ads.ads[0]!.profileId = 'another'
  const { hear } = zernio.ears
  zernio.ears.hear = async asked => {
    if (asked !== 'GET /v1/ads/ad-1') return
    zernio.ears.hear = hear
    await run({ op: 'budget', adId, dailyBudgetCents: 1200 })
  }
  await followAds(at.services)
  expect(zernio.ads.ads).toMatchObject([{ status: 'active', budget: { amount: 12 } }])
  expect(await report()).toMatchObject({ ads: [{ quorvane: { status: 'active', lastError: null } }] })
})

it('counts what an ad really spends that could not be stopped', async () => {
  zernio.ads.changes = { budget: { amount: 30, type: 'daily' } }
  zernio.faults.push({ on: 'PUT /v1/ads/ad-1/status', does: 500 })
  await run(launch())
  expect(await report()).toMatchObject({
    ceiling: { committedCents: 12_000 },
    ads: [{ quorvane: { status: 'mismatch', lastError: expect.stringContaining('could not be paused') } }],
  })
})

it('counts an ad that can’t be paused after its last day for as long as it runs', async () => {
  await run(launch({ dailyBudgetCents: 1000 }))
  today = '2026-04-11'
  const { committedCents } = await at.founder.getAdCeiling(own)
  zernio.faults.push({ on: 'PUT /v1/ads/ad-1/status', does: 500 })
  await followAds(at.services)
  expect([committedCents, (await at.founder.getAdCeiling(own)).committedCents]).toEqual([0, 20 * 1000])
  zernio.faults.length = 0
  await followAds(at.services)
  expect((await at.founder.getAdCeiling(own)).committedCents).toBe(0)
})

it('holds no money for good for an ad that could not be paused, and that nobody can look after any more', async () => {
  await run(launch())
  today = '2026-04-11'
  zernio.faults.push({ on: 'PUT /v1/ads/ad-1/status', does: 500 })
  await followAds(at.services)
  await at.founder.saveZernioConnection({ workspaceId, key: STRANGERS_KEY })
  today = '2026-05-01'
  await followAds(at.services)
  expect((await at.founder.getAdCeiling(own)).committedCents).toBe(0)
})

it.each(['rejected', 'error'])('takes an ad for none whose network says “%s”', async status => {
  zernio.ads.changes = { status }
  expect((await run(launch())).dispatch).toMatchObject({
    status: 'Failed',
    resultSummary: expect.stringContaining('rejected'),
  })
  expect(await report()).toMatchObject({
    ceiling: { committedCents: 0 },
    ads: [{ canChange: false, quorvane: { refused: launch() } }],
  })
})

it('takes no ad for paused that its network lets run, and starts none whose last day has passed', async () => {
  await run(launch())
  zernio.faults.push({ on: 'PUT /v1/ads/ad-1/status', does: 'dropped' })
  const pause = at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  await expect(pause).rejects.toThrow('may still run')
  expect((await report()).ads[0]?.quorvane).toMatchObject({ status: 'active' })
  await propose(launch({ dailyBudgetCents: 1000 }))
  today = '2026-04-12'
  await expect(approve()).rejects.toThrow('The last day of this ad has passed.')
})

it('stops an ad itself whose last day has passed', async () => {
  await run(launch())
  zernio.ads.ads[0]!.schedule = {}
  today = '2026-04-11'
  await followAds(at.services)
  expect(zernio.ads.ads[0]?.status).toBe('paused')
  expect(await report()).toMatchObject({
    ads: [{ quorvane: { lastError: 'Its last day has passed. So it was paused.' } }],
  })
})

it.each([
  ['was paused here, and switched on again at its network', 'paused'],
  ['is of a profile that is no longer chosen', 'active'],
])('counts and stops an ad that %s', async (_what, before) => {
  await run(launch())
  const [ad] = zernio.ads.ads
  if (before === 'paused') await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  else ad!.profileId = 'another'
  Object.assign(ad!, { status: 'active', schedule: {}, days: [{ date: '2026-04-02', spend: 20 }] })
  today = '2026-04-11'
  await followAds(at.services)
  expect(ad!.status).toBe('paused')
  expect((await at.founder.getAdCeiling(own)).spentCents).toBe(2000)
  // Nobody looks after it any more, once its network told the last hours too.
  today = '2026-04-12'
  await followAds(at.services)
  zernio.requests.length = 0
  await followAds(at.services)
  expect(zernio.requests).toEqual([])
})

it('frees the money of an ad that was deleted at its network, and pauses none that is gone', async () => {
  await run(launch())
  zernio.ads.ads.length = 0
  time = '09:10'
  await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  expect((await at.founder.getAdCeiling(own)).committedCents).toBe(0)
  await expect(at.founder.pauseAd({ ...own, input: { providerAdId: 'theirs' } })).rejects.toThrow('not found')
})

it.each([
  ['the key expired', 401],
  ['the key is another customer’s', null],
])(
  'tells the founder once that an ad can’t be followed when %s, and holds its money',
  async (_why, status) => {
    await run(launch())
    time = '09:10'
    const refuse = () => status && zernio.faults.push({ on: 'GET /v1/ads', does: status })
    const news = async () =>
      (await at.founder.listNotifications({ workspaceId })).items.filter(({ title }) =>
        title.includes('can’t be followed'),
      ).length
    const connect = (key: string) => at.founder.saveZernioConnection({ workspaceId, key })
    for (const times of [1, 2]) {
      refuse()
      if (!status) await connect(STRANGERS_KEY)
      await followAds(at.services)
      await followAds(at.services)
      expect(await news()).toBe(times)
      expect(await troubles()).toMatchObject([{ title: '“Berths by phone?” can’t be followed' }])
      expect((await at.founder.getAdCeiling(own)).committedCents).toBe(8000)
      zernio.faults.length = 0
      await connect(zernio.key)
      await followAds(at.services)
      expect(await troubles()).toEqual([])
    }
  },
)

it('counts today’s spending once, and in no other currency', async () => {
  const { adId } = await run(launch())
  // Four days of March at €20.00, of which today took €15.00.
  zernio.ads.ads[0]!.days = [{ date: TODAY.slice(0, 10), spend: 15 }]
  expect((await report()).ceiling).toMatchObject({ spentCents: 1500, committedCents: 6500 })
  await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  await ceiling(7999)
  await expect(propose({ op: 'resume', adId })).rejects.toThrow('€65.00 in March; €64.99 is left')
  expect((await ceiling(8000)).leftCents).toBe(6500)
  await run({ op: 'resume', adId })
  expect(await at.founder.getAdCeiling(own)).toMatchObject({ committedCents: 6500, leftCents: 0 })
  const { revision } = await at.founder.getAdCeiling(own)
  const input = { amountCents: 8000, currency: 'USD', expectedRevision: revision }
  expect(await at.founder.setAdCeiling({ ...own, input })).toMatchObject({ spentCents: 0, leftCents: 8000 })
})

it('frees no more than a lower budget saves', async () => {
  const { adId } = await run(launch())
  zernio.ads.ads[0]!.days = [{ date: TODAY, spend: 20 }]
  await run({ op: 'budget', adId, dailyBudgetCents: 500 })
  // Three more days at €5.00.
  expect((await report()).ceiling).toMatchObject({ spentCents: 2000, committedCents: 1500 })
})

it('counts what the network would really spend when a paused ad runs again', async () => {
  const { adId } = await run(launch())
  await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  zernio.ads.ads[0]!.budget.amount = 60
  await expect(propose({ op: 'resume', adId })).rejects.toThrow('This could spend €240.00 in March')
  await ceiling(24_000)
  // The composer promises what the approval will say.
  expect(await report()).toMatchObject({
    ads: [{ quorvane: { dailyBudgetCents: 2000, resumedDailyCents: 6000 } }],
  })
  await propose({ op: 'resume', adId })
  expect(await at.founder.listDecisionQueue(own)).toMatchObject([{ payload: { maxSpendCents: 84_000 } }])
  // Raised again after the founder saw it.
  zernio.ads.ads[0]!.budget.amount = 60.01
  await ceiling(100_000)
  expect((await approve()).dispatch).toMatchObject({ status: 'Failed' })
  expect(zernio.ads.ads[0]?.status).toBe('paused')
  await run({ op: 'resume', adId })
  expect(await report()).toMatchObject({ ads: [{ quorvane: { status: 'active', dailyBudgetCents: 6001 } }] })
})

it('asks the founder where nobody knows, and keeps the money for it meanwhile', async () => {
  const { adId: running } = await run(launch({ dailyBudgetCents: 1000 }))
  zernio.faults.push(
    { on: 'POST /v1/ads/create', does: 'dropped' },
    { on: 'PUT /v1/ads/ad-1', does: 'dropped' },
  )
  const { adId, dispatch } = await run(launch({ headline: 'Lost' }))
  expect(dispatch).toMatchObject({ status: 'Approved', error: true })
  // The network may still be making it.
  await followAds(at.services)
  expect([(await report()).unconfirmed, questions()]).toEqual([[], []])
  time = '09:10'
  await followAds(at.services)
  await followAds(at.services)
  expect(questions()).toHaveLength(1)
  const { unconfirmed, pending, ceiling: now } = await report()
  expect(pending).toMatchObject([{ adId, status: 'creating' }])
  // It may be spending.
  expect(now.committedCents).toBe(4000 + 8000)
  await at.founder.resolveWorkspaceOperation({
    workspaceId,
    executionId: unconfirmed[0]!.executionId,
    applied: false,
  })
  expect(await report()).toMatchObject({
    unconfirmed: [],
    pending: [{ status: 'failed' }],
    ceiling: { committedCents: 4000 },
  })
  // A raise that nobody confirmed may be spent too.
  await run({ op: 'budget', adId: running, dailyBudgetCents: 3000 })
  expect((await at.founder.getAdCeiling(own)).committedCents).toBe(12_000)
  // Also when a smaller one, which nobody confirmed either, came after it.
  await run({ op: 'budget', adId: running, dailyBudgetCents: 500 })
  expect((await at.founder.getAdCeiling(own)).committedCents).toBe(12_000)
})

it.each([
  ['while it is looked for', false],
  ['after the founder found nothing', true],
])('counts and watches an ad that appears %s', async (_when, isDenied) => {
  zernio.faults.push({ on: 'POST /v1/ads/create', does: 503, times: 1 })
  const { adId } = await run(launch())
  if (isDenied) {
    time = '09:10'
    const { executionId } = (await report()).unconfirmed[0]!
    await at.founder.resolveWorkspaceOperation({ workspaceId, executionId, applied: false })
  }
  zernio.ads.ads.push({ ...theirs, campaignName: `Quorvane ${adId}`, budget: { amount: 20, type: 'daily' } })
  await followAds(at.services)
  expect(states()).toEqual([isDenied ? 'failed' : 'succeeded'])
  expect((await at.founder.getAdCeiling(own)).committedCents).toBe(8000)
  today = '2026-04-11'
  await followAds(at.services)
  expect(zernio.ads.ads).toMatchObject([{ status: 'paused' }])
})

it.each([
  [{ op: 'resume' }, 8000],
  [{ op: 'budget', dailyBudgetCents: 3000 }, 12_000],
] as const)('finds later that %o happened, and lets the ad run', async (change, committedCents) => {
  const { adId } = await run(launch())
  if (change.op === 'resume') await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  zernio.faults.push(
    { on: 'PUT /v1/ads/ad-1', does: 'failed after', times: 1 },
    { on: 'GET /v1/ads/ad-1', does: 500, times: 1 },
  )
  await run({ ...change, adId })
  expect(states()).toEqual(['succeeded', 'unconfirmed'])
  await followAds(at.services)
  expect(states()).toEqual(['succeeded', 'succeeded'])
  expect(await report()).toMatchObject({ ceiling: { committedCents }, ads: [{ status: 'active' }] })
})

it('takes no later change of an ad for the one whose answer got lost', async () => {
  const { adId } = await run(launch())
  await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  zernio.faults.push({ on: 'PUT /v1/ads/ad-1/status', does: 503, times: 1 })
  await run({ op: 'resume', adId })
  await run({ op: 'budget', adId, dailyBudgetCents: 1000 })
  await run({ op: 'resume', adId })
  await followAds(at.services)
  expect((await report()).ads).toMatchObject([{ status: 'active', quorvane: { dailyBudgetCents: 1000 } }])
})

it('shows ads of others, figures beside those before, and what isn’t complete', async () => {
  const { adId } = await run(launch())
  zernio.ads.ads[0]!.days = [
    { date: '2026-02-20', spend: 5, conversions: 1 },
    { date: TODAY, spend: 9, conversions: 3, purchaseValue: 18 },
  ]
  zernio.ads.ads.push(theirs)
  zernio.ads.isBehind = true
  expect(await report()).toMatchObject({
    errors: [expect.stringContaining('not complete yet')],
    totals: [{ currency: 'EUR', spendCents: 900, previousSpendCents: 500, results: 3, previousResults: 1 }],
    series: [{ date: TODAY, currency: 'EUR', spendCents: 900 }],
    ads: [
      { costPerResultCents: 300, roas: 2, quorvane: { adId, status: 'active' } },
      { id: 'theirs', platform: 'x', canChange: false },
    ],
    // The budget for the rest of the month, less what today took already.
    ceiling: { spentCents: 900, committedCents: 7100 },
  })
  await zernio.close()
  // What was known before stays, with the reason why nothing newer does.
  expect(await report()).toMatchObject({
    totals: [{ spendCents: 900, results: 3 }],
    ads: [{ quorvane: { adId } }],
    errors: [expect.any(String)],
  })
})

it('tells results of the same days as the spending, also while no network can be asked', async () => {
  await run(launch())
  zernio.ads.ads[0]!.days = [
    { date: '2026-03-10', spend: 5, conversions: 2 },
    { date: TODAY, spend: 9, conversions: 3 },
  ]
  await report()
  await zernio.close()
  const told = async (days: 7 | 28) => (await at.founder.listAds({ ...own, input: { days } })).ads
  expect(await told(7)).toMatchObject([{ spendCents: 900, results: 3, costPerResultCents: 300 }])
  expect(await told(28)).toMatchObject([{ spendCents: 1400, results: 5, costPerResultCents: 280 }])
})

it('boosts only what stands on the network', async () => {
  const draft = {
    connectionId: (await at.founder.listSocialAccounts(own)).connectionId!,
    missionId: null,
    text: 'The season opens.',
    media: [],
    destinations: [{ accountId: 'li', caption: 'Ahoy!', settings: {} }],
    time: { kind: 'on_approval' as const },
  }
  const answer = await at.founder.proposeSocialPost({ ...own, draft, requestKey: randomUUID() })
  const { postId } = answer as { postId: string }
  const boost: AdDraft = {
    op: 'boost',
    accountId: 'li',
    adAccountId: 'card',
    postId,
    goal: 'traffic',
    dailyBudgetCents: 1000,
    endsAt: '2026-04-01T00:00:00.000Z',
    audience: { kind: 'reach', countries: ['SE'], ageMin: 18, ageMax: 65 },
  }
  await expect(propose(boost)).rejects.toThrow('can’t be boosted')
  await approve()
  today = '2026-03-29'
  for (let look = 0; look < 3; look++) {
    at.services.store.write(() => at.services.store.run('UPDATE social_posts SET look_at = ?', TODAY))
    await followPosts(at.services)
  }
  await propose(boost)
  expect(await at.founder.listDecisionQueue(own)).toMatchObject([
    { payload: { labels: { creative: 'Ahoy!' } } },
  ])
  await approve()
  expect(zernio.ads.orders).toMatchObject([{ postId: 'post-1', goal: 'traffic', budgetAmount: 10 }])
})

const news = async () =>
  (await at.founder.listNotifications({ workspaceId })).items.filter(({ title }) =>
    title.startsWith('“Berths by phone?”'),
  )
const troubles = () => at.founder.listTroubles(own)

it.each<[string, () => void]>([
  ['spends more', () => (zernio.ads.ads[0]!.budget.amount = 500)],
  [
    'runs on after its last day',
    () => {
      zernio.ads.ads[0]!.schedule = {}
      today = '2026-04-11'
    },
  ],
])('tells the founder once of an ad that %s and can’t be paused, and on Home until it is', async (_, go) => {
  await run(launch())
  go()
  zernio.faults.push({ on: 'PUT /v1/ads/ad-1/status', does: 409 })
  await Promise.all([followAds(at.services), report()])
  await followAds(at.services)
  expect(await news()).toMatchObject([{ title: '“Berths by phone?” can’t be paused', readAt: null }])
  expect(await troubles()).toMatchObject([{ detail: expect.stringContaining('do it at the network') }])
  zernio.faults.length = 0
  await Promise.all([followAds(at.services), report()])
  expect(await news()).toMatchObject([
    { title: '“Berths by phone?” was paused', readAt: null },
    { readAt: expect.any(String) },
  ])
  expect(await troubles()).toEqual([])
})

it.each([
  ['at its network', () => (zernio.ads.ads[0]!.status = 'paused'), 'The network spends €500.00 a day'],
  ['here', () => at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } }), null],
])('says no longer that an ad can’t be paused once the founder paused it %s', async (_, pause, reason) => {
  await run(launch())
  zernio.ads.ads[0]!.budget.amount = 500
  zernio.faults.push({ on: 'PUT /v1/ads/ad-1/status', does: 409 })
  await followAds(at.services)
  zernio.faults.length = 0
  await pause()
  await followAds(at.services)
  expect(await troubles()).toEqual([])
  const [ad] = (await report()).ads
  expect(ad?.quorvane).toMatchObject({
    status: 'paused',
    lastError: reason && expect.stringMatching(new RegExp(`^${reason}.*no longer runs.$`)),
  })
})

it('tells the founder once of an ad that was paused, though its network shows it as running for hours', async () => {
  await run(launch())
  zernio.ads.ads[0]!.budget.amount = 500
  for (let look = 0; look < 3; look++) {
    await followAds(at.services)
    zernio.ads.ads[0]!.status = 'active'
  }
  expect(await news()).toMatchObject([{ title: '“Berths by phone?” was paused' }])
})

it('tells the founder once when the network rejects an ad that ran', async () => {
  await run(launch())
  Object.assign(zernio.ads.ads[0]!, { status: 'rejected', rejectionReason: 'No boats.' })
  await Promise.all([followAds(at.services), report()])
  await followAds(at.services)
  expect(await news()).toMatchObject([{ title: expect.stringContaining('rejected'), body: 'No boats.' }])
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Write the ad anew' })
  expect(await at.agent.reports(sessionId, calls('read_ads', {}))).toMatchObject([
    [{ status: 'rejected', reason: 'No boats.' }],
  ])
})

it('takes a copy that somebody made at the network for none of its own', async () => {
  const { adId } = await run(launch())
  const [original] = zernio.ads.ads
  original!.days = [{ date: TODAY, spend: 3 }]
  const copy = { ...original!, _id: 'copy', schedule: {}, days: [{ date: TODAY, spend: 30 }] }
  zernio.ads.ads.unshift(copy)
  expect(await report()).toMatchObject({
    ceiling: { spentCents: 300 },
    ads: [
      { id: 'copy', spendCents: 3000, canChange: false },
      { id: 'ad-1', quorvane: { adId } },
    ],
  })
  today = '2026-04-11'
  original!.schedule = {}
  await followAds(at.services)
  expect([original!.status, copy.status]).toEqual(['paused', 'active'])
})

it('books what was spent before the month in which somebody looks again', async () => {
  const { sessionId: missionId } = await at.founder.startMission({ ...own, objective: 'Fill the pier' })
  await run(launch({ missionId }))
  zernio.ads.ads[0]!.days = [
    { date: '2026-03-30', spend: 20 },
    { date: '2026-04-01', spend: 5 },
  ]
  today = '2026-05-20'
  await followAds(at.services)
  expect(await at.founder.listInitiativeAds({ ...own, missionId })).toMatchObject([{ spendCents: 2500 }])
  expect(await at.agent.reports(missionId, calls('read_ads', {}))).toMatchObject([[{ spentCents: 2500 }]])
})

it('tells agents what an ad brought beside what it cost', async () => {
  const { sessionId: missionId } = await at.founder.startMission({ ...own, objective: 'Fill the pier' })
  await run(launch({ missionId }))
  zernio.ads.ads[0]!.days = [{ date: TODAY, spend: 12, conversions: 3 }]
  await followAds(at.services)
  expect(await at.agent.reports(missionId, calls('read_ads', {}))).toMatchObject([
    [{ spentCents: 1200, results: 3 }],
  ])
})

it.each<[string, () => void]>([
  ['less a day', () => (zernio.ads.ads[0]!.budget.amount = 5)],
  ['on fewer days', () => (zernio.ads.ads[0]!.schedule = { endDate: '2026-04-02T00:00:00Z' })],
])('lets an ad run whose network spends %s than approved', async (_, change) => {
  const { adId } = await run(launch())
  change()
  await followAds(at.services)
  await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  await run({ op: 'resume', adId })
  await followAds(at.services)
  expect((await report()).ads).toMatchObject([{ status: 'active', quorvane: { status: 'active' } }])
})

it('keeps in the totals what an ad spent that was deleted at its network', async () => {
  await run(launch())
  zernio.ads.ads[0]!.days = [{ date: TODAY, spend: 9 }]
  await followAds(at.services)
  zernio.ads.ads.length = 0
  time = '09:10'
  expect(await report()).toMatchObject({
    totals: [{ spendCents: 900 }],
    series: [{ date: TODAY, spendCents: 900 }],
    ads: [{ quorvane: { status: 'cancelled' } }],
  })
})

it('keeps in the totals what ads spend whose account was signed out by its network', async () => {
  await run(launch())
  zernio.ads.ads[0]!.days = [{ date: TODAY, spend: 9 }]
  for (const account of zernio.accounts.accounts) account.isActive = false
  await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
  expect(await report()).toMatchObject({
    totals: [{ currency: 'EUR', spendCents: 900 }],
    series: [{ date: TODAY, spendCents: 900 }],
    ads: [{ currency: 'EUR', spendCents: 900 }],
  })
})

it('still asks whether an ad runs after the networks were disconnected', async () => {
  zernio.faults.push({ on: 'POST /v1/ads/create', does: 'dropped' })
  await run(launch())
  time = '09:10'
  await at.founder.removeZernioConnection({ workspaceId })
  const known = await report()
  await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
  expect(known).toMatchObject({ connected: true, unconfirmed: [{ name: 'Berths by phone?' }] })
})

it('says honestly that nothing is connected', async () => {
  const { slug } = await at.founder.createWorkspace({ name: 'New', timezone: 'UTC' })
  own = { workspaceSlug: slug }
  expect(await report()).toMatchObject({ connected: false, ads: [], errors: [] })
  await expect(propose({ op: 'resume', adId: 'none' })).rejects.toThrow()
})
