// The company's numbers against sums that are made here by hand: where a day begins and how many decimals a currency
// has stand as literal values.
import { insightQuery, periodOf } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

const HOUR = 3_600_000
let at: FounderAtWork
let sessionId: string
let own: { workspaceSlug: string }
beforeAll(async () => {
  at = await founderAtWork({ now: () => new Date('2026-04-01T12:00:00Z') })
  own = { workspaceSlug: at.workspaceSlug }
  ;({ sessionId } = await at.founder.startMission({ ...own, objective: 'Count' }))
})
afterAll(() => at.close())

const metric = (currency: string, label: string) => ({
  label,
  description: '',
  format: 'currency',
  aggregation: 'total',
  goodDirection: 'up',
  currency,
})

async function record(readings: Record<string, unknown>[]) {
  const answers = await at.agent.reports(sessionId, ...readings.map(one => calls('record_reading', one)))
  return answers as { metricId: string }[]
}

it.each([
  // The clocks go forward on 8 March there, on 29 March in Europe, and never in India.
  [
    'America/Los_Angeles',
    '2026-03-07',
    '2026-03-09',
    '2026-03-07T08:00Z',
    '2026-03-10T07:00Z',
    [24, 23, 24],
    'USD',
    100,
  ],
  [
    'Asia/Kolkata',
    '2026-03-07',
    '2026-03-09',
    '2026-03-06T18:30Z',
    '2026-03-09T18:30Z',
    [24, 24, 24],
    'KWD',
    1000,
  ],
  [
    'Europe/Copenhagen',
    '2026-03-28',
    '2026-03-30',
    '2026-03-27T23:00Z',
    '2026-03-30T22:00Z',
    [24, 23, 24],
    'JPY',
    1,
  ],
  [
    'Europe/Copenhagen',
    '2025-10-25',
    '2025-10-27',
    '2025-10-24T22:00Z',
    '2025-10-27T23:00Z',
    [24, 25, 24],
    'DKK',
    100,
  ],
  // Midnight is skipped on the eighth.
  [
    'America/Havana',
    '2026-03-07',
    '2026-03-09',
    '2026-03-07T05:00Z',
    '2026-03-10T04:00Z',
    [24, 23, 24],
    'JPY',
    1,
  ],
  ['UTC', '2026-03-07', '2026-03-09', '2026-03-07T00:00Z', '2026-03-10T00:00Z', [24, 24, 24], 'EUR', 100],
] as const)(
  'sums up the days of %s from %s to %s',
  async (zone, from, to, start, end, hours, currency, unit) => {
    const first = Date.parse(start)
    const last = Date.parse(end)
    expect(last - first).toBe(hours.reduce((sum, length) => sum + length, 0) * HOUR)
    // One each half hour, also before and after; each in whole smallest units, so that the sum here is exact.
    // Only the last of a day counts.
    const said = Array.from({ length: (last - first) / HOUR + 8 }, (_, n) => ({
      at: first + (n - 4) * HOUR + HOUR / 2,
      amount: 100 + 7 * n,
    }))
    const [{ metricId } = { metricId: '' }] = await record(
      said.map(({ at, amount }) => ({
        metric: metric(currency, `Takings ${zone} ${from}`),
        value: amount / unit,
        observedAt: new Date(at).toISOString(),
        source: 'Till',
      })),
    )
    const query = insightQuery.parse({ metricIds: [metricId], period: periodOf({ from, to }, zone) })
    const { id, result } = await at.founder.refreshInsights({ ...own, query, group: 'All' })
    const begins = hours.map((_, at) => first + hours.slice(0, at).reduce((sum, one) => sum + one, 0) * HOUR)
    const days = begins.map(
      (begin, day) => said.findLast(({ at }) => at < begin + hours[day]! * HOUR)!.amount,
    )
    const sum = days.reduce((sum, amount) => sum + amount)
    expect(result.readings).toMatchObject([
      {
        value: sum,
        status: 'complete',
        series: days.map(value => ({ value, complete: true })),
      },
    ])
    // Agents are told the same amounts, as people write them, and the same days.
    const [read, document] = await at.agent.reports(
      sessionId,
      calls('read_metrics', { metricIds: [metricId], period: query.period }),
      calls('read_document', { artifactId: id }),
    )
    const told = {
      value: sum / unit,
      series: days.map((value, at) => [
        `${from.slice(0, 8)}${String(+from.slice(8) + at).padStart(2, '0')}`,
        value / unit,
      ]),
    }
    expect(read).toMatchObject({ readings: [told] })
    expect(JSON.parse((document as { content: string }).content)).toMatchObject({ readings: [told] })
  },
)

it('finds a day’s number that agents record and ask for by its last second', async () => {
  const observedAt = '2026-03-02T23:59:59Z'
  const [made] = await record([{ metric: metric('EUR', 'Tips'), value: 5, observedAt, source: 'Till' }])
  const period = { start: '2026-03-02T00:00:00Z', end: observedAt, timezone: 'UTC' }
  const asked = calls('read_metrics', { metricIds: [made!.metricId], period })
  expect(await at.agent.reports(sessionId, asked)).toMatchObject([{ readings: [{ value: 5 }] }])
})

