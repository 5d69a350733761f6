import { insightQuery, periodOf } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import { METRICS } from '../integrations/tool-server/metric-tools.ts'
import { calls } from '../sample/sample-agent.ts'
import { founderAtWork } from '../testing/founder-at-work.ts'
import { measureOf, observationOfMeasures } from '../testing/observation-config.ts'
import { startToolServer } from '../testing/tool-server.ts'
import { keepMeasured } from './keep-measured.ts'

const revenue = {
  id: 'revenue',
  label: 'Revenue',
  group: 'Money',
  description: '',
  version: '2',
  format: 'currency',
  currency: 'EUR',
  goodDirection: 'up',
  aggregation: 'total',
}

/** No formatter knows this currency; the amount is shown without one. */
const odd = { ...revenue, id: 'odd', label: 'Odd', currency: '€€€' }

it('reads the metrics of the company’s own tool server, and says when it can’t', async () => {
  const asked: Record<string, unknown>[] = []
  const generatedAt = '2026-03-08T08:00:00Z'
  const reading = { metricId: 'revenue', value: 123_450, status: 'complete' }
  let answer: unknown = { generatedAt, readings: [reading, { ...reading, metricId: 'odd' }] }
  const desk = await startToolServer({
    tools: () => [
      { name: 'read', inputSchema: { type: 'object' }, _meta: { [METRICS]: { metrics: [revenue, odd] } } },
    ],
    async answer(_, given) {
      asked.push(given)
      return answer
    },
  })
  const at = await founderAtWork({ now: () => new Date(generatedAt) })
  try {
    const own = { workspaceSlug: at.workspaceSlug }
    expect((await at.founder.getInsights(own)).connection).toBeNull()
    const place = { workspaceId: at.workspace.id, url: desk.url, token: desk.token }
    const { lastCheck } = await at.founder.saveCompanyMcpConnection(place)
    expect(lastCheck.capabilities).toEqual(['metrics'])
    const period = periodOf({ from: '2026-03-01', to: '2026-03-07' }, 'UTC')
    const query = insightQuery.parse({
      metricIds: ['revenue', 'odd'],
      period,
      comparison: { mode: 'previous_period' },
    })
    const { id } = await at.founder.refreshInsights({ ...own, query, group: 'All' })
    const comparison = periodOf({ from: '2026-02-22', to: '2026-02-28' }, 'UTC')
    expect(asked).toContainEqual(expect.objectContaining({ period, comparison }))
    expect(await at.founder.getInsights(own)).toMatchObject({
      connection: {
        status: 'Active',
        catalog: { source: { label: 'Harbour tools' }, metrics: [revenue, { id: 'odd' }] },
      },
      snapshot: { id, result: { readings: [reading, { metricId: 'odd' }] } },
    })
    expect(await at.founder.listLatestReadings(own)).toMatchObject([
      { metric: 'Revenue', value: 1234.5 },
      { metric: 'Odd', value: 123_450, currency: null },
    ])
    // A look at last year is no news.
    answer = { generatedAt, readings: [{ ...reading, value: 100 }] }
    const lastYear = periodOf({ from: '2025-03-01', to: '2025-03-07' }, 'UTC')
    const old = await at.founder.refreshInsights({
      ...own,
      query: { ...query, period: lastYear },
      group: 'All',
    })
    expect((await at.founder.listLatestReadings(own))[0]).toMatchObject({
      value: 1234.5,
      observedAt: '2026-03-08T00:00:00.000Z',
    })
    answer = { readings: 'none' }
    await expect(at.founder.refreshInsights({ ...own, query, group: 'All' })).rejects.toThrow(/no readings/)
    expect((await at.founder.getInsights(own)).snapshot?.id).toBe(old.id)
  } finally {
    await at.close()
    await desk.close()
  }
})

