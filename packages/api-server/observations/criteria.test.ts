import { expect, it } from 'vitest'
import { measureOf } from '../testing/observation-config.ts'
import { criterionStatus } from './criteria.ts'

const read = (value: number) => ({
  measureId: 'm',
  reading: { metricId: 'm', value, status: 'complete' as const, series: [] },
})

it.each([
  ['at_most', 3.3, 1.1 + 2.2, 'met'],
  ['at_least', 0.8, 0.7 + 0.1, 'met'],
  ['at_most', 100, Array.from({ length: 1000 }, () => 0.1).reduce((sum, one) => sum + one, 0), 'met'],
  ['at_most', 3.3, 3.3001, 'not_met'],
  ['at_least', 9_007_199_254_740_991, 9_007_199_254_740_990, 'not_met'],
] as const)('holds %s %s against %s: %s', (comparator, value, amount, status) => {
  const measure = measureOf({ criterion: { kind: 'threshold', of: 'value', comparator, value } })
  expect(criterionStatus(measure, read(amount))).toBe(status)
})
