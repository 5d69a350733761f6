// The company's ads as their networks tell of them.
import { z } from 'zod'
import { readPages } from '../outside/read-pages.ts'
import { plainText } from '../plain-text.ts'
import { readZernio, type ZernioAccess } from './ask-zernio.ts'
import { toCents } from './money.ts'
import { having, ourPlatform, required } from './words.ts'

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
    answer => withAd.parse(answer).ad,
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
  let isPending = false
  const { rows: ads, isComplete } = await readPages((page: number = 1) =>
    readZernio(
      access,
      (zernio, attempt) =>
        zernio.adcampaigns.listAds({
          ...attempt,
          query: { profileId, fromDate: from, toDate: to, source: 'all', page, limit: PAGE },
        }),
      ({ ads, pagination, backfillPending }) => {
        isPending ||= backfillPending === true
        return {
          rows: z.array(adSchema).parse(ads?.filter(having('_id'))),
          next: page < (pagination?.pages ?? 1) ? page + 1 : null,
        }
      },
    ),
  )
  return { ads, isComplete: isComplete && !isPending }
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
    ({ rows = [] }) => rows.filter(having('date')).map(spentOn),
  )

const spentOn = ({ date, spend = 0 }: { date?: string; spend?: number }) => ({
  date: required(date).slice(0, 10),
  spendCents: toCents(spend),
})

/** By the campaign's name an ad is found whose answer got lost. */
export const MARK = 'Quorvane '

const adSchema = z
  .object({
    _id: z.string().min(1),
    name: z.string().nullish(),
    platform: z.string().nullish(),
    status: z.string().nullish(),
    campaignName: z.string().nullish(),
    platformAdAccountId: z.string().nullish(),
    budget: z
      .object({ amount: z.number().nullish(), type: z.string().nullish(), daily: z.number().nullish() })
      .nullish(),
    schedule: z.object({ endDate: z.string().nullish() }).nullish(),
    targeting: z.record(z.string(), z.unknown()).nullish(),
    rejectionReason: z.string().nullish(),
    metrics: z
      .object({
        spend: z.number().nullish(),
        conversions: z.number().nullish(),
        purchaseValue: z.number().nullish(),
      })
      .nullish(),
  })
  .transform((ad): NetworkAd => {
    const { budget, metrics, schedule } = ad
    const daily = budget?.daily ?? (budget?.type === 'daily' ? budget.amount : null)
    return {
      id: ad._id,
      reference: ad.campaignName?.startsWith(MARK) ? ad.campaignName.slice(MARK.length) : null,
      name: plainText(ad.name || 'Ad', 200),
      platform: ourPlatform(ad.platform ?? ''),
      status: plainText(ad.status ?? 'unknown', 40),
      adAccountId: ad.platformAdAccountId ?? null,
      dailyBudgetCents: daily === null || daily === undefined ? null : toCents(daily),
      endsAt: schedule?.endDate ? new Date(schedule.endDate).toISOString() : null,
      countries: countriesOf(ad.targeting),
      rejection: ad.rejectionReason ? plainText(ad.rejectionReason, 300) : null,
      spendCents: toCents(metrics?.spend ?? 0),
      results: metrics?.conversions ?? 0,
      revenueCents: toCents(metrics?.purchaseValue ?? 0),
    }
  })
export const withAd = z.object({ ad: adSchema })

/** As we gave them, or as Meta keeps them. */
function countriesOf(targeting: object | null | undefined): string[] | null {
  const { countries, geo_locations: places } = (targeting ?? {}) as {
    countries?: unknown
    geo_locations?: { countries?: unknown }
  }
  const found = countries ?? places?.countries
  return Array.isArray(found) ? found.map(String).sort() : null
}
