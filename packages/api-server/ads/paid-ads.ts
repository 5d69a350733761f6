// All ads of the company with the currency in which each is paid: an ad doesn't tell its own, its ad account does.
import type { Services } from '../context.ts'
import { readAdPayers } from '../integrations/zernio/ad-payers.ts'
import { type NetworkAd, readAds, readSpendDays } from '../integrations/zernio/ads.ts'
import { Refusal } from '../refusal.ts'
import { requirePublishing } from '../social/publishing.ts'
import type { PaidAd } from './figures.ts'
import { nameAnew } from './name-anew.ts'

export interface Days {
  from: string
  to: string
}

export async function paidAds(services: Services, workspaceId: string, now: Days, before: Days) {
  const { access, profileId, accounts } = requirePublishing(services, workspaceId)
  const { store } = services
  const errors = new Set<string>()
  const payers = new Map<string, { accountId: string; adAccountId: string; currency: string }>()
  await Promise.all(
    accounts.map(async ({ id: accountId, status }) => {
      if (status !== 'active') return
      // One account without ads, or with trouble, hides no other.
      const found = await readAdPayers(access, accountId).catch(cause => {
        if (!(cause instanceof Refusal)) throw cause
        errors.add(cause.message)
        return []
      })
      store.write(touch => {
        for (const { id, name } of found) nameAnew(store, touch, workspaceId, { kind: 'adAccount', id, name })
      })
      for (const { id: adAccountId, currency } of found)
        if (currency) payers.set(adAccountId, { accountId, adAccountId, currency })
    }),
  )
  const [current, previous] = await Promise.all(
    [now, before].map(days => readAds(access, { profileId, ...days })),
  )
  const withCurrency = (ads: NetworkAd[]) =>
    ads.map((ad): PaidAd => ({ ...ad, currency: payers.get(ad.adAccountId ?? '')?.currency ?? null }))
  const ads = withCurrency(current!.ads)
  const spending = [...payers.values()].filter(payer =>
    ads.some(ad => ad.adAccountId === payer.adAccountId && ad.spendCents),
  )
  const days = await Promise.all(
    spending.map(async ({ currency, ...payer }) =>
      (await readSpendDays(access, payer, now)).map(day => ({ ...day, currency })),
    ),
  )
  // Whoever has ads needs no word about accounts without them.
  const told = ads.length ? [] : [...errors]
  if (!(current!.isComplete && previous!.isComplete))
    told.push('Older figures are still being fetched from the networks, so these are not complete yet.')
  return {
    ads,
    errors: told,
    previous: withCurrency(previous!.ads),
    days: days.flat(),
  }
}
