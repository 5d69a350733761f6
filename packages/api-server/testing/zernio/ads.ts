// Ads that spend in whole units of a currency, as the service counts.
import { type Asked, paged, Refused, type Route, remembering } from './answers.ts'

export interface StandInAd {
  _id: string
  name: string
  campaignName?: string
  platform: string
  status: string
  /** Lists of another one don't tell it. */
  profileId?: string
  platformAdAccountId: string
  budget: { amount: number; type: string }
  schedule?: { endDate?: string }
  targeting?: Record<string, unknown>
  /** By day. */
  days: { date: string; spend: number; conversions?: number; purchaseValue?: number }[]
}

export function startAds(platformOf: (accountId: string) => string) {
  const state = {
    payers: [
      { id: 'card', name: 'Havn card', currency: 'EUR', minimumDailyBudget: 1 },
      {
        id: 'old',
        name: 'Old card',
        currency: 'EUR',
        selectable: false,
        unusableReason: 'The card has expired.',
      },
    ] as Record<string, unknown>[],
    audiences: [
      { id: 'skippers', name: 'Skippers', type: 'saved_targeting' },
      { id: null, name: 'Customers', type: 'customer_list' },
    ] as Record<string, unknown>[],
    ads: [] as StandInAd[],
    /** What the network makes of the next orders, beside what was asked. */
    changes: {} as Partial<StandInAd>,
    /** Older figures are still being fetched. */
    isBehind: false,
    /** What was asked to be started. */
    orders: [] as Record<string, unknown>[],
  }
  const remember = remembering()

  const start = (asked: Asked) =>
    remember(asked, () => {
      const { name, campaignName, adAccountId, budgetAmount, endDate, targeting, countries } = asked.body
      state.orders.push(asked.body)
      const ad: StandInAd = {
        _id: `ad-${state.ads.length + 1}`,
        name: String(name),
        ...(campaignName ? { campaignName: String(campaignName) } : {}),
        platform: platformOf(String(asked.body.accountId)),
        status: 'active',
        platformAdAccountId: String(adAccountId),
        budget: { amount: Number(budgetAmount), type: 'daily' },
        schedule: { endDate: String(endDate) },
        targeting: (targeting as Record<string, unknown> | undefined) ?? { countries },
        days: [],
        ...state.changes,
      }
      state.ads.push(ad)
      return { ad: told(ad, {}) }
    })

  const find = (id: string) => {
    const ad = state.ads.find(one => one._id === id)
    if (!ad) throw new Refused(404, 'Ad not found')
    return ad
  }
  const within = (days: StandInAd['days'], { fromDate = '', toDate = '9999' }: Asked['query']) =>
    days.filter(({ date }) => date >= fromDate && date <= toDate)
  function told({ days, ...ad }: StandInAd, query: Asked['query']) {
    const sum = (key: 'spend' | 'conversions' | 'purchaseValue') =>
      within(days, query).reduce((all, day) => all + (day[key] ?? 0), 0)
    return {
      ...ad,
      metrics: { spend: sum('spend'), conversions: sum('conversions'), purchaseValue: sum('purchaseValue') },
    }
  }

  const routes: Route[] = [
    ['GET', '/v1/ads/accounts', () => ({ accounts: state.payers })],
    ['GET', '/v1/ads/audiences', () => ({ audiences: state.audiences })],
    [
      'GET',
      '/v1/ads',
      ({ query }) => {
        const listed = state.ads.filter(ad => !ad.profileId || ad.profileId === query.profileId)
        const { rows, pagination } = paged(listed, query)
        return {
          ads: rows.map(ad => told(ad, query)),
          pagination,
          ...(state.isBehind && { backfillPending: true }),
        }
      },
    ],
    [
      'GET',
      '/v1/ads/timeline',
      ({ query }) => {
        const spend = new Map<string, number>()
        for (const ad of state.ads.filter(one => one.platformAdAccountId === query.adAccountId))
          for (const day of within(ad.days, query))
            spend.set(day.date, (spend.get(day.date) ?? 0) + day.spend)
        return { rows: [...spend].map(([date, spend]) => ({ date, spend })) }
      },
    ],
    ['POST', '/v1/ads/boost', asked => start(asked)],
    ['POST', '/v1/ads/create', asked => start(asked)],
    ['GET', '/v1/ads/:', ({ path: [id] }) => ({ ad: told(find(id!), {}) })],
    [
      'GET',
      '/v1/ads/:/analytics',
      ({ path: [id], query }) => ({ analytics: { daily: within(find(id!).days, query) } }),
    ],
    [
      'PUT',
      '/v1/ads/:',
      ({ path: [id], body }) => {
        const ad = find(id!)
        ad.budget = body.budget as StandInAd['budget']
        return { ad: told(ad, {}) }
      },
    ],
    [
      'PUT',
      '/v1/ads/:/status',
      ({ path: [id], body }) => {
        const ad = find(id!)
        if (!['active', 'paused'].includes(ad.status) || ad.status === body.status)
          return { updated: 0, skipped: 1 }
        ad.status = String(body.status)
        return { updated: 1, skipped: 0 }
      },
    ],
  ]
  return { state, routes }
}
