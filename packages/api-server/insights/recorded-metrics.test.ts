// What the numbers that agents put on record come to.
import { type InsightPeriod, type InsightQuery, insightQuery, periodOf } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

let at: FounderAtWork
let own: { workspaceSlug: string }
let sessionId: string
let today = '2026-03-10T12:00:00Z'
beforeAll(async () => {
  at = await founderAtWork({ now: () => new Date(today) })
  own = { workspaceSlug: at.workspaceSlug }
  ;({ sessionId } = await at.founder.startMission({ ...own, objective: 'Count' }))
})
afterAll(() => at.close())

let made = 0
async function record(metric: Record<string, unknown>, readings: Record<string, unknown>[]) {
  const label = `Metric ${++made}`
  const kept = {
    label,
    description: '',
    format: 'count',
    aggregation: 'total',
    goodDirection: 'up',
    ...metric,
  }
  const answers = await at.agent.reports(
    sessionId,
    ...readings.map(reading => calls('record_reading', { metric: kept, source: 'Payout list', ...reading })),
  )
  return (answers[0] as { metricId: string }).metricId
}
async function readingOf(metricId: string, period: InsightPeriod, comparison?: InsightQuery['comparison']) {
  const query = insightQuery.parse({ metricIds: [metricId], period, comparison })
  return (await at.founder.refreshInsights({ ...own, query, group: 'All' })).result.readings[0]!
}
const latestOf = async (metricId: string) =>
  (await at.founder.listLatestReadings(own)).find(reading => reading.metricId === metricId)
const week = periodOf({ from: '2026-03-01', to: '2026-03-07' }, 'UTC')

it.each([
  ['without milliseconds', '2026-03-01T00:00:00Z', '2026-03-08T00:00:00Z'],
  ['by another clock', '2026-03-01T02:00:00+02:00', '2026-03-08T02:00:00+02:00'],
])('finds all of a period that is written %s', async (_, start, end) => {
  const metricId = await record({}, [
    { value: 1, observedAt: '2026-02-28T23:59:59Z' },
    { value: 10, observedAt: '2026-03-01T00:00:00Z' },
    { value: 100, observedAt: '2026-03-07T23:30:00Z' },
    { value: 1000, observedAt: '2026-03-08T00:00:00Z' },
  ])
  expect((await readingOf(metricId, { start, end, timezone: 'UTC' })).value).toBe(110)
})

it('leads from a period without any number to the latest one, also where that came after it', async () => {
  const metricId = await record({}, [
    { value: 3, observedAt: '2026-02-10T08:00:00Z' },
    { value: 4, observedAt: today },
  ])
  await expect(readingOf(metricId, week)).rejects.toThrow('The latest number is for Mar 10, 2026')
})

it('tells an agent for which days a total counts', async () => {
  const answers = async (observedAt: string, days = 1) => {
    const metric = {
      label: 'Sign-ups',
      description: '',
      format: 'count',
      aggregation: 'total',
      goodDirection: 'up',
    }
    const given = { metric, value: 3, observedAt, days, source: 'PostHog' }
    return (await at.agent.reports(sessionId, calls('record_reading', given)))[0]
  }
  expect(await answers('2026-03-08T00:00:00Z')).toMatchObject({ countsFor: 'Mar 8, 2026' })
  expect(await answers('2026-03-07T23:59:59Z', 7)).toMatchObject({
    countsFor: expect.stringMatching(/^Mar 1\s–\s7, 2026$/),
  })
})

it('tells an agent that puts several shops on record as one source that only the last one counts', async () => {
  const metric = {
    label: 'Loaves left over',
    description: '',
    format: 'count',
    aggregation: 'total',
    goodDirection: 'down',
  }
  const answerTo = async (value: number, source: string) => {
    const given = { metric, value, source, observedAt: '2026-03-04T18:00:00Z' }
    return (await at.agent.reports(sessionId, calls('record_reading', given)))[0]
  }
  expect(await answerTo(14, 'Evening count, Market')).not.toHaveProperty('note')
  expect(await answerTo(9, 'Evening count, Harbour')).toMatchObject({
    note: expect.stringMatching(
      /^This takes the place of 14 from “Evening count, Market”\..* from “Evening count”\.$/,
    ),
  })
  expect(await answerTo(23, 'Evening count')).not.toHaveProperty('note')
  // A corrected number of the same source.
  expect(await answerTo(24, 'Evening count')).not.toHaveProperty('note')
})

