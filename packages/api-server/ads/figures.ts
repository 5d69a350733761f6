// Sums over what the networks report day by day.
import type { NetworkAd } from '../integrations/tool-server/ad-tools.ts'
import type { AdSpendDay, AdTotal } from './records.ts'

export interface Figures {
  spendCents: number
  results: number
  revenueCents: number
}

const NOTHING: Figures = { spendCents: 0, results: 0, revenueCents: 0 }
const add = (one: Figures, other: Figures): Figures => ({
  spendCents: one.spendCents + other.spendCents,
  results: one.results + other.results,
  revenueCents: one.revenueCents + other.revenueCents,
})

/** From a day on, until another one where that is given. */
export const figuresOf = ({ days }: NetworkAd, from: string, before = '9999') =>
  days.filter(({ date }) => date >= from && date < before).reduce<Figures>(add, NOTHING)

/** By currency; amounts in different ones are never added up. */
export function totalsOf(ads: readonly NetworkAd[], previousFrom: string, from: string): AdTotal[] {
  const totals = new Map<string, AdTotal>()
  for (const ad of ads) {
    if (!ad.currency) continue
    const now = figuresOf(ad, from)
    const previous = figuresOf(ad, previousFrom, from)
    const known = totals.get(ad.currency)
    totals.set(ad.currency, {
      currency: ad.currency,
      spendCents: (known?.spendCents ?? 0) + now.spendCents,
      previousSpendCents: (known?.previousSpendCents ?? 0) + previous.spendCents,
      results: (known?.results ?? 0) + now.results,
      previousResults: (known?.previousResults ?? 0) + previous.results,
    })
  }
  return [...totals.values()].filter(total => total.spendCents || total.results || total.previousSpendCents)
}

export function seriesOf(ads: readonly NetworkAd[], from: string): AdSpendDay[] {
  const series = new Map<string, AdSpendDay>()
  for (const { currency, days } of ads)
    for (const { date, spendCents } of days) {
      if (!currency || date < from) continue
      const key = `${date} ${currency}`
      series.set(key, { date, currency, spendCents: (series.get(key)?.spendCents ?? 0) + spendCents })
    }
  return [...series.values()].sort((a, b) => (a.date < b.date ? -1 : 1))
}
