import type { Measure, MetricDefinition, ObservationRun } from '@quorvane/api-server'
import { expect, it } from 'vitest'
import { adStatus } from './ads.model.ts'
import { formatInsight, formatLatestReading } from './insights.model.ts'
import {
  checkHistory,
  criterionText,
  criterionTone,
  criterionWord,
  findingLabel,
  findingTone,
  findingWord,
  observationFailure,
} from './observations.model.ts'

const at = (comparator: 'at_least' | 'at_most', value: number, of: 'value' | 'denominator' = 'value') =>
  ({ criterion: { kind: 'threshold', of, comparator, value } }) as Pick<Measure, 'criterion'>
const metric = (format: string, more: Partial<MetricDefinition> = {}) =>
  ({ format, ...more }) as MetricDefinition

it.each([
  [{ criterion: { kind: 'none' as const } }, undefined, 'No target'],
  [at('at_least', 0.5), metric('percentage'), 'At least 0.5%'],
  [at('at_least', 1000, 'denominator'), metric('percentage'), 'At least 1,000 answers'],
  [at('at_least', 1500), metric('currency'), 'At least $1,500.00'],
  [at('at_least', 1500), undefined, 'At least 1,500'],
  [at('at_most', 2), metric('duration'), 'At most 2'],
  [at('at_most', 2), metric('duration', { unit: 'h' }), 'At most 2 h'],
])('writes a target: %#', (measure, definition, text) => {
  expect(criterionText(measure, definition)).toBe(text)
})

it.each([
  [undefined, 'No finding yet', 'Not read yet', 'mut'],
  ['needs_attention', 'needs attention', 'needs attention', 'crit'],
  ['insufficient_evidence', 'insufficient evidence', 'Too early to read', 'amb'],
  ['very_odd', 'very odd', 'very odd', 'mut'],
])('speaks of the finding %s', (state, label, word, tone) => {
  expect([findingLabel(state), findingWord(state), findingTone(state)]).toEqual([label, word, tone])
})

it.each([
  ['met', 'guardrail', 'Target met', 'ok'],
  ['not_met', 'guardrail', 'Guardrail breached', 'crit'],
  ['not_met', 'outcome', 'Below target', 'amb'],
  ['unresolved', 'supporting', 'Target unresolved', 'mut'],
] as const)('says of a target that is %s for a %s', (status, role, word, tone) => {
  expect([criterionWord(status, role), criterionTone(status, role)]).toEqual([word, tone])
})

const run = (status: string, createdAt: string) => ({ status, createdAt }) as ObservationRun
it.each([
  ['after the check', 'Failed', '2026-03-02T00:00:00Z', true],
  ['with the check', 'Failed', '2026-03-01T00:00:00.000Z', false],
  ['before the check', 'Failed', '2026-02-01T00:00:00Z', false],
  ['well', 'Completed', '2026-03-02T00:00:00Z', false],
])('finds a run that ended %s', (_, status, createdAt, isFailure) => {
  const latestRun = run(status, createdAt)
  const latestCheck = { checkedAt: '2026-03-01T00:00:00Z' } as never
  expect(observationFailure({ latestRun, latestCheck })).toBe(isFailure ? latestRun : null)
  expect(observationFailure({ latestRun, latestCheck: null })).toBe(status === 'Failed' ? latestRun : null)
})

it('lists each check once, where it first stood, as it was last read', () => {
  const check = (runId: string, summary: string) => ({ runId, summary }) as never
  const history = checkHistory([check('b', 'new'), check('a', 'new')], [check('b', 'old'), check('c', 'old')])
  expect(history.map(({ runId, summary }) => runId + summary)).toEqual(['bold', 'anew', 'cold'])
})

it.each([
  [metric('count'), 1234.5, '1,235'],
  [metric('currency', { currency: 'USD' }), 1234, '$12.34'],
  [metric('currency', { currency: 'JPY' }), 1234, '¥1,234'],
  [metric('percentage'), 12.345, '12.3%'],
  [metric('duration', { unit: 'min' }), 3, '3 min'],
  [metric('summary'), 'All well', 'All well'],
  [metric('count'), null, '—'],
])('writes what a source reads: %#', (definition, value, text) => {
  expect(formatInsight(definition, value)).toBe(text)
})

it.each([
  [{ format: 'currency', currency: 'USD' }, '$1,234.56'],
  [{ format: 'currency', currency: null }, '1,234.56'],
  [{ format: 'percentage' }, '1,234.56%'],
  [{ format: 'count', unit: 'berths' }, '1,235 berths'],
])('writes what is on record, in whole units: %j', (reading, text) => {
  expect(formatLatestReading({ value: 1234.56, ...reading })).toBe(text)
})

it.each([
  ['ACTIVE', 'Active', 'ok'],
  ['mismatch', 'Not as approved', 'crit'],
  ['IN_REVIEW', 'In review', 'dim'],
])('names the ad status %s', (status, label, tone) => {
  expect(adStatus(status)).toEqual({ label, tone })
})