it('tells an agent that corrects one day of a sum to correct the sum as well', async () => {
  const metricId = await record({}, [{ value: 12, days: 4, observedAt: '2026-03-04T20:00:00Z' }])
  const answerTo = async (reading: Record<string, unknown>) => {
    const given = { metricId, source: 'Payout list', observedAt: '2026-03-04T20:00:00Z', ...reading }
    return (await at.agent.reports(sessionId, calls('record_reading', given)))[0]
  }
  expect(await answerTo({ value: 9 })).toMatchObject({
    note: expect.stringMatching(/^Mar 1\s–\s4, 2026 stands on record as one number, 12,/),
  })
  const others = [
    { value: 9, observedAt: '2026-03-05T20:00:00Z' },
    { value: 9, source: 'Cash book', isNewSource: true },
    { value: 17, days: 4 },
  ]
  for (const other of others) expect(await answerTo(other)).not.toHaveProperty('note')
  expect((await readingOf(metricId, week)).value).toBe(17 + 9 + 9)
})

it('tells agents by the founder’s clock when a number was true', async () => {
  await at.founder.updateAccountTimezone({ timezone: 'America/New_York' })
  const observedAt = '2026-03-09T20:10:00-04:00'
  const metricId = await record({}, [{ value: 29, observedAt }])
  const [told] = await at.agent.reports(sessionId, calls('read_metrics', {}))
  const { latest } = told as { latest: { metricId: string }[] }
  expect(latest.find(one => one.metricId === metricId)).toMatchObject({ observedAt })
  await at.founder.updateAccountTimezone({ timezone: 'UTC' })
})

it('counts a corrected number once, and two sources of one day both', async () => {
  const observedAt = '2026-03-02T00:00:00Z'
  const metricId = await record({}, [
    { value: 500, observedAt },
    { value: 50, observedAt },
    { value: 7, observedAt, source: 'Cash book', isNewSource: true },
  ])
  expect(await readingOf(metricId, week)).toMatchObject({ value: 57 })
})

it('takes a month’s total for that month, not for its last day, and adds none of its days again', async () => {
  const metricId = await record({}, [
    { value: 40, observedAt: '2026-02-10T08:00:00Z' },
    { value: 7, observedAt: '2026-02-10T08:00:00Z', source: 'Cash book', isNewSource: true },
    { value: 900, days: 28, observedAt: '2026-02-27T08:00:00Z' },
    { value: 1000, days: 28, observedAt: '2026-02-28T08:00:00Z' },
  ])
  const totalOf = async (from: string, to: string) =>
    (await readingOf(metricId, periodOf({ from, to }, 'UTC'))).value
  expect(await totalOf('2026-02-01', '2026-02-28')).toBe(1007)
  expect(await totalOf('2026-01-01', '2026-03-07')).toBe(1007)
  await expect(totalOf('2026-02-22', '2026-02-28')).rejects.toThrow(
    /Nothing was recorded .* is for Feb 1\s–\s28, 2026/,
  )
  expect(await latestOf(metricId)).toMatchObject({ value: 1007, days: 28 })
})

it('tells home the same of days that a source totalled twice', async () => {
  const metricId = await record({}, [
    { value: 900, days: 28, observedAt: '2026-02-28T08:00:00Z' },
    { value: 1000, days: 28, observedAt: '2026-02-28T18:00:00Z' },
  ])
  const february = periodOf({ from: '2026-02-01', to: '2026-02-28' }, 'UTC')
  expect((await readingOf(metricId, february)).value).toBe(1000)
  expect(await latestOf(metricId)).toMatchObject({ value: 1000, days: 28 })
})

const everyDay = () => true
const isWorkday = (day: Date) => day.getUTCDay() % 6 !== 0
it.each([
  ['all days of both periods', 'complete', everyDay, 60, undefined],
  ['the workdays of both periods', 'complete', isWorkday, 60, 21],
  ['the last 42 days only', 'partial', everyDay, 42, undefined],
  ['the workdays of the last 42 days only', 'partial', isWorkday, 42, 21],
  ['the Mondays, one more than before', 'partial', (day: Date) => day.getUTCDay() === 1, 60, 5],
  ['some days here and there', 'partial', (day: Date) => day.getUTCDate() % 5 > 1, 60, 19],
])(
  'compares thirty days with the thirty before, of which it has %s: %s',
  async (_, status, isKept, count, knownDays) => {
    const last = Date.parse('2026-03-09T08:00:00Z')
    const days = Array.from({ length: count }, (_, ago) => new Date(last - ago * 86_400_000)).filter(isKept)
    const metricId = await record(
      {},
      days.map(day => ({ value: 5, observedAt: day.toISOString() })),
    )
    const period = periodOf({ from: '2026-02-08', to: '2026-03-09' }, 'UTC')
    const { comparison, ...reading } = await readingOf(metricId, period, { mode: 'previous_period' })
    expect(comparison).toMatchObject({ status })
    expect(comparison!.note ?? '').toMatch(status === 'partial' ? /of the 30 compared with\.$/ : /^$/)
    expect(reading.knownDays).toBe(knownDays)
    // Alone they are no whole month, however regular.
    const alone = await readingOf(metricId, period)
    expect(alone.status).toBe(knownDays === undefined ? 'complete' : 'partial')
  },
)

