// Sums over what the networks report.
import type { NetworkAd } from '../integrations/zernio/ads.ts'
import type { AdSpendDay, AdTotal } from './records.ts'

export interface PaidAd extends NetworkAd {
  /** Of the ad account that pays for it; none while nobody knows. */
  currency: string | null
}

/** By currency; amounts in different ones are never added up. */
export function totalsOf(ads: readonly PaidAd[], previous: readonly PaidAd[]): AdTotal[] {
  const totals = new Map<string, AdTotal>()
  const totalIn = (currency: string) => {
    const known = totals.get(currency)
    if (known) return known
    const fresh = { currency, spendCents: 0, previousSpendCents: 0, results: 0, previousResults: 0 }
    totals.set(currency, fresh)
    return fresh
  }
  for (const { currency, spendCents, results } of ads) {
    if (!currency) continue
    const total = totalIn(currency)
    total.spendCents += spendCents
    total.results += results
  }
  for (const { currency, spendCents, results } of previous) {
    if (!currency) continue
    const total = totalIn(currency)
    total.previousSpendCents += spendCents
    total.previousResults += results
  }
  return (
    [...totals.values()]
      .filter(total => total.spendCents || total.results || total.previousSpendCents)
      // Networks share one result among several ads.
      .map(total => ({
        ...total,
        results: Math.round(total.results),
        previousResults: Math.round(total.previousResults),
      }))
  )
}

/** Each day once in each currency, whatever ad accounts paid. */
export function seriesOf(days: readonly AdSpendDay[]): AdSpendDay[] {
  const series = new Map<string, AdSpendDay>()
  for (const day of days) {
    const key = `${day.date} ${day.currency}`
    series.set(key, { ...day, spendCents: (series.get(key)?.spendCents ?? 0) + day.spendCents })
  }
  return [...series.values()].sort((one, other) => (one.date < other.date ? -1 : 1))
}
