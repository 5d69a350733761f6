import type { MetricReading } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import { measureOf } from '../testing/observation-config.ts'
import { criterionStatus } from './criteria.ts'

const read = (value: number, more: Partial<MetricReading> = {}, aggregation = 'total') => ({
  measureId: 'm',
  definition: {
    id: 'm',
    label: 'Orders',
    group: '',
    description: '',
    version: 1,
    format: 'count',
    goodDirection: 'up' as const,
    aggregation,
  },
  reading: { metricId: 'm', value, status: 'complete' as const, series: [], ...more },
})
const target = (comparator: 'at_least' | 'at_most', value: number, of: 'value' | 'denominator' = 'value') =>
  measureOf({ criterion: { kind: 'threshold', of, comparator, value } })

it.each([
  ['at_most', 3.3, 1.1 + 2.2, 'met'],
  ['at_least', 0.8, 0.7 + 0.1, 'met'],
  ['at_most', 100, Array.from({ length: 1000 }, () => 0.1).reduce((sum, one) => sum + one, 0), 'met'],
  ['at_most', 3.3, 3.3001, 'not_met'],
  ['at_least', 9_007_199_254_740_991, 9_007_199_254_740_990, 'not_met'],
] as const)('holds %s %s against %s: %s', (comparator, value, amount, status) => {
  expect(criterionStatus(target(comparator, value), read(amount))).toBe(status)
})

const day = (value: number) => ({ start: '', end: '', value, complete: true })
it.each([
  ['a total that may still rise', target('at_least', 200), read(90), 'unresolved'],
  ['a total that has risen enough', target('at_least', 200), read(210), 'met'],
  ['a total that has risen too far', target('at_most', 200), read(210), 'not_met'],
  ['a total at its limit', target('at_most', 200), read(200), 'unresolved'],
  [
    'a total that also falls',
    target('at_least', 200),
    read(210, { series: [day(230), day(-20)] }),
    'unresolved',
  ],
  ['an average', target('at_least', 200), read(210, {}, 'average'), 'unresolved'],
  [
    'an average with answers enough',
    target('at_least', 30, 'denominator'),
    read(7, { denominator: 31 }, 'average'),
    'met',
  ],
] as const)('lets unknown days settle nothing of %s', (_, measure, { reading, ...known }, status) => {
  const gaps = { ...known, reading: { ...reading, status: 'partial' as const, knownDays: 3 } }
  expect(criterionStatus(measure, gaps)).toBe(status)
})
