import type { AdAudience, AdCallToAction, AdGoal } from '@quorvane/operating-contracts'
import { plainText } from '../plain-text.ts'
import { changeZernio, readZernio, type Sent, type ZernioAccess } from './ask-zernio.ts'
import { toCents, toUnits } from './money.ts'
import { ourPlatform, required } from './words.ts'

export interface NetworkAd {
  id: string
  /** Our own id of it, where it was started here. */
  reference: string | null
  name: string
  platform: string
  /** The network's own word; "active" while it is shown. */
  status: string
  adAccountId: string | null
  /** None where the network tells none for a day. */
  dailyBudgetCents: number | null
  endsAt: string | null
  /** Upper-case codes of the countries; null where the network doesn't tell them in a form that we know. */
  countries: string[] | null
  rejection: string | null
  spendCents: number
  results: number
  revenueCents: number
}

export interface AdPayer {
  id: string
  name: string
  currency: string
  usable: boolean
  reason: string | null
  minimumDailyCents: number
}

interface CommonOrder {
  reference: string
  name: string
  platform: string
  accountId: string
  adAccountId: string
  dailyBudgetCents: number
  endsAt: string
  audience: AdAudience
}
export type AdOrder = CommonOrder &
  (
    | { kind: 'boost'; goal: AdGoal; networkPostId: string }
    | {
        kind: 'launch'
        headline: string
        body: string
        linkUrl: string
        callToAction: AdCallToAction
        imageUrl: string
      }
  )

/** Who can pay for the ads of a social account. */
export const readAdPayers = (access: ZernioAccess, accountId: string): Promise<AdPayer[]> =>
  readZernio(
    access,
    (zernio, attempt) => zernio.adaccounts.listAdAccounts({ ...attempt, query: { accountId } }),
    ({ accounts = [] }) =>
      accounts.map(one => ({
        id: required(one.id),
        name: plainText(one.name || required(one.id), 200),
        currency: required(one.currency),
        usable: one.selectable !== false,
        reason: one.unusableReason ? plainText(one.unusableReason, 300) : null,
        minimumDailyCents: toCents(one.minimumDailyBudget ?? 0),
      })),
  )

/** Lists of uploaded people are no targeting that an ad can be given. */
export const readSavedAudiences = (
  access: ZernioAccess,
  { accountId, adAccountId }: { accountId: string; adAccountId: string },
): Promise<{ id: string; name: string }[]> =>
  readZernio(
    access,
    (zernio, attempt) =>
      zernio.adaudiences.listAdAudiences({
        ...attempt,
        query: { accountId, adAccountId, type: 'saved_targeting' },
      }),
    ({ audiences = [] }) =>
      audiences.flatMap(({ id, name, type }) =>
        id && type === 'saved_targeting' ? [{ id, name: plainText(name || id, 200) }] : [],
      ),
  )

/** Starts an ad once: the same `requestKey` is the same ad, however often it is asked for. */
export function startAd(
  access: ZernioAccess,
  order: AdOrder,
  requestKey: string,
): Promise<Sent<{ ad: NetworkAd }>> {
  const { reference, name, accountId, adAccountId, dailyBudgetCents, endsAt, audience } = order
  const headers = { 'Idempotency-Key': requestKey }
  const common = {
    accountId,
    adAccountId,
    name,
    campaignName: `${MARK}${reference}`,
    budgetAmount: toUnits(dailyBudgetCents),
    budgetType: 'daily' as const,
    endDate: endsAt,
  }
  const reach =
    audience.kind === 'reach'
      ? {
          countries: audience.countries,
          // LinkedIn takes none.
          ...(order.platform !== 'linkedin' && { ageMin: audience.ageMin, ageMax: audience.ageMax }),
        }
      : {}
  const tell = (answer: object) => ({ ad: networkAd('ad' in answer ? (answer.ad as Ad) : {}) })
  if (order.kind === 'boost')
    return changeZernio(
      access,
      { isKeyed: true },
      (zernio, attempt) =>
        zernio.adcampaigns.boostPost({
          ...attempt,
          headers,
          body: { ...common, postId: order.networkPostId, goal: order.goal, targeting: reach },
        }),
      tell,
    )
  const { headline, body, linkUrl, callToAction, imageUrl } = order
  return changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) =>
      zernio.adcampaigns.createStandaloneAd({
        ...attempt,
        headers,
        body: {
          ...common,
          ...reach,
          ...(audience.kind === 'saved' && { savedTargetingId: audience.audienceId }),
          goal: 'traffic',
          headline,
          body,
          linkUrl,
          callToAction,
          imageUrl,
        },
      }),
    tell,
  )
}

/** Setting the same budget again changes nothing, so a lost answer may be asked for again. */
export const changeAdBudget = (access: ZernioAccess, adId: string, dailyCents: number): Promise<Sent> =>
  changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) =>
      zernio.adcampaigns.updateAd({
        ...attempt,
        path: { adId },
        body: { budget: { amount: toUnits(dailyCents), type: 'daily' } },
      }),
    () => ({}),
  )

