// Ads against a network that really runs them: what the founder approves starts there once, and never beyond the
// month's ceiling.
import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AdDraft } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { uploadFolder } from '../media/uploads.ts'
import { type AdNetworkStandIn, startAdNetwork } from '../testing/ad-network.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

const TODAY = '2026-03-28'
let at: FounderAtWork
let network: AdNetworkStandIn
let own: { workspaceSlug: string }
let workspaceId: string
let mediaId: string

beforeAll(async () => {
  at = await founderAtWork({ now: () => new Date(`${TODAY}T09:00:00Z`) })
})
afterAll(() => at.close())

beforeEach(async () => {
  network = await startAdNetwork()
  const workspace = await at.founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  workspaceId = workspace.id
  own = { workspaceSlug: workspace.slug }
  const { url, token } = network
  await at.founder.saveCompanyMcpConnection({ workspaceId, url, token })
  await ceiling(20_000)
  mediaId = await image()
  return () => network.close()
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
  audience: { kind: 'reach', countries: ['SE'], ageMin: 30, ageMax: 65 },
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
  expect(network.orders).toEqual([])
  expect((await approve()).dispatch).toMatchObject({ status: 'Executed' })
  expect(network.orders).toMatchObject([
    { op: 'launch', reference: adId, text: 'Not any more.', image: mediaId, dailyBudgetCents: 2000 },
  ])
  const now = await report()
  expect(now).toMatchObject({ pending: [], ads: [{ canChange: true, quorvane: { adId, status: 'active' } }] })
  // Four days of March are left.
  expect(now.ceiling).toMatchObject({ committedCents: 8000, leftCents: 12_000 })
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
  network.ads.push({
    id: 'n-old',
    reference: 'old',
    name: 'Old',
    platform: 'x',
    status: 'COMPLETED',
    days: [{ date: '2026-03-02', spendCents: 1, results: 0, revenueCents: 0 }],
  })
  expect((await approve()).dispatch).toMatchObject({
    status: 'Failed',
    resultSummary: 'This could spend €200.00 in March; €199.99 is left under the ceiling.',
  })
  expect(network.orders).toEqual([])
  expect((await report()).pending).toMatchObject([
    { status: 'failed', lastError: expect.stringContaining('€199.99 is left') },
  ])
})

it('refuses what the network would not take, and a ceiling in another currency', async () => {
  await expect(propose(launch({ adAccountId: 'old' }))).rejects.toThrow('The card has expired.')
  await expect(
    propose(launch({ audience: { kind: 'saved', audienceId: 'skippers', name: 'Everyone' } })),
  ).rejects.toThrow('This saved audience changed.')
  network.state.options.currency = 'USD'
  await expect(propose(launch())).rejects.toThrow('paid in USD, but the monthly ceiling is set in EUR')
})

it('changes, pauses and resumes an ad; spending less is always possible', async () => {
  const { adId } = await run(launch())
  await ceiling(100)
  await expect(propose({ op: 'budget', adId, dailyBudgetCents: 2001 })).rejects.toThrow('is left under')
  await run({ op: 'budget', adId, dailyBudgetCents: 1000 })
  await report()
  expect((await report()).ads[0]?.quorvane).toMatchObject({ dailyBudgetCents: 1000, status: 'active' })
  await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  expect(await report()).toMatchObject({
    ceiling: { committedCents: 0 },
    ads: [{ quorvane: { status: 'paused' } }],
  })
  await expect(propose({ op: 'resume', adId })).rejects.toThrow('is left under')
  await ceiling(4000)
  await run({ op: 'resume', adId })
  expect(network.ads[0]?.status).toBe('ACTIVE')
  expect((await at.founder.getAdCeiling(own)).committedCents).toBe(4000)
})

it('resumes an ad under a full ceiling: what today took already counts once', async () => {
  await ceiling(8000)
  const { adId } = await run(launch())
  network.ads[0]!.days = [{ date: TODAY, spendCents: 1500, results: 1, revenueCents: 0 }]
  await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  // 28 to 31 March, 20 euros a day, 15 of them gone.
  await ceiling(7999)
  await expect(propose({ op: 'resume', adId })).rejects.toThrow(
    'This could spend €65.00 in March; €64.99 is left under the ceiling.',
  )
  await ceiling(8000)
  await run({ op: 'resume', adId })
  expect(await at.founder.getAdCeiling(own)).toMatchObject({
    spentCents: 1500,
    committedCents: 6500,
    leftCents: 0,
  })
})

it('counts under a ceiling only what is paid in its currency', async () => {
  await run(launch())
  network.ads[0]!.days = [{ date: TODAY, spendCents: 1500, results: 1, revenueCents: 0 }]
  await report()
  const { revision } = await at.founder.getAdCeiling(own)
  const input = { amountCents: 300_000, currency: 'SEK', expectedRevision: revision }
  expect(await at.founder.setAdCeiling({ ...own, input })).toMatchObject({
    currency: 'SEK',
    spentCents: 0,
    committedCents: 0,
    leftCents: 300_000,
  })
  expect(await ceiling(20_000)).toMatchObject({ spentCents: 1500, committedCents: 6500 })
})

