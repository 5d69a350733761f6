// What the networks say of all ads. Reading it also brings the own records in line: what they spent, and whether they
// run as approved.
import { money } from '@quorvane/operating-contracts'
import { todayOf } from '../automations/schedule.ts'
import { adReportSchema, type NetworkAd } from '../integrations/tool-server/ad-tools.ts'
import type { Store, Touch } from '../store/store.ts'
import { type Ad, adsOf, changeAd } from './ad.ts'
import type { AdNetwork } from './ad-network.ts'

/** Of this month at least, so that the ceiling is held against all that was spent. */
export async function readReport(store: Store, workspaceId: string, network: AdNetwork, since?: string) {
  const to = todayOf(store, workspaceId)
  const month = `${to.slice(0, 7)}-01`
  const from = since && since < month ? since : month
  const report = await network.read('report', { from, to }, adReportSchema)
  store.write(touch => {
    for (const ad of adsOf(store, workspaceId)) {
      const there = onNetwork(report.ads, ad)
      if (there) bringInLine(store, touch, ad, there)
    }
  })
  return report
}

export const onNetwork = (ads: NetworkAd[], { id, provider_ad_id }: Ad) =>
  ads.find(one => one.id === provider_ad_id || one.reference === id)

export const isOn = ({ status }: Pick<NetworkAd, 'status'>) => status.toLowerCase() === 'active'

function bringInLine(store: Store, touch: Touch, ad: Ad, there: NetworkAd) {
  for (const { date, spendCents } of there.days)
    store.run(
      `INSERT INTO ad_spend (ad_id, workspace_id, day, cents) VALUES (?, ?, ?, ?)
       ON CONFLICT (ad_id, day) DO UPDATE SET cents = excluded.cents`,
      ad.id,
      ad.workspace_id,
      date,
      spendCents,
    )
  const actual = there.dailyBudgetCents ?? ad.dailyBudgetCents
  const isOther = actual !== ad.dailyBudgetCents
  // Until it is settled, its execution says how it stands.
  const status =
    ad.status === 'creating'
      ? {}
      : { status: isOn(there) && isOther ? 'mismatch' : there.status.toLowerCase() }
  changeAd(store, touch, ad, {
    ...status,
    provider_ad_id: there.id,
    actualDailyCents: actual,
    lastError: isOther ? `The network spends ${money(actual, ad.currency)} a day.` : null,
  })
}