it('never adds amounts of different currencies, nor one source’s number under two names', async () => {
  const observedAt = '2026-03-02T08:00:00Z'
  const said = [
    ['EUR', 100, 'Stripe'],
    ['EUR', 110, 'Stripe, payout list'],
    ['EUR', 5, 'Cash book'],
    ['USD', 70, 'Stripe'],
  ] as const
  const [euros, , , dollars] = await record(
    said.map(([currency, value, source]) => ({
      metric: metric(currency, 'Income'),
      value,
      source,
      isNewSource: source === 'Cash book',
      observedAt,
    })),
  )
  expect(dollars!.metricId).not.toBe(euros!.metricId)
  const latest = await at.founder.listLatestReadings(own)
  const shown = latest
    .filter(one => one.metric === 'Income')
    .map(({ currency, value, days }) => [currency, value, days])
  expect(shown).toEqual([
    ['EUR', 115, 1],
    ['USD', 70, 1],
  ])
})

it('says of today’s number that the day isn’t over', async () => {
  await record([
    { metric: metric('EUR', 'Today'), value: 3, source: 'Till', observedAt: '2026-04-01T08:00:00Z' },
    { metric: metric('EUR', 'Today'), value: 4, source: 'Till', observedAt: '2026-04-01T09:00:00Z' },
  ])
  expect(await at.founder.listLatestReadings(own)).toContainEqual(
    expect.objectContaining({ metric: 'Today', value: 4, days: 1, isPartial: true }),
  )
})

it.each([
  ['total', 55],
  ['average', 27.5],
  // The latest of all that was true at some moment.
  ['snapshot', 5],
])(
  'counts of one source and one day the %s that was recorded last, whatever hour it names',
  async (aggregation, value) => {
    const said = [
      [500, 'Bookings, front desk', '17:00'],
      [5, 'Phone', '09:00'],
      [50, 'Bookings', '00:00'],
    ] as const
    const label = `Bookings ${aggregation}`
    await record(
      said.map(([value, source, time]) => ({
        metric: { ...metric('EUR', label), aggregation },
        value,
        source,
        isNewSource: source === 'Phone',
        observedAt: `2026-03-20T${time}:00Z`,
      })),
    )
    expect(await at.founder.listLatestReadings(own)).toContainEqual(
      expect.objectContaining({ metric: label, value }),
    )
  },
)

it('adds the numbers of sources that share a word, and asks before it takes one for another', async () => {
  const observedAt = '2026-03-02T08:00:00Z'
  const visits = { metric: metric('EUR', 'Visits'), observedAt }
  const partner = { ...visits, value: 5, source: 'Partner website' }
  await record([{ ...visits, value: 12, source: 'Website' }])
  await expect(record([partner])).rejects.toThrow('has numbers from “Website”')
  await record([{ ...partner, isNewSource: true }])
  expect(await at.founder.listLatestReadings(own)).toContainEqual(
    expect.objectContaining({ metric: 'Visits', value: 17 }),
  )
})

it('keeps what is counted in all apart from what was new that day, and a rating as the number that it is', async () => {
  const customers = { ...metric('EUR', 'Customers'), format: 'count', currency: undefined }
  const said = { source: 'Till', observedAt: '2026-03-02T08:00:00Z' }
  await record([{ ...said, metric: { ...customers, aggregation: 'snapshot' }, value: 500 }])
  const today = { ...said, metric: { ...customers, aggregation: 'total' }, value: 5 }
  await expect(record([today])).rejects.toThrow('name another metric')
  const rating = { ...customers, label: 'Rating', format: 'number', aggregation: 'average', unit: 'stars' }
  await record([{ ...said, metric: rating, value: 4.6 }])
  expect(await at.founder.listLatestReadings(own)).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ metric: 'Customers', value: 500 }),
      expect.objectContaining({ metric: 'Rating', format: 'number', value: 4.6 }),
    ]),
  )
})

const euros = (label: string) => ({ metric: metric('EUR', label), observedAt: '2026-03-02T08:00:00Z' })
const shownOf = async (label: string) =>
  (await at.founder.listLatestReadings(own)).find(reading => reading.metric === label)?.value

it('adds two accounts of one service, and corrects each by itself', async () => {
  const income = euros('Income of accounts')
  const [eu, us] = ['Stripe, EU account', 'Stripe, US account']
  await record([
    { ...income, value: 500, source: eu },
    { ...income, value: 300, source: us, isNewSource: true },
  ])
  expect(await shownOf('Income of accounts')).toBe(800)
  // Some say it each time.
  await record([{ ...income, value: 310, source: us, isNewSource: true }])
  expect(await shownOf('Income of accounts')).toBe(810)
  await expect(record([{ ...income, value: 9, source: 'Stripe' }])).rejects.toThrow('Name the source so')
})

it('tells an agent that records one account’s cash what to do with the other’s', async () => {
  const cash = { ...euros('Cash'), metric: { ...metric('EUR', 'Cash'), aggregation: 'snapshot' } }
  const answers = await record([
    { ...cash, value: 50_000, source: 'Savings bank' },
    { ...cash, value: 12_000, source: 'Giro bank' },
    { ...cash, value: 62_000, source: 'Giro bank' },
  ])
  expect(answers).toEqual([
    { metricId: expect.any(String) },
    {
      metricId: expect.any(String),
      note: expect.stringContaining('in the place of 50000 from “Savings bank”'),
    },
    { metricId: expect.any(String) },
  ])
  expect(await shownOf('Cash')).toBe(62_000)
})

it.each([
  [800, 'Stripe, EU account', 'Stripe, US account'],
  [300, 'Stripe', 'Payouts in Stripe'],
])(
  'sums up %s of what was on record before agents said which source is another one',
  async (sum, one, other) => {
    const income = euros(`Income, ${one}`)
    await record([
      { ...income, value: 500, source: one },
      { ...income, value: 300, source: other, isNewSource: true },
    ])
    const { store } = at.services
    store.write(() => store.run(`UPDATE readings SET source_key = '~' || source`))
    expect(await shownOf(`Income, ${one}`)).toBe(sum)
  },
)