it.each([
  [
    'all counts are known',
    [
      { value: 50, numerator: 5, denominator: 10 },
      { value: 20, numerator: 18, denominator: 90 },
    ],
    { value: 23, numerator: 23, denominator: 100 },
  ],
  [
    'some are missing',
    [
      { value: 50, numerator: 5, denominator: 10 },
      { value: 20, denominator: 90 },
    ],
    { value: 35, numerator: null, denominator: 100 },
  ],
  ['one has none', [{ value: 50, numerator: 5, denominator: 10 }, { value: 20 }], { value: 35 }],
])('averages percentages when %s', async (_, readings, averaged) => {
  const metricId = await record(
    { format: 'percentage', aggregation: 'average' },
    readings.map((reading, day) => ({ ...reading, observedAt: `2026-03-0${day + 2}T00:00:00Z` })),
  )
  const { value, numerator, denominator } = await readingOf(metricId, week)
  expect({ value, numerator, denominator }).toEqual(averaged)
})

it('gives an average of many days their weight', async () => {
  const metricId = await record({ format: 'duration', unit: 'hours', aggregation: 'average' }, [
    { value: 2, days: 6, observedAt: '2026-03-06T08:00:00Z' },
    { value: 9, observedAt: '2026-03-07T08:00:00Z' },
  ])
  expect((await readingOf(metricId, week)).value).toBe(3)
})

it('calls a total partial until its period is over', async () => {
  const metricId = await record({}, [
    { value: 3, observedAt: '2026-03-09T08:00:00Z' },
    { value: 2, observedAt: '2026-03-10T08:00:00Z' },
  ])
  const upTo = (to: string) => readingOf(metricId, periodOf({ from: '2026-03-09', to }, 'UTC'))
  expect(await upTo('2026-03-09')).toMatchObject({ value: 3, status: 'complete' })
  expect(await upTo('2026-03-10')).toMatchObject({
    value: 5,
    status: 'partial',
    series: [{ complete: true }, { complete: false }],
  })
})

it('tells agents when a day was counted that wasn’t over, until it is counted again', async () => {
  const count = (value: number) => ({ value, observedAt: '2026-03-10T09:00:00Z' })
  const metricId = await record({}, [count(3)])
  const period = periodOf({ from: '2026-03-10', to: '2026-03-10' }, 'UTC')
  const told = async () => {
    const [answer] = await at.agent.reports(
      sessionId,
      calls('read_metrics', { metricIds: [metricId], period }),
    )
    return (answer as { readings: [{ series: unknown }] }).readings[0].series
  }
  expect(await told()).toEqual([['2026-03-10', 3, 'partial']])
  const before = today
  today = '2026-03-11T09:00:00Z'
  expect(await told()).toEqual([['2026-03-10', 3, 'counted Tue 10 Mar, 12:00']])
  await at.agent.reports(sessionId, calls('record_reading', { metricId, source: 'Payout list', ...count(9) }))
  expect(await told()).toEqual([['2026-03-10', 9]])
  today = before
})

it('tells open screens of each new number and pin', async () => {
  const { changes } = at.services.store
  const tells = async (change: () => Promise<unknown>) => {
    const before = changes.latest(at.workspace.id)
    await change()
    expect(changes.after(at.workspace.id, before).map(({ entity }) => entity)).toContain('metric')
  }
  let metricId = ''
  await tells(async () => {
    metricId = await record({}, [{ value: 3, observedAt: '2026-03-02T08:00:00Z' }])
  })
  await tells(() => at.founder.pinInsight({ ...own, metricId, pinned: true }))
  await tells(() => readingOf(metricId, week))
})

it('brings the week of a company without a tool server up to date', async () => {
  const metricId = await record({}, [
    { value: 3, observedAt: '2026-03-04T08:00:00Z' },
    { value: 40, observedAt: '2026-03-09T08:00:00Z' },
  ])
  // The latest days of all that was measured here.
  today = '2026-03-11T12:00:00Z'
  await readingOf(metricId, periodOf({ from: '2026-03-04', to: '2026-03-10' }, 'UTC'))
  const latest = async () => {
    await at.founder.catchUpInsights(own)
    const { snapshot } = await at.founder.getInsights(own)
    return snapshot!.result.readings.find(reading => reading.metricId === metricId)!.value
  }
  expect(await latest()).toBe(43)
  today = '2026-03-13T12:00:00Z'
  expect(await latest()).toBe(40)
  // Nothing was recorded since.
  today = '2026-05-12T12:00:00Z'
  expect(await latest()).toBe(40)
})

