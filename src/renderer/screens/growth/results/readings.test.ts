/*
 * Checks the pure functions behind the results tables: which readings a row picks, how metrics and
 * pool figures are worded, and how ad cost is divided. Expected values are written out in full, so
 * a change in wording, grouping or rounding fails here. No component is rendered.
 */
import type { ChannelResults, PostReading, SocialResultRow } from '@quorvane/api-server'
import { expect, test } from 'vitest'
import { channelMoney } from './channel-money.ts'
import { metricLine, poolChip, resultRows } from './readings.ts'

/**
 * The overrides are spread last, so a test states only the fields it cares about.
 */
const reading = (ageDays: number, given: Partial<PostReading> = {}): PostReading => ({
  ageDays,
  capturedAt: '2026-03-11T08:00:00Z',
  status: 'available',
  metrics: [],
  ...given,
})

// The ages 8, 0.9 and 3 are out of order on purpose: sorted, 0.9 comes first below 7 and 8 first
// from 7 on. Age 7 itself belongs to the later reading.
test.each([
  [[8, 0.9, 3], 0.9, 8],
  [[9], undefined, 9],
  [[7], undefined, 7],
  [[], undefined, undefined],
])('takes of the ages %j the earliest of the first week and after it', (ages, dayOne, daySeven) => {
  const [row] = resultRows([{ readings: ages.map(age => reading(age)) } as SocialResultRow])
  expect([row?.dayOne?.ageDays, row?.daySeven?.ageDays]).toEqual([dayOne, daySeven])
})

test('writes the numbers that a network gave, in one order', () => {
  const metrics = [
    { id: 'likes', status: 'available', value: 1234 },
    { id: 'views', status: 'unavailable', value: null },
    { id: 'follows', status: 'available', value: 3 },
  ]
  // Views is dropped as unavailable and follows because it has no label in METRIC_LABELS, which
  // leaves likes alone.
  expect(metricLine(reading(1, { metrics }))).toEqual([{ label: 'Likes', value: '1,234' }])
  expect(metricLine(reading(1, { metrics, status: 'unavailable' }))).toEqual([])
  expect(metricLine(null)).toBeNull()
})

test.each([
  [1.25, '1.3× pool'],
  [0.04, '0.0× pool'],
  [2, '2.0× pool'],
  [null, null],
])('writes %s times its pool as %s', (given, told) => expect(poolChip(given)).toBe(told))

// Revenue comes first but isn't a count, so signups is the divisor: 1004 cents over 8 is 125.5,
// rounded to €1.26. X has spend but no signups, and the newsletter has no spend entry, so neither
// gets a cost.
test('tells what one of the counted things cost on a channel that had ads', () => {
  const results = {
    metrics: [
      { id: 'revenue', label: 'Revenue', format: 'currency' },
      { id: 'signups', label: 'Signups', format: 'count' },
    ],
    channels: [
      { key: 'li', label: 'LinkedIn', values: { signups: 8 } },
      { key: 'x', label: 'X', values: { signups: 0 } },
      { key: 'mail', label: 'Newsletter', values: { signups: 3 } },
    ],
    spend: { currency: 'EUR', byChannel: { li: 1004, x: 500 } },
  } as unknown as ChannelResults
  const { costLabel, byChannel } = channelMoney(results)!
  expect(costLabel).toBe('Cost per signup')
  expect([...byChannel.values()]).toEqual([
    { spend: '€10.04', cost: '€1.26' },
    { spend: '€5.00', cost: null },
    { spend: null, cost: null },
  ])
  expect(channelMoney({ ...results, spend: null })).toBeNull()
})
