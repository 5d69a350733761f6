import { currencyDigits, type Hundredths } from '@quorvane/operating-contracts'

/** Yen have no hundredths; of dinars the thousandths can't be kept. */
const decimalsOf = (currency: string) => Math.min(2, currencyDigits(currency))

/** "refused" when the text is no amount, or one that couldn't be kept exactly. Both decimal signs count. */
export function centsOf(text: string, currency: string): Hundredths | null | 'refused' {
  const parts = /^(\d*)(?:([.,])(\d*))?$/.exec(text.trim())
  if (!parts) return 'refused'
  const [, whole = '', sign, fraction = ''] = parts
  const decimals = decimalsOf(currency)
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

/** The same for numbers of any length. */
export function numberOf(text: string): number | null | 'refused' {
  const plain = text.trim().replace(',', '.')
  if (!/^\d*\.?\d*$/.test(plain)) return 'refused'
  return plain === '' || plain === '.' ? null : Number(plain)
}