it('keeps the company’s latest measurement through filters and failures, and catches up once for a day', async () => {
  let today = '2026-03-09T08:00:00Z'
  let fails = false
  let perDay = 40
  const asked: { period: { start: string; end: string }; filters: object }[] = []
  const visits = { ...revenue, id: 'visits', label: 'Visits', format: 'count', currency: null }
  const desk = await startToolServer({
    tools: () => [
      {
        name: 'read',
        inputSchema: { type: 'object' },
        _meta: {
          [METRICS]: {
            metrics: [
              visits,
              { id: 'calls', label: 'Calls', format: 'count', description: null },
              { ...revenue, goodDirection: 'rising' },
            ],
          },
        },
      },
    ],
    async answer(_, given) {
      const question = given as (typeof asked)[number]
      asked.push(question)
      await new Promise(resolve => setTimeout(resolve, 20))
      if (fails)
        return { generatedAt: today, readings: [{ metricId: 'visits', value: 'a lot', status: 'odd' }] }
      const days = (Date.parse(question.period.end) - Date.parse(question.period.start)) / 86_400_000
      const value = (perDay * days) / ('plan' in question.filters ? 2 : 1)
      return {
        generatedAt: today,
        readings: [
          { metricId: 'visits', value, status: 'complete', asOf: null },
          { metricId: 'calls', value: null, status: 'complete' },
        ],
      }
    },
  })
  const at = await founderAtWork({ now: () => new Date(today) })
  try {
    const own = { workspaceSlug: at.workspaceSlug }
    const place = { workspaceId: at.workspace.id }
    const { lastCheck } = await at.founder.saveCompanyMcpConnection({
      ...place,
      url: desk.url,
      token: desk.token,
    })
    expect(lastCheck.faults).toEqual([
      { tool: 'read', metric: 'revenue', fault: expect.stringMatching(/^revenue\.goodDirection: /) },
    ])
    const read = (filters = {}) => {
      const period = periodOf({ from: '2026-03-02', to: '2026-03-08' }, 'UTC')
      const query = insightQuery.parse({ metricIds: ['visits'], period, filters })
      return at.founder.refreshInsights({ ...own, query, group: 'All' })
    }
    const latest = async () => {
      const [{ value, days } = {}] = await at.founder.listLatestReadings(own)
      const { snapshot, history } = await at.founder.getInsights(own)
      expect(snapshot?.result.readings[0]?.value).toBe(value)
      return { value, days, saved: history.length }
    }
    await read()
    await read({ plan: 'paid' })
    expect(await latest()).toEqual({ value: 280, days: 7, saved: 2 })
    fails = true
    await expect(read()).rejects.toThrow(/no reading/)
    expect(await latest()).toEqual({ value: 280, days: 7, saved: 2 })
    const kept = await at.founder.getCompanyMcpConnection(place)
    expect(kept!.lastCheck.faults.map(({ fault }) => fault)).toContainEqual(
      expect.stringMatching(/^visits\.status: /),
    )

    // Nothing is missing yet.
    asked.length = 0
    await at.founder.catchUpInsights(own)
    expect(asked).toEqual([])
    today = '2026-03-11T08:00:00Z'
    await expect(at.founder.catchUpInsights(own)).rejects.toThrow(/no reading/)
    expect(await latest()).toMatchObject({ value: 280 })
    fails = false
    perDay = 50
    asked.length = 0
    await Promise.all([1, 2, 3].map(() => at.founder.catchUpInsights(own)))
    await at.founder.catchUpInsights(own)
    expect(asked).toMatchObject([
      { period: periodOf({ from: '2026-03-04', to: '2026-03-10' }, 'UTC'), filters: {} },
    ])
    expect(await latest()).toEqual({ value: 350, days: 7, saved: 3 })
    expect((await at.founder.getCompanyMcpConnection(place))!.lastCheck.faults).toHaveLength(1)

    // The server's clock asks as well: home shows the numbers of a day on which nobody opens Metrics.
    today = '2026-03-12T08:00:00Z'
    perDay = 60
    // Pinned since: home shows it, though the latest measurement doesn't have it.
    await at.founder.pinInsight({ ...own, metricId: 'calls', pinned: true })
    const stop = keepMeasured(at.services)
    await expect.poll(latest).toEqual({ value: 420, days: 7, saved: 4 })
    expect(asked.at(-1)).toMatchObject({ metricIds: ['visits', 'calls'] })
    stop()
  } finally {
    await at.close()
    await desk.close()
  }
})

it('reads what agents recorded also while the tool server is away', async () => {
  const desk = await startToolServer({
    tools: () => [
      { name: 'read', inputSchema: { type: 'object' }, _meta: { [METRICS]: { metrics: [revenue] } } },
    ],
    answer: async () => null,
  })
  const at = await founderAtWork()
  try {
    const own = { workspaceSlug: at.workspaceSlug }
    await at.founder.saveCompanyMcpConnection({
      workspaceId: at.workspace.id,
      url: desk.url,
      token: desk.token,
    })
    const { sessionId } = await at.founder.startMission({ ...own, objective: 'Count' })
    const metric = { ...revenue, label: 'Calls', format: 'count', description: 'Answered' }
    const observedAt = '2026-03-02T08:00:00Z'
    const [kept] = await at.agent.reports(
      sessionId,
      calls('record_reading', { metric, value: 12, observedAt, source: 'Phone bill' }),
    )
    const { metricId } = kept as { metricId: string }
    // What the server reads would stand there twice.
    for (const which of [{ metricId: 'revenue' }, { metric: { ...metric, label: revenue.label } }])
      await expect(
        at.agent.reports(
          sessionId,
          calls('record_reading', { ...which, value: 9, observedAt, source: 'Bank' }),
        ),
      ).rejects.toThrow('alone: nothing is put on record')
    await desk.close()
    const read = (metricIds: string[]) => {
      const period = periodOf({ from: '2026-03-01', to: '2026-03-07' }, 'UTC')
      return at.founder.refreshInsights({
        ...own,
        query: insightQuery.parse({ metricIds, period }),
        group: 'All',
      })
    }
    expect((await read(['revenue', metricId])).result.readings).toMatchObject([
      { metricId: 'revenue', value: null, status: 'unavailable', note: expect.stringMatching(/tool server/) },
      { metricId, value: 12 },
    ])
    await expect(read(['revenue'])).rejects.toThrow(/tool server/)
  } finally {
    await at.close()
  }
})

