import type { AdsReport, ListedAd } from '@quorvane/api-server'
import { addDays, dayIn, endsAtFor, type LaunchDraft } from '@quorvane/operating-contracts'
import { screen, waitFor, within } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { Answers } from '../../../testing/api-stub.ts'
import { refusal } from '../../../testing/api-stub.ts'
import { HAVN, socialAccounts, socialPost } from '../../../testing/posts.ts'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { AdComposer } from './AdComposer.tsx'
import { GrowthAds } from './GrowthAds.tsx'

const ceiling = {
  currency: 'EUR',
  ceilingCents: 30_000,
  spentCents: 0,
  committedCents: 0,
  leftCents: 30_000,
  revision: 1,
}
const outside: ListedAd = {
  id: 'theirs',
  name: 'By hand',
  platform: 'x',
  status: 'ACTIVE',
  spendCents: 500,
  results: 0,
  costPerResultCents: null,
  roas: 0,
  currency: null,
  canChange: false,
}
const own: ListedAd = {
  ...outside,
  id: 'n-1',
  name: 'Berths',
  status: 'PAUSED',
  currency: 'EUR',
  canChange: true,
  quorvane: {
    adId: 'ad-1',
    status: 'paused',
    lastError: null,
    dailyBudgetCents: 1200,
    resumedDailyCents: 6000,
    endsAt: '2999-01-01T00:00:00.000Z',
  },
}
const report: AdsReport = {
  connected: true,
  ceiling,
  period: { fromDate: '2026-03-01', toDate: '2026-03-28' },
  errors: [],
  unconfirmed: [],
  pending: [],
  totals: [],
  series: [],
  ads: [own, outside],
}
const answers: Answers = {
  listAds: report,
  listDecisionQueue: [],
  getAdCeiling: ceiling,
  getAccountSettings: { timezone: 'UTC' },
  listMissionBoard: [],
  listSocialAccounts: socialAccounts(HAVN),
  listAdOptions: {
    currency: 'EUR',
    adAccounts: [
      { id: 'card', name: 'Havn card', usable: true, reason: null, minimumDailyCents: 100, audiences: [] },
    ],
  },
  listCreativeLibrary: {
    connected: false,
    models: [],
    generations: [],
    assets: [
      {
        id: 'image-1',
        title: 'Harbour',
        description: null,
        mimeType: 'image/png',
        createdAt: '2026-03-01T00:00:00Z',
      },
    ],
  },
}

test('offers what can be done with each ad, and pauses at once', async () => {
  const { user, called } = renderScreen(<GrowthAds />, {
    ...answers,
    pauseAd: () => {
      throw refusal('BAD_REQUEST', 'The network did not pause this ad.')
    },
  })
  const row = (name: RegExp) => screen.findByRole('row', { name })
  const controls = async (name: RegExp) =>
    [...(await row(name)).querySelectorAll('a, button')].map(one => one.textContent)
  expect(await controls(/Berths/)).toEqual(['Change budget', 'Resume'])
  expect(await controls(/By hand/)).toEqual(['Pause'])
  expect(await row(/By hand/)).toHaveTextContent('5.00')
  await user.click(screen.getByRole('button', { name: 'Pause By hand' }))
  expect(await screen.findByText('The network did not pause this ad.')).toBeVisible()
  expect(called('pauseAd')).toMatchObject([{ input: { input: { providerAdId: 'theirs' } } }])
})

test('the founder settles what no network confirmed', async () => {
  const change = { executionId: 'e-1', title: 'Run an ad on X', name: 'Berths', summary: 'No answer came.' }
  const { user, called } = renderScreen(<GrowthAds />, {
    ...answers,
    listAds: { ...report, unconfirmed: [change] },
    resolveWorkspaceOperation: () => {
      throw refusal('CONFLICT', 'This no longer waits for your word.')
    },
  })
  await user.click(await screen.findByRole('button', { name: 'It happened' }))
  expect(await screen.findByText('This no longer waits for your word.')).toBeVisible()
  expect(called('resolveWorkspaceOperation')).toMatchObject([
    { input: { executionId: 'e-1', applied: true } },
  ])
})

test('without a connection it says so, and nothing else', async () => {
  renderScreen(<GrowthAds />, { ...answers, listAds: { ...report, connected: false } })
  expect(await screen.findByRole('link', { name: 'Connect an account' })).toBeVisible()
  expect(screen.queryByRole('table')).toBeNull()
})

test('a new ad fills the only ad account, fits under the ceiling, and is proposed once', async () => {
  const { user, called, address } = renderScreen(
    <AdComposer />,
    { ...answers, proposeAd: { adId: 'ad-2' } },
    { route: '/growth/ads/new', path: '/growth/ads/new' },
  )
  const propose = () => screen.getByRole('button', { name: 'Propose' })
  await user.click(await screen.findByRole('combobox', { name: 'Account' }))
  await user.click(screen.getByRole('option', { name: 'Havn · LinkedIn' }))
  await expect
    .poll(() => screen.queryByRole('combobox', { name: 'Ad account' })?.textContent)
    .toBe('Havn card')
  await user.type(screen.getByRole('textbox', { name: 'Headline' }), 'Berths')
  await user.type(screen.getByRole('textbox', { name: 'Ad text' }), 'Free ones.')
  await user.type(screen.getByRole('textbox', { name: 'Link' }), 'https://havn.example')
  await user.click(screen.getByRole('button', { name: 'Harbour' }))
  await user.click(screen.getByRole('combobox', { name: 'End date' }))
  await user.click(screen.getAllByRole('option')[0]!)
  const budget = screen.getByRole('spinbutton', { name: 'Daily budget' })
  await user.type(budget, '301')
  expect(screen.getByText(/^This could spend/)).toBeVisible()
  expect(propose()).toBeDisabled()
  await user.clear(budget)
  await user.type(budget, '10')
  await user.click(propose())
  await expect.poll(address).toBe('/growth?tab=ads')
  expect(called('proposeAd')).toMatchObject([
    {
      input: {
        input: { draft: { op: 'launch', dailyBudgetCents: 1000, adAccountId: 'card', mediaId: 'image-1' } },
      },
    },
  ])
})