it('goes on with the week that the founder chose after a look at this month', async () => {
  today = '2026-04-15T12:00:00Z'
  const metricId = await record({}, [{ value: 3, observedAt: '2026-04-14T08:00:00Z' }])
  for (const [from, to] of [
    ['2026-04-01', '2026-04-30'],
    ['2026-04-08', '2026-04-14'],
  ] as const) {
    await readingOf(metricId, periodOf({ from, to }, 'UTC'))
    today = new Date(Date.parse(today) + 60_000).toISOString()
  }
  today = '2026-04-16T12:00:00Z'
  await at.founder.catchUpInsights(own)
  const { snapshot } = await at.founder.getInsights(own)
  expect(snapshot!.query.period).toEqual(periodOf({ from: '2026-04-09', to: '2026-04-15' }, 'UTC'))
})

it('measures a month that isn’t over anew for the days before today, not for each number of today', async () => {
  today = '2026-05-20T12:00:00Z'
  const month = periodOf({ from: '2026-05-01', to: '2026-05-31' }, 'UTC')
  const metricId = await record({}, [{ value: 3, observedAt: '2026-05-18T08:00:00Z' }])
  await readingOf(metricId, month)
  const adds = async (value: number, observedAt: string) => {
    today = new Date(Date.parse(today) + 60_000).toISOString()
    const reading = { metricId, value, observedAt, source: 'Payout list' }
    await at.agent.reports(sessionId, calls('record_reading', reading))
    const before = await at.founder.getInsights(own)
    await at.founder.catchUpInsights(own)
    return (await at.founder.getInsights(own)).history.length - before.history.length
  }
  expect(await adds(4, '2026-05-20T10:00:00Z')).toBe(0)
  expect(await adds(5, '2026-05-20T11:00:00Z')).toBe(0)
  expect(await adds(6, '2026-05-19T08:00:00Z')).toBe(1)
})

it('shows under Metrics what agents put on record, once their turn is over', async () => {
  today = '2026-06-10T12:00:00Z'
  const company = await founderAtWork({ now: () => new Date(today) })
  try {
    const own = { workspaceSlug: company.workspaceSlug }
    const kept = { description: '', format: 'count', goodDirection: 'up' }
    const orders = { ...kept, label: 'Orders', aggregation: 'total' }
    const customers = { ...kept, label: 'Customers', aggregation: 'snapshot' }
    const shownAfter = async (...readings: Record<string, unknown>[]) => {
      const { sessionId } = await company.founder.startMission({ ...own, objective: 'Count' })
      await company.agent.reports(
        sessionId,
        ...readings.map(reading => calls('record_reading', { source: 'Founder', ...reading })),
      )
      await company.agent.ends(sessionId)
      const { snapshot, history } = await company.founder.getInsights(own)
      return [snapshot?.result.readings.map(({ value }) => value), history.length]
    }
    expect(await shownAfter()).toEqual([undefined, 0])
    // Of orders only today is known: so it is shown.
    const first = [
      { metric: customers, value: 116, observedAt: today },
      { metric: orders, value: 4, observedAt: '2026-06-10T11:00:00Z' },
    ]
    expect(await shownAfter(...first)).toEqual([[116, 4], 1])
    today = '2026-06-11T12:00:00Z'
    expect(await shownAfter({ metric: customers, value: 117, observedAt: today })).toEqual([[117, 4], 1])
    expect(await shownAfter({ metric: customers, value: 118, observedAt: today })).toEqual([[118, 4], 1])
    // What was long ago takes the place of nothing.
    const old = ['Calls', 'Visits', 'Returns'].map(label => ({
      metric: { ...orders, label },
      value: 1,
      observedAt: '2026-02-01T12:00:00Z',
    }))
    expect(await shownAfter(...old)).toEqual([[118, 4, null, null, null], 1])
    // Nor does a month take the place of the week that the founder looks at.
    const month = { metric: { ...orders, label: 'Revenue' }, value: 12_400, days: 30, observedAt: today }
    expect(await shownAfter(month)).toEqual([[118, 4, null, null, null, null], 1])
    // What is of today shows all the same, whatever was recorded with it.
    const visitors = { metric: { ...orders, label: 'Visitors' }, value: 9, observedAt: today }
    expect((await shownAfter(month, visitors))[0]).toEqual([118, 4, null, null, null, null, 9])
  } finally {
    await company.close()
  }
})