it('leaves a number what it was when its metric is defined otherwise, or another server offers one of that name', async () => {
  const serverOf = async (state: { metric: object; value: number }) =>
    startToolServer({
      tools: () => [
        { name: 'read', inputSchema: { type: 'object' }, _meta: { [METRICS]: { metrics: [state.metric] } } },
      ],
      answer: async () => ({
        generatedAt: '2026-03-09T08:00:00Z',
        readings: [{ metricId: 'revenue', value: state.value, status: 'complete' }],
      }),
    })
  const asCount = { ...revenue, format: 'count', currency: undefined }
  const first = { metric: asCount, value: 1234 }
  const desk = await serverOf(first)
  const other = await serverOf({ metric: revenue, value: 9900 })
  const at = await founderAtWork({ now: () => new Date('2026-03-09T08:00:00Z') })
  try {
    const own = { workspaceSlug: at.workspaceSlug }
    const place = { workspaceId: at.workspace.id }
    const latest = async () => {
      const [{ value, currency } = {}] = await at.founder.listLatestReadings(own)
      return [value, currency]
    }
    await at.founder.saveCompanyMcpConnection({ ...place, url: desk.url, token: desk.token })
    const period = periodOf({ from: '2026-03-02', to: '2026-03-08' }, 'UTC')
    const query = insightQuery.parse({ metricIds: ['revenue'], period })
    const { id: snapshotId } = await at.founder.refreshInsights({ ...own, query, group: 'All' })
    Object.assign(first, { metric: revenue, value: 123_400 })
    await at.founder.checkCompanyMcpConnection(place)
    expect(await latest()).toEqual([1234, null])
    await at.founder.catchUpInsights(own)
    expect(await latest()).toEqual([1234, 'EUR'])
    // A baseline from before says nothing in the new unit.
    const baseline = { kind: 'saved', snapshotId } as const
    const config = observationOfMeasures([measureOf({ metricId: 'revenue', baseline })])
    const { id } = await at.founder.saveObservation({ ...own, config })
    await at.founder.checkObservation({ ...own, id })
    const { currentRun } = await at.founder.getObservation({ ...own, id })
    const { turn } = await at.founder.claimRunnerWork({ executionId: currentRun!.id, deviceId: 'sample' })
    expect(turn!.situation).toContain('"value":null,"status":"unavailable","note":"This metric was defined')
    await at.founder.saveCompanyMcpConnection({ ...place, url: other.url, token: other.token })
    await expect.poll(latest).toEqual([99, 'EUR'])
    await at.founder.catchUpInsights(own)
  } finally {
    await at.close()
    await desk.close()
    await other.close()
  }
})

it('keeps what the founder measured in the list, however many days come by themselves', async () => {
  let today = Date.parse('2026-03-09T08:00:00Z')
  const desk = await startToolServer({
    tools: () => [
      { name: 'read', inputSchema: { type: 'object' }, _meta: { [METRICS]: { metrics: [revenue] } } },
    ],
    answer: async () => ({ readings: [{ metricId: 'revenue', value: 5, status: 'complete' }] }),
  })
  const at = await founderAtWork({ now: () => new Date(today) })
  try {
    const own = { workspaceSlug: at.workspaceSlug }
    const { url, token } = desk
    await at.founder.saveCompanyMcpConnection({ workspaceId: at.workspace.id, url, token })
    const period = periodOf({ from: '2026-03-02', to: '2026-03-08' }, 'UTC')
    const query = insightQuery.parse({ metricIds: ['revenue'], period })
    const { id } = await at.founder.refreshInsights({ ...own, query, group: 'All' })
    for (let day = 0; day < 52; day++) {
      today += 86_400_000
      await at.founder.catchUpInsights(own)
    }
    const { history } = await at.founder.getInsights(own)
    expect(history).toHaveLength(51)
    expect(history.at(-1)?.id).toBe(id)
  } finally {
    await at.close()
    await desk.close()
  }
})