/** Also says no where the network left the ad as it was. */
export const switchAd = (access: ZernioAccess, adId: string, status: 'active' | 'paused'): Promise<Sent> =>
  changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) => zernio.adcampaigns.updateAdStatus({ ...attempt, path: { adId }, body: { status } }),
    answer => answer,
  ).then(async sent => {
    if (sent.state !== 'done' || sent.updated) return sent
    const { status: now } = await readAd(access, adId)
    return now === status
      ? { state: 'done' }
      : { state: 'refused', reason: `The network left this ad as it was: ${now.replaceAll('_', ' ')}.` }
  })

export const readAd = (access: ZernioAccess, adId: string): Promise<NetworkAd> =>
  readZernio(
    access,
    (zernio, attempt) => zernio.adcampaigns.getAd({ ...attempt, path: { adId } }),
    ({ ad = {} }) => networkAd(ad),
  )

interface Days {
  profileId: string
  /** Both included. */
  from: string
  to: string
}

const PAGE = 50

/** Every ad of the profile, with its figures in these days. */
export async function readAds(
  access: ZernioAccess,
  { profileId, from, to }: Days,
): Promise<{ ads: NetworkAd[]; isComplete: boolean }> {
  const ads: NetworkAd[] = []
  let isComplete = true
  for (let page = 1; ; page++) {
    const { found, pages, isPending } = await readZernio(
      access,
      (zernio, attempt) =>
        zernio.adcampaigns.listAds({
          ...attempt,
          query: { profileId, fromDate: from, toDate: to, source: 'all', page, limit: PAGE },
        }),
      ({ ads = [], pagination, backfillPending }) => ({
        found: ads.map(networkAd),
        pages: pagination?.pages ?? 1,
        isPending: backfillPending === true,
      }),
    )
    ads.push(...found)
    isComplete &&= !isPending
    if (page >= pages) return { ads, isComplete }
  }
}

/** What an ad spent on each day. */
export const readAdDays = (
  access: ZernioAccess,
  adId: string,
  { from, to }: Omit<Days, 'profileId'>,
): Promise<{ date: string; spendCents: number }[]> =>
  readZernio(
    access,
    (zernio, attempt) =>
      zernio.adinsights.getAdAnalytics({
        ...attempt,
        path: { adId },
        query: { fromDate: from, toDate: to },
      }),
    ({ analytics }) => daysOf(analytics?.daily ?? []),
  )

/** What all ads of an ad account spent on each day; an account has one currency. */
export const readSpendDays = (
  access: ZernioAccess,
  account: { accountId: string; adAccountId: string },
  { from, to }: Omit<Days, 'profileId'>,
): Promise<{ date: string; spendCents: number }[]> =>
  readZernio(
    access,
    (zernio, attempt) =>
      zernio.adcampaigns.getAdsTimeline({ ...attempt, query: { ...account, fromDate: from, toDate: to } }),
    ({ rows = [] }) => daysOf(rows),
  )

const daysOf = (rows: { date?: string; spend?: number }[]) =>
  rows.map(({ date, spend = 0 }) => ({ date: required(date).slice(0, 10), spendCents: toCents(spend) }))

/** By the campaign's name an ad is found whose answer got lost. */
const MARK = 'Quorvane '

interface Ad {
  _id?: string
  name?: string
  platform?: string
  status?: string
  campaignName?: string
  platformAdAccountId?: string
  budget?: { amount?: number; type?: string; daily?: number } | null
  schedule?: { endDate?: string } | null
  targeting?: Record<string, unknown>
  rejectionReason?: string
  metrics?: { spend?: number; conversions?: number; purchaseValue?: number } | null
}

function networkAd(ad: Ad): NetworkAd {
  const { budget, metrics, schedule } = ad
  const daily = budget?.daily ?? (budget?.type === 'daily' ? budget.amount : undefined)
  return {
    id: required(ad._id),
    reference: ad.campaignName?.startsWith(MARK) ? ad.campaignName.slice(MARK.length) : null,
    name: plainText(ad.name || 'Ad', 200),
    platform: ourPlatform(ad.platform),
    status: plainText(ad.status ?? 'unknown', 40),
    adAccountId: ad.platformAdAccountId ?? null,
    dailyBudgetCents: daily === undefined ? null : toCents(daily),
    endsAt: schedule?.endDate ? new Date(schedule.endDate).toISOString() : null,
    countries: countriesOf(ad.targeting),
    rejection: ad.rejectionReason ? plainText(ad.rejectionReason, 300) : null,
    spendCents: toCents(metrics?.spend ?? 0),
    results: metrics?.conversions ?? 0,
    revenueCents: toCents(metrics?.purchaseValue ?? 0),
  }
}

/** As we gave them, or as Meta keeps them. */
function countriesOf(targeting: Ad['targeting']): string[] | null {
  const { countries, geo_locations: places } = (targeting ?? {}) as {
    countries?: unknown
    geo_locations?: { countries?: unknown }
  }
  const found = countries ?? places?.countries
  return Array.isArray(found) ? found.map(String).sort() : null
}
