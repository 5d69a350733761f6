import { expect, it } from 'vitest'
import { fromSmallest, money, toSmallest, writeMoney } from './money.ts'

it.each([
  [1250, 'EUR', 12.5, '€12.50'],
  [1250, 'JPY', 1250, '¥1,250'],
  [1250, 'KWD', 1.25, 'KWD 1.250'],
  [-5, 'USD', -0.05, '-$0.05'],
  [123_456_789, 'DKK', 1_234_567.89, 'DKK 1,234,567.89'],
  [1250, 'euro', 12.5, 'euro 12.50'],
])('%s of the smallest units of %s are %s', (smallest, currency, whole, written) => {
  expect(fromSmallest(smallest, currency)).toBe(whole)
  expect(toSmallest(whole, currency)).toBe(smallest)
  expect(writeMoney(whole, currency).replaceAll('\u00a0', ' ')).toBe(written)
})

it('takes the half of a smallest unit up, whatever binary fractions make of it', () =>
  expect(toSmallest(1.005, 'USD')).toBe(101))

it('counts hundredths alike in every currency', () => {
  expect(money(125_000, 'JPY')).toBe('¥1,250')
  expect(money(250, 'EUR')).toBe('€2.50')
})