it.each<[string, (options: AdNetworkStandIn['state']['options']) => void]>([
  ['another ad account stands at its id', ({ adAccounts }) => (adAccounts[0]!.name = 'Private card')],
  ['it is paid in another currency', options => (options.currency = 'GBP')],
])('starts no ad when %s than the founder approved', async (_what, change) => {
  await propose(launch())
  change(network.state.options)
  expect((await approve()).dispatch).toMatchObject({
    status: 'Failed',
    resultSummary: expect.stringContaining('Propose the ad anew'),
  })
  expect(network.orders).toEqual([])
})

it('counts what the network would really spend when a paused ad runs again', async () => {
  const { adId } = await run(launch())
  await at.founder.pauseAd({ ...own, input: { providerAdId: 'ad-1' } })
  network.ads[0]!.dailyBudgetCents = 6000
  await expect(propose({ op: 'resume', adId })).rejects.toThrow('This could spend €240.00 in March')
  await ceiling(24_000)
  await propose({ op: 'resume', adId })
  expect(await at.founder.listDecisionQueue(own)).toMatchObject([{ payload: { maxSpendCents: 84_000 } }])
  // Raised again after the founder saw it.
  network.ads[0]!.dailyBudgetCents = 6001
  await ceiling(100_000)
  expect((await approve()).dispatch).toMatchObject({ status: 'Failed' })
  expect(network.ads[0]!.status).toBe('PAUSED')
})

it('finds a started ad although the answer got lost, and asks the founder where it can’t', async () => {
  network.state.interrupt = change => {
    change()
    return 'lost'
  }
  expect((await run(launch())).dispatch).toMatchObject({ status: 'Executed' })
  network.state.interrupt = () => 'lost'
  const { adId, dispatch } = await run(launch({ headline: 'Lost' }))
  expect(dispatch).toMatchObject({ status: 'Approved', error: true })
  const { unconfirmed, pending, ceiling: now } = await report()
  expect(pending).toMatchObject([{ adId, status: 'creating' }])
  // It may be spending.
  expect(now.committedCents).toBe(16_000)
  await at.founder.resolveWorkspaceOperation({
    workspaceId,
    executionId: unconfirmed[0]!.executionId,
    applied: false,
  })
  expect(await report()).toMatchObject({
    unconfirmed: [],
    pending: [{ status: 'failed' }],
    ceiling: { committedCents: 8000 },
  })
})

it('shows ads of others, says when one runs with another budget, and what a network didn’t tell', async () => {
  const { adId } = await run(launch())
  network.ads[0]!.dailyBudgetCents = 3000
  network.ads[0]!.days = [
    { date: '2026-02-20', spendCents: 500, results: 1, revenueCents: 0 },
    { date: TODAY, spendCents: 900, results: 3, revenueCents: 1800 },
  ]
  network.ads.push({
    id: 'theirs',
    name: 'By hand',
    platform: 'x',
    status: 'ACTIVE',
    currency: 'USD',
    days: [],
  })
  network.state.errors = ['TikTok could not be read.']
  const told = await report()
  expect(told).toMatchObject({
    errors: ['TikTok could not be read.'],
    totals: [{ currency: 'EUR', spendCents: 900, previousSpendCents: 500, results: 3, previousResults: 1 }],
    series: [{ date: TODAY, currency: 'EUR', spendCents: 900 }],
    ads: [
      { costPerResultCents: 300, roas: 2, quorvane: { adId, status: 'mismatch' } },
      { id: 'theirs', canChange: false },
    ],
    // Three times the real budget for the rest of the month, less what today took already.
    ceiling: { spentCents: 900, committedCents: 11_100 },
  })
  await network.close()
  expect(await report()).toMatchObject({ connected: true, ads: [], errors: [expect.any(String)] })
})

it('boosts only what stands on the network', async () => {
  const draft = {
    connectionId: (await at.founder.listSocialAccounts(own)).connectionId!,
    missionId: null,
    text: 'The season opens.',
    media: [],
    destinations: [{ accountId: 'li', caption: null, settings: {} }],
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
  await run(boost)
  expect(network.orders).toMatchObject([
    { op: 'boost', post: 'https://networks.example/li/1', goal: 'traffic' },
  ])
})

it('says honestly that nothing is connected', async () => {
  const { slug } = await at.founder.createWorkspace({ name: 'New', timezone: 'UTC' })
  own = { workspaceSlug: slug }
  expect(await report()).toMatchObject({ connected: false, ads: [], errors: [] })
  await expect(propose({ op: 'resume', adId: 'none' })).rejects.toThrow()
})
