// What an ad can still cost, and whether that fits under the month's ceiling. The composer says it while one writes;
// the server holds every proposal and every approval to it.
import { addDays, dateKey, dayIn, parseDate, zonedInstant } from '../days.ts'
import { insightDayCount } from '../insights/periods.ts'
import { type Hundredths, money } from '../money.ts'

export interface AdCeiling {
  currency: string
  /** For a calendar month; 0 while none is set, and then nothing may be spent. */
  ceilingCents: Hundredths
  /** This month, by ads made here. */
  spentCents: Hundredths
  /** What approved ads can still spend this month. */
  committedCents: Hundredths
  leftCents: Hundredths
  revision: number
}

/** Today and the last day both count, today whole whatever the hour. */
export const runDays = (now: Date, endDay: string, zone: string) =>
  Math.max(0, insightDayCount({ from: dayIn(now, zone), to: endDay }))

export const maxSpend = (dailyCents: Hundredths, now: Date, endDay: string, zone: string) =>
  dailyCents * runDays(now, endDay, zone)

function monthEnd(day: string): string {
  const end = parseDate(day)
  end.setUTCMonth(end.getUTCMonth() + 1, 0)
  return dateKey(end)
}

/** The part of it that falls into the current month. */
export function maxSpendThisMonth(dailyCents: Hundredths, now: Date, endDay: string, zone: string) {
  const end = monthEnd(dayIn(now, zone))
  return maxSpend(dailyCents, now, endDay < end ? endDay : end, zone)
}

/** An ad stops at the midnight after its last day. */
export const endsAtFor = (endDay: string, zone: string) =>
  new Date(zonedInstant(addDays(endDay, 1), '00:00', zone)).toISOString()

export const lastDayOf = (endsAt: string, zone: string) => dayIn(new Date(Date.parse(endsAt) - 1), zone)

/** The English name of a month given as "2025-03". */
export const monthName = (month: string) =>
  new Intl.DateTimeFormat('en-US', { month: 'long', timeZone: 'UTC' }).format(parseDate(`${month}-01`))

/** Why an amount doesn't fit under this month's ceiling; null when it does. */
export function ceilingRefusal(
  cents: Hundredths,
  { ceilingCents, leftCents, currency }: Pick<AdCeiling, 'ceilingCents' | 'leftCents' | 'currency'>,
  today: string,
): string | null {
  if (ceilingCents <= 0) return 'Set a monthly ceiling before running an ad.'
  if (cents <= leftCents) return null
  const month = monthName(today.slice(0, 7))
  return `This could spend ${money(cents, currency)} in ${month}; ${money(leftCents, currency)} is left under the ceiling.`
}

interface Planned {
  dailyCents: Hundredths
  endDay: string
  now: Date
  timezone: string
  ceiling: Pick<AdCeiling, 'ceilingCents' | 'leftCents' | 'currency'>
}

export const fitLine = ({ dailyCents, endDay, now, timezone, ceiling }: Planned) =>
  ceilingRefusal(maxSpendThisMonth(dailyCents, now, endDay, timezone), ceiling, dayIn(now, timezone))
