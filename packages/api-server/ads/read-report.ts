// What the networks say of all ads. Reading it also brings the own records in line, and stops what doesn't run as it
// was approved.
import { addDays, DAY_MS } from '@quorvane/operating-contracts'
import { todayOf } from '../account/clock.ts'
import { type AdDay, readAdDays, readAds } from '../integrations/zernio/ads.ts'
import type { Means } from '../means.ts'
import { requirePublishing } from '../social/publishing.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { type Ad, adsOf } from './ad.ts'
import { bringInLine } from './bring-in-line.ts'
import { onNetwork } from './match-ads.ts'
import { readOwnAd } from './own-ad.ts'

/** Longer than an ad runs, also where nobody looked for months. */
const YEAR = 365
/** Networks still correct what they told of an ad's last days. */
const CORRECTED_MS = 28 * DAY_MS

/** All ads, with what the own ones spent on each of their days. */
export async function readReport(services: Means, workspaceId: string) {
  const { store } = services
  const publishing = requirePublishing(services, workspaceId)
  const to = todayOf(store, workspaceId)
  const { access, profileId } = publishing
  const days = { from: addDays(to, -YEAR), to }
  const report = await readAds(access, { profileId, ...days })
  const closed = fromNow(store, -CORRECTED_MS)
  for (const ad of adsOf(store, workspaceId)) {
    const listed = onNetwork(report.ads, ad)
    const there = listed ?? (await readOwnAd(services, publishing, ad))
    if (!there) continue
    const isClosed = ad.isOver && (ad.endsAt ?? '') < closed
    // What is told of a single ad is not of these days.
    if (!isClosed && (!listed || there.spendCents || there.results))
      noteDays(store, ad, await readAdDays(access, there.id, days))
    await bringInLine(services, publishing, ad, there)
  }
  return report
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
