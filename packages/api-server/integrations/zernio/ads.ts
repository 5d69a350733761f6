// The company's ads as their networks tell of them.
import { plainText } from '../plain-text.ts'
import { readZernio, type ZernioAccess } from './ask-zernio.ts'
import { toCents } from './money.ts'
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

export interface AdDay {
  date: string
  spendCents: number
  results: number
}

/** What an ad spent and reached on each day. */
export const readAdDays = (
  access: ZernioAccess,
  adId: string,
  { from, to }: Omit<Days, 'profileId'>,
): Promise<AdDay[]> =>
  readZernio(
    access,
    (zernio, attempt) =>
      zernio.adinsights.getAdAnalytics({
        ...attempt,
        path: { adId },
        query: { fromDate: from, toDate: to },
      }),
    ({ analytics }) =>
      (analytics?.daily ?? []).map(day => ({ ...spentOn(day), results: day.conversions ?? 0 })),
  )

/** What all ads of an ad account spent on each day; an account has one currency. */
export const readSpendDays = (
  access: ZernioAccess,
  account: { accountId: string; adAccountId: string },
  { from, to }: Omit<Days, 'profileId'>,
): Promise<Omit<AdDay, 'results'>[]> =>
  readZernio(
    access,
    (zernio, attempt) =>
      zernio.adcampaigns.getAdsTimeline({ ...attempt, query: { ...account, fromDate: from, toDate: to } }),
    ({ rows = [] }) => rows.map(spentOn),
  )

const spentOn = ({ date, spend = 0 }: { date?: string; spend?: number }) => ({
  date: required(date).slice(0, 10),
  spendCents: toCents(spend),
})

/** By the campaign's name an ad is found whose answer got lost. */
export const MARK = 'Quorvane '

/** As Zernio tells it. */
export interface ToldAd {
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

export function networkAd(ad: ToldAd): NetworkAd {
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
function countriesOf(targeting: ToldAd['targeting']): string[] | null {
  const { countries, geo_locations: places } = (targeting ?? {}) as {
    countries?: unknown
    geo_locations?: { countries?: unknown }
  }
  const found = countries ?? places?.countries
  return Array.isArray(found) ? found.map(String).sort() : null
}
