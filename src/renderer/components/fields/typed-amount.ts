import { currencyDigits, type Hundredths } from '@quorvane/operating-contracts'

/** What a text stands for: null for none yet, "refused" for what is no number that can be kept exactly. */
export type Read = number | null | 'refused'

/** Yen have no hundredths; of dinars the thousandths can't be kept. */
const decimalsOf = (currency: string) => Math.min(2, currencyDigits(currency))

const PLAIN = /^(\d*)(?:([.,])(\d*))?$/
const GROUPED = /^([1-9]\d{0,2}(?:([.,'’\s])\d{3})(?:\2\d{3})*)(?:([.,])(\d*))?$/

interface Parts {
  whole: string
  sign: string | undefined
  fraction: string
}

/**
 * Both decimal signs count, and so do thousands that are told apart from decimals: "1,234.56", "1.234,56", "1 234". A
 * lone "1,234" can mean either, unless there are no decimals.
 */
function partsOf(text: string, hasDecimals: boolean): Parts | null {
  const grouped = GROUPED.exec(text)
  if (grouped) {
    const [, digits = '', group = '', sign, fraction = ''] = grouped
    const isOneGroup = digits.split(group).length === 2
    const isPlain = /[.,]/.test(group) && isOneGroup && !sign && hasDecimals
    if (!isPlain) return sign === group ? null : { whole: digits.replace(/\D/g, ''), sign, fraction }
  }
  const plain = PLAIN.exec(text)
  return plain && { whole: plain[1] ?? '', sign: plain[2], fraction: plain[3] ?? '' }
}

export function centsOf(text: string, currency: string): Hundredths | null | 'refused' {
  const decimals = decimalsOf(currency)
  const parts = partsOf(text.trim(), decimals > 0)
  if (!parts) return 'refused'
  const { whole, sign, fraction } = parts
  if (fraction.length > decimals || (sign && decimals === 0)) return 'refused'
  if (whole + fraction === '') return null
  const cents = Number(whole) * 100 + Number(fraction.padEnd(2, '0'))
  return Number.isSafeInteger(cents) ? cents : 'refused'
}

/** Never rounded: hundredths of a yen that are on record are shown. */
export const writtenCents = (cents: Hundredths | null, currency: string) =>
  cents === null ? '' : (cents / 100).toFixed(cents % 100 === 0 ? decimalsOf(currency) : 2)

/** How one writes an amount that the field takes. */
export const exampleAmount = (currency: string) => (decimalsOf(currency) === 0 ? '1250' : '1250.50')

/** The same for numbers with any decimals, where "1.234" is one and "1,234" can't be told. */
export function numberOf(text: string): Read {
  if (/^[1-9]\d{0,2},\d{3}$/.test(text.trim())) return 'refused'
  const parts = partsOf(text.trim(), true)
  if (!parts) return 'refused'
  const { whole, fraction } = parts
  return whole + fraction === '' ? null : Number(`${whole || 0}.${fraction || 0}`)
}
