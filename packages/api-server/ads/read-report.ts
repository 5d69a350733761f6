// What the networks say of all ads. Reading it also brings the own records in line, and stops what doesn't run as it
// was approved: nobody else watches the money.
import { DAY_MS, dayLabel, lastDayOf, money } from '@quorvane/operating-contracts'
import { timezoneOf, todayOf } from '../account/clock.ts'
import { type AdDay, type NetworkAd, readAdDays, readAds } from '../integrations/zernio/ads.ts'
import { switchAd } from '../integrations/zernio/run-ads.ts'
import type { Means } from '../means.ts'
import { type OpenPublishing, requirePublishing } from '../social/publishing.ts'
import type { Store } from '../store/store.ts'
import { type Ad, adsOf, changeAd } from './ad.ts'
import { approvedDailyCents, changesUnderWay, isOn } from './ad-changes.ts'
import { hasEnded, readOwnAd } from './own-ad.ts'

/** All ads with their figures of this month, which the ceiling is held against. */
export async function readReport(services: Means, workspaceId: string) {
  const { store } = services
  const publishing = requirePublishing(services, workspaceId)
  const to = todayOf(store, workspaceId)
  const days = { from: `${to.slice(0, 7)}-01`, to }
  const { access, profileId } = publishing
  const report = await readAds(access, { profileId, ...days })
  for (const ad of adsOf(store, workspaceId)) {
    const listed = onNetwork(report.ads, ad)
    const there = listed ?? (await readOwnAd(services, publishing, ad))
    if (!there) continue
    // What is told of a single ad is not of these days.
    if (!listed || there.spendCents || there.results)
      noteDays(store, ad, await readAdDays(access, there.id, days))
    await bringInLine(services, publishing, ad, there)
  }
  return report
}

export const onNetwork = (ads: NetworkAd[], { id, provider_ad_id }: Pick<Ad, 'id' | 'provider_ad_id'>) =>
  ads.find(one => one.id === provider_ad_id || one.reference === id)

/** Finds which of the own ads a network's one is. */
export function ownAdFinder(ads: readonly Ad[]) {
  const byNetwork = new Map(ads.map(ad => [ad.provider_ad_id, ad]))
  const own = new Map(ads.map(ad => [ad.id, ad]))
  return ({ id, reference }: Pick<NetworkAd, 'id' | 'reference'>) =>
    byNetwork.get(id) ?? own.get(reference ?? '')
}

const noteDays = (store: Store, { id, workspace_id }: Ad, days: AdDay[]) =>
  store.write(() => {
    for (const { date, spendCents, results } of days)
      store.run(
        `INSERT INTO ad_spend (ad_id, workspace_id, day, cents, results) VALUES (?, ?, ?, ?, ?)
         ON CONFLICT (ad_id, day) DO UPDATE SET cents = excluded.cents, results = excluded.results`,
        id,
        workspace_id,
        date,
        spendCents,
        results,
      )
  })

/** Answers what was wrong with an ad that ran. */
export async function bringInLine(
  { store }: Means,
  { access }: OpenPublishing,
  ad: Ad,
  there: NetworkAd,
): Promise<string | null> {
  let { status } = there
  // What explains a pause stays until the ad runs again.
  let lastError = ad.lastError
  const fault = isOn(there)
    ? (differenceOf(store, ad, there) ?? (hasEnded(store, ad) ? 'Its last day has passed.' : null))
    : null
  if (isOn(there)) lastError = fault
  if (fault) {
    const stopped = await switchAd(access, there.id, 'paused').catch(() => null)
    const isStopped = stopped?.state === 'done'
    status = isStopped ? 'paused' : 'mismatch'
    lastError = `${fault} ${isStopped ? 'So it was paused.' : 'It could not be paused: do it at the network.'}`
  }
  store.write(touch =>
    changeAd(store, touch, ad, {
      // Until it is settled, its execution says how it stands.
      ...((fault || ad.status !== 'creating') && { status: status.toLowerCase() }),
      provider_ad_id: there.id,
      actualDailyCents: there.dailyBudgetCents ?? ad.dailyBudgetCents,
      lastError: there.rejection ?? lastError,
      isOver: (hasEnded(store, ad) && !isOn(there)) || undefined,
      isUnfollowed: undefined,
    }),
  )
  return fault && lastError
}

/**
 * How an ad runs otherwise than the founder approved; what a network doesn't tell can't be held against it. Networks
 * count in days, and not every one in the founder's.
 */
function differenceOf(store: Store, ad: Ad, there: NetworkAd): string | null {
  const zone = timezoneOf(store, ad.workspace_id)
  const { dailyBudgetCents, endsAt, countries } = there
  const lastDay = (end: string) => dayLabel(lastDayOf(end, zone))
  if (dailyBudgetCents !== null && !isApproved(store, ad, dailyBudgetCents))
    return `The network spends ${money(dailyBudgetCents, ad.currency)} a day, not ${money(ad.dailyBudgetCents, ad.currency)} as approved.`
  if (endsAt && ad.endsAt && Math.abs(Date.parse(endsAt) - Date.parse(ad.endsAt)) > DAY_MS)
    return `The network would end it after ${lastDay(endsAt)}, not after ${lastDay(ad.endsAt)} as approved.`
  const approved = ad.audience?.kind === 'reach' ? ad.audience.countries.toSorted() : null
  if (approved && countries && approved.join() !== countries.join())
    return `The network shows it in ${countries.join(', ') || 'no country'}, not in ${approved.join(', ')} as approved.`
  return null
}

/** A budget may be at the network before its change is settled here. */
const isApproved = (store: Store, ad: Ad, dailyCents: number) =>
  dailyCents === ad.dailyBudgetCents ||
  changesUnderWay(store, ad.workspace_id).some(
    change => change.adId === ad.id && approvedDailyCents(change) === dailyCents,
  )
