// The figures of the Ads tab.
import type { AdSpendDay, AdsReport } from '@quorvane/api-server'
import { addDays, dayIn, weekdayLabel } from '@quorvane/operating-contracts'

export const AD_PERIODS = [7, 28, 90] as const
export type AdPeriod = (typeof AD_PERIODS)[number]

export const adPeriod = (value: string | null): AdPeriod =>
  AD_PERIODS.find(days => String(days) === value) ?? 28

export const adIsOn = (status: string) => status.toLowerCase() === 'active'

/** "+50%", "−2%"; null when there is nothing to compare with. */
export function versusPrevious(current: number, previous: number): string | null {
  if (previous <= 0) return null
  const change = Math.round(((current - previous) * 100) / previous)
  if (change === 0) return '0%'
  return change > 0 ? `+${change}%` : `−${-change}%`
}

const LONGEST = 400

/** Every day of the period, also those on which nothing was spent. */
export function spendDays({ fromDate, toDate }: AdsReport['period'], series: AdSpendDay[], currency: string) {
  const spent = new Map(
    series.filter(day => day.currency === currency).map(({ date, spendCents }) => [date, spendCents]),
  )
  const days: { date: string; spendCents: number }[] = []
  for (let date = fromDate; date <= toDate && days.length < LONGEST; date = addDays(date, 1))
    days.push({ date, spendCents: spent.get(date) ?? 0 })
  return days
}

const LONGEST_RUN = 90

/** The last days on which a new ad can run, from tomorrow on, with how many days that makes. */
export function endDayOptions(now: Date, zone: string) {
  const today = dayIn(now, zone)
  return Array.from({ length: LONGEST_RUN - 1 }, (_, at) => {
    const day = addDays(today, at + 1)
    return { value: day, label: `${weekdayLabel(day)} · ${at + 2} days` }
  })
}
