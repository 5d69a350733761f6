// Money is counted in three ways here. Each has its type, so that the compiler refuses to take one for another; a
// plain number fits all of them.
type Counted<Unit extends string> = number & { readonly countedIn?: Unit }

/** Whole cents, in every currency alike: what founders enter for leads and ads. */
export type Hundredths = Counted<'hundredths'>
/** As metrics' sources count: cents for euros, yen for yen, thousandths for Kuwaiti dinars. */
export type SmallestUnits = Counted<'smallest'>
/** As people write amounts. */
export type WholeUnits = Counted<'whole'>

const formats = new Map<string, Intl.NumberFormat | null>()

/** None for what is no currency's code. */
function formatOf(currency: string): Intl.NumberFormat | null {
  const known = formats.get(currency)
  if (known !== undefined) return known
  let made: Intl.NumberFormat | null = null
  try {
    made = new Intl.NumberFormat('en-US', { style: 'currency', currency })
  } catch {}
  formats.set(currency, made)
  return made
}

/** How many decimals an amount of this currency has: 2 for euros, none for yen. */
export const currencyDigits = (currency: string): number =>
  formatOf(currency)?.resolvedOptions().maximumFractionDigits ?? 2

export const fromSmallest = (amount: SmallestUnits, currency: string): WholeUnits =>
  amount / 10 ** currencyDigits(currency)

export const toSmallest = (amount: WholeUnits, currency: string): SmallestUnits =>
  Math.round(Number((amount * 10 ** currencyDigits(currency)).toPrecision(15)))

/** The one form of an amount, wherever it stands. */
export const writeMoney = (amount: WholeUnits, currency: string): string =>
  formatOf(currency)?.format(amount) ?? `${currency} ${amount.toFixed(2)}`

export const money = (cents: Hundredths, currency: string): string => writeMoney(cents / 100, currency)
