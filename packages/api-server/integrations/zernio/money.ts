// The service counts in whole units of a currency ("50" is $50.00), Quorvane in cents. Nowhere else is either converted.
import type { Hundredths, WholeUnits } from '@quorvane/operating-contracts'

export const toUnits = (cents: Hundredths): WholeUnits => cents / 100

/** What isn't a number is never taken for an amount: a budget that can't be read must not pass for none. */
export function toCents(units: WholeUnits): Hundredths {
  if (!Number.isFinite(units)) throw new Error('This is no amount.')
  // 1.005 × 100 would fall just short of a half.
  return Math.round(Number((units * 100).toPrecision(15)))
}
