import type { Services } from '../context.ts'
import { Refusal } from '../refusal.ts'
import { publishingOf } from '../social/publishing.ts'
import { adsOf } from './ad.ts'
import { totalsOf } from './figures.ts'
import { withKnown } from './known-ads.ts'
import { type Days, paidAds } from './paid-ads.ts'

/** What ads cost on each network, in the currency that most was spent in; none when none was. */
export async function spendByPlatform(services: Services, workspaceId: string, days: Days) {
  const { store } = services
  const told = publishingOf(store, workspaceId)
    ? await paidAds(services, workspaceId, days, days).catch(cause => {
        if (!(cause instanceof Refusal)) throw cause
        return null
      })
    : null
  const own = adsOf(store, workspaceId)
  const { ads } = withKnown(store, workspaceId, { own, told, now: days, before: days })
  const [most] = totalsOf(ads, []).toSorted((one, other) => other.spendCents - one.spendCents)
  if (!most?.spendCents) return null
  const byPlatform = new Map<string, number>()
  for (const { currency, platform, spendCents } of ads)
    if (currency === most.currency) byPlatform.set(platform, (byPlatform.get(platform) ?? 0) + spendCents)
  return { currency: most.currency, byPlatform }
}
