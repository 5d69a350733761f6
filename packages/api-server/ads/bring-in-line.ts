// Holds an ad against what the founder approved, and stops it where it costs more or reaches others: nobody else watches
// the money.
import { DAY_MS, dayLabel, lastDayOf, money } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import type { NetworkAd } from '../integrations/zernio/ads.ts'
import { switchAd } from '../integrations/zernio/run-ads.ts'
import type { Means } from '../means.ts'
import type { OpenPublishing } from '../social/publishing.ts'
import type { Store } from '../store/store.ts'
import { type Ad, changeAd, findAd } from './ad.ts'
import { approvedDailyCents, changesUnderWay, isOn } from './ad-changes.ts'
import { tellOfTurn } from './ad-news.ts'
import { hasEnded, isCountedUp } from './own-ad.ts'

/** Answers what was wrong with an ad that ran. */
export async function bringInLine(
  { store }: Means,
  { access }: OpenPublishing,
  ad: Ad,
  there: NetworkAd,
): Promise<string | null> {
  const fault = differenceOf(store, ad, there) ?? (hasEnded(store, ad) ? 'Its last day has passed.' : null)
  const mustStop = isOn(there) && fault !== null
  const stopped = mustStop ? await switchAd(access, there.id, 'paused').catch(() => null) : null
  const now = mustStop ? held(fault, stopped?.state === 'done') : asFound(ad, there, fault)
  store.write(touch => {
    // Until it is settled, its execution says how it stands.
    const isSettled = mustStop || ad.status !== 'creating'
    if (isSettled) tellOfTurn(store, touch, ad, { ...now, ranOn: mustStop })
    changeAd(store, touch, ad, {
      ...(isSettled && { status: now.status }),
      provider_ad_id: there.id,
      actualDailyCents: there.dailyBudgetCents ?? ad.dailyBudgetCents,
      lastError: now.lastError,
      isOver: (isCountedUp(store, ad) && !isOn(there)) || undefined,
      isUnfollowed: undefined,
    })
  })
  return mustStop ? now.lastError : null
}

const held = (fault: string, isStopped: boolean) =>
  isStopped
    ? { status: 'paused', lastError: `${fault} So it was paused.` }
    : { status: 'mismatch', lastError: `${fault} It could not be paused: do it at the network.` }

function asFound(ad: Ad, there: NetworkAd, fault: string | null) {
  // What explains a pause stays until the ad runs again.
  const reason = ad.status === 'mismatch' ? fault && `${fault} It no longer runs.` : ad.lastError
  return {
    status: there.status.toLowerCase(),
    lastError: there.rejection ?? (isOn(there) ? null : reason),
  }
}

/**
 * How an ad runs otherwise than the founder approved; what a network doesn't tell can't be held against it, nor that it
 * spends less. Networks count in days, and not every one in the founder's.
 */
function differenceOf(store: Store, ad: Ad, there: NetworkAd): string | null {
  const zone = timezoneOf(store, ad.workspace_id)
  const { dailyBudgetCents, endsAt, countries } = there
  const lastDay = (end: string) => dayLabel(lastDayOf(end, zone))
  if (dailyBudgetCents !== null && dailyBudgetCents > mostApproved(store, ad))
    return `The network spends ${money(dailyBudgetCents, ad.currency)} a day, not ${money(ad.dailyBudgetCents, ad.currency)} as approved.`
  if (endsAt && ad.endsAt && Date.parse(endsAt) - Date.parse(ad.endsAt) > DAY_MS)
    return `The network would end it after ${lastDay(endsAt)}, not after ${lastDay(ad.endsAt)} as approved.`
  const approved = ad.audience?.kind === 'reach' ? ad.audience.countries.toSorted() : null
  if (approved && countries && approved.join() !== countries.join())
    return `The network shows it in ${countries.join(', ') || 'no country'}, not in ${approved.join(', ')} as approved.`
  return null
}

/** A budget may be at the network before its change is settled here, and settled while the network was asked. */
const mostApproved = (store: Store, ad: Ad) =>
  Math.max(
    ad.dailyBudgetCents,
    findAd(store, ad.workspace_id, ad.id).dailyBudgetCents,
    ...changesUnderWay(store, ad.workspace_id).flatMap(change =>
      change.adId === ad.id ? (approvedDailyCents(change) ?? []) : [],
    ),
  )