test('a new ad begins with what another one said that its network refused', async () => {
  const refused: LaunchDraft = {
    op: 'launch',
    accountId: 'li',
    adAccountId: 'card',
    headline: 'Berths by phone?',
    body: 'Not any more.',
    linkUrl: 'https://havn.example/',
    callToAction: 'SIGN_UP',
    mediaId: 'image-1',
    dailyBudgetCents: 2000,
    endsAt: endsAtFor(addDays(dayIn(new Date(), 'UTC'), 3), 'UTC'),
    audience: { kind: 'reach', countries: ['SE', 'NO'], ageMin: 18, ageMax: 65 },
    missionId: null,
  }
  const { id: _, ...ad } = { ...outside, adId: 'ad-9', status: 'failed', dailyBudgetCents: 2000 }
  const pending = [{ ...ad, currency: 'EUR', endsAt: refused.endsAt, lastError: 'Too many words.', refused }]
  const list = renderScreen(<GrowthAds />, { ...answers, listAds: { ...report, pending } })
  await list.user.click(await screen.findByRole('button', { name: 'Write By hand anew' }))
  const route = list.address()
  list.unmount()
  const { user, called } = renderScreen(
    <AdComposer />,
    { ...answers, proposeAd: { adId: 'ad-2' } },
    { route },
  )
  const headline = await screen.findByRole('textbox', { name: 'Headline' })
  expect(headline).toHaveValue('Berths by phone?')
  await user.clear(headline)
  await user.type(headline, 'Berths')
  const propose = screen.getByRole('button', { name: 'Propose' })
  await waitFor(() => expect(propose).toBeEnabled())
  await user.click(propose)
  await expect
    .poll(() => called('proposeAd').map(({ input }) => input))
    .toMatchObject([{ input: { draft: { ...refused, headline: 'Berths' } } }])
})

test('an ad waits as it was written while the founder sets a ceiling', async () => {
  const open = () =>
    renderScreen(
      <AdComposer />,
      { ...answers, getSocialPost: socialPost(), getAdCeiling: { ...ceiling, ceilingCents: 0 } },
      { route: '/growth/ads/new?post=post-1&account=li' },
    )
  const { user, unmount } = open()
  await user.type(await screen.findByRole('spinbutton', { name: 'Daily budget' }), '10')
  await user.click(screen.getByRole('combobox', { name: 'End date' }))
  await user.click(screen.getAllByRole('option')[1]!)
  // In the currency of the ad account.
  const way = '/settings/ad-spend?currency=EUR'
  // Beside the budget: above the first field it is out of sight once the rest is filled in.
  const missing = screen.getByRole('region', { name: 'Still missing' })
  expect(within(missing).getByRole('link', { name: 'Set a ceiling' })).toHaveAttribute('href', way)
  unmount()
  open()
  expect(await screen.findByRole('spinbutton', { name: 'Daily budget' })).toHaveDisplayValue('10.00')
  expect(screen.queryByText('Choose an end date.')).toBeNull()
})

test('a change of budget begins with the present one', async () => {
  const { user } = renderScreen(<AdComposer />, answers, { route: '/growth/ads/new?ad=ad-1' })
  const budget = await screen.findByRole('spinbutton', { name: 'Daily budget' })
  expect(budget).toHaveDisplayValue('12.00')
  await user.clear(budget)
  expect(screen.getByText('Set a daily budget.')).toBeVisible()
})

test('a resumed ad promises what its network would spend', async () => {
  const tomorrow = endsAtFor(addDays(dayIn(new Date(), 'UTC'), 1), 'UTC')
  const paused = { ...own, quorvane: { ...own.quorvane!, endsAt: tomorrow } }
  renderScreen(
    <AdComposer />,
    { ...answers, listAds: { ...report, ads: [paused] } },
    { route: '/growth/ads/new?ad=ad-1&change=resume' },
  )
  expect(await screen.findByText('Maximum spend')).toHaveTextContent('€120.00')
})

test('an ad of others can’t be changed', async () => {
  renderScreen(<AdComposer />, answers, { route: '/growth/ads/new?ad=theirs&change=resume' })
  expect(await screen.findByText('This ad is not one Quorvane can change.')).toBeVisible()
  expect(screen.getByRole('button', { name: 'Propose' })).toBeDisabled()
})

test('a boost shows its post and asks for a goal, but for no account', async () => {
  const { user } = renderScreen(
    <AdComposer />,
    { ...answers, getSocialPost: socialPost() },
    { route: '/growth/ads/new?post=post-1&account=li' },
  )
  expect(await screen.findByText(socialPost().intent.text)).toBeVisible()
  expect(screen.queryByRole('combobox', { name: 'Account' })).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Traffic' }))
  expect(screen.getByRole('button', { name: 'Traffic' })).toHaveAttribute('aria-pressed', 'true')
})
