// What was last heard of the ads made here, for what no network tells: while none can be asked, of an ad that isn't
// listed yet, of one that was deleted there, and of who pays where an account was signed out.
import type { Store } from '../store/store.ts'
import type { Ad } from './ad.ts'
import type { PaidAd } from './figures.ts'
import { ownAdFinder } from './match-ads.ts'
import type { Days } from './paid-ads.ts'
import type { AdSpendDay } from './records.ts'

interface Told {
  ads: PaidAd[]
  /** The same with their figures of the period before. */
  previous: PaidAd[]
  days: AdSpendDay[]
}

/** `told` is null while no network can be asked. */
export function withKnown(
  store: Store,
  workspaceId: string,
  { own, told, now, before }: { own: readonly Ad[]; told: Told | null; now: Days; before: Days },
): Told {
  const findOwn = ownAdFinder(own)
  const heardOf = new Set(told?.ads.map(findOwn))
  const unheard = own.filter(ad => !heardOf.has(ad))
  const known = knownAds(store, workspaceId, unheard, now, before)
  if (!told) return known
  // An account that its network signed out no longer tells who pays for its ads, nor what they cost each day.
  const withoutPayer = told.ads.flatMap(ad => (ad.currency ? [] : (findOwn(ad) ?? [])))
  const { days } = knownAds(store, workspaceId, withoutPayer, now, before)
  const paid = (ad: PaidAd) => ({ ...ad, currency: ad.currency ?? findOwn(ad)?.currency ?? null })
  const isWorthTelling = ({ status, spendCents, results }: PaidAd) =>
    status === 'active' || spendCents > 0 || results > 0
  return {
    ads: [...told.ads.map(paid), ...known.ads.filter(isWorthTelling)],
    previous: [...told.previous.map(paid), ...known.previous],
    days: [...told.days, ...known.days, ...days],
  }
}

function knownAds(store: Store, workspaceId: string, ads: readonly Ad[], now: Days, before: Days): Told {
  const days = store.all<{ ad_id: string; day: string; cents: number; results: number }>(
    'SELECT ad_id, day, cents, results FROM ad_spend WHERE workspace_id = ? AND day >= ?',
    workspaceId,
    before.from,
  )
  const known = new Map(ads.filter(ad => ad.provider_ad_id).map(ad => [ad.id, ad]))
  const during = ({ from, to }: Days) => {
    const sums = new Map<string, { cents: number; results: number }>()
    for (const { ad_id, day, cents, results } of days) {
      if (day < from || day > to) continue
      const sum = sums.get(ad_id) ?? { cents: 0, results: 0 }
      sums.set(ad_id, { cents: sum.cents + cents, results: sum.results + results })
    }
    return [...known.values()].map(
      (ad): PaidAd => ({
        id: ad.provider_ad_id!,
        reference: ad.id,
        name: ad.name,
        platform: ad.platform,
        // The network's word for one that runs on.
        status: ad.status === 'mismatch' ? 'active' : ad.status,
        adAccountId: null,
        dailyBudgetCents: ad.dailyBudgetCents,
        endsAt: ad.endsAt,
        countries: null,
        rejection: null,
        currency: ad.currency,
        spendCents: sums.get(ad.id)?.cents ?? 0,
        results: sums.get(ad.id)?.results ?? 0,
        revenueCents: 0,
      }),
    )
  }
  const shown = during(now)
  return {
    ads: shown,
    previous: during(before),
    days: days
      .filter(({ ad_id, day }) => known.has(ad_id) && day >= now.from)
      .map(({ ad_id, day, cents }) => ({
        date: day,
        currency: known.get(ad_id)!.currency,
        spendCents: cents,
      })),
  }
}
