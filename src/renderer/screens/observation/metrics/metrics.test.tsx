import type { InsightSnapshot, InsightsState, MetricDefinition, MetricReading } from '@quorvane/api-server'
import { insightQuery, periodOf } from '@quorvane/operating-contracts'
import { act, screen, waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import { chartLayout } from '../../../components/chart/layout.ts'
import { periodSpan } from '../../../data/insights.model.ts'
import type { Answers } from '../../../testing/api-stub.ts'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { Insights } from '../Insights.tsx'
import { comparedWith } from './choices.ts'
import {
  metricShape,
  readingChange,
  recordCell,
  shownReading,
  splitBars,
  splitChartData,
} from './metric.model.ts'

const metric = (more: Partial<MetricDefinition> = {}): MetricDefinition => ({
  id: 'm',
  label: 'Bookings',
  group: 'Boaters',
  description: '',
  version: '1',
  format: 'count',
  goodDirection: 'up',
  aggregation: 'total',
  ...more,
})
const march = periodOf({ from: '2026-03-01', to: '2026-03-07' }, 'UTC')
const before = periodOf({ from: '2026-02-22', to: '2026-02-28' }, 'UTC')
const read = (
  value: number,
  compared: number | null = null,
  more: Partial<MetricReading> = {},
): MetricReading => ({
  metricId: 'm',
  value,
  status: 'complete',
  series: [],
  comparison: { period: before, value: compared, status: 'complete' },
  ...more,
})
const split = (dimension: string, ...values: (number | null)[]) => ({
  dimension,
  segments: values.map((value, at) => ({ key: String(at), label: `Part ${at}`, value, series: [] })),
})

it.each([
  [metric({ format: 'percentage' }), read(15, 12.5), '+2.5 pp', true],
  [metric(), read(150, 200), '-25.0%', false],
  [metric({ goodDirection: 'down' }), read(150, 200), '-25.0%', true],
  [metric({ unit: 'berths' }), read(40, 0), 'from 0 berths', true],
  [metric(), read(5, 5), '0.0%', null],
  [metric(), read(5, 4, { status: 'partial' }), null, null],
])('tells how a reading changed: %#', (definition, reading, change, good) => {
  expect(readingChange(definition, reading)).toEqual({ change, good })
})

it.each([
  [metric(), {}, 'in a week'],
  [metric(), { knownDays: 3 }, '3 of 7 days'],
  [metric({ aggregation: 'snapshot' }), {}, ''],
])('says beside a number which days it sums up: %#', (definition, reading, span) => {
  expect(periodSpan(definition, reading, march)).toBe(span)
})

it('shows a live split on the saved reading, and none that was cleared', () => {
  const saved = read(5, 4, { split: split('country', 1, 4) })
  const live = read(9, null, { split: split('plan', 5) })
  expect(shownReading(saved, live, 'plan')).toMatchObject({ value: 5, split: { dimension: 'plan' } })
  expect(shownReading(saved, undefined, null)?.split).toBeUndefined()
  expect(metricShape(metric(), saved)).toBe('bars')
  expect(splitBars(split('x', 1, 3)).map(bar => bar.share)).toEqual([0.25, 0.75])
  expect(splitBars(split('x', 1, null)).map(bar => bar.share)).toEqual([null, null])
})

it.each([
  [
    'America/Los_Angeles',
    ['2026-03-07T08:00:00Z', '2026-03-08T08:00:00Z', '2026-03-09T07:00:00Z'],
    'Mar 7,Mar 8,Mar 9',
  ],
  [
    'Asia/Kolkata',
    ['2026-03-06T18:30:00Z', '2026-03-07T18:30:00Z', '2026-03-08T18:30:00Z'],
    'Mar 7,Mar 8,Mar 9',
  ],
  [
    'Europe/Copenhagen',
    ['2025-10-24T22:00:00Z', '2025-10-25T22:00:00Z', '2025-10-26T23:00:00Z'],
    'Oct 25,Oct 26,Oct 27',
  ],
])(
  'draws the days of %s on their own dates, without a break, and money as it is written',
  (zone, starts, days) => {
    const series = starts.map((start, at) => ({ start, end: start, value: 1250 * at, complete: true }))
    const segments = [{ key: 'a', label: 'A', value: 3750, series }]
    const data = splitChartData(
      metric({ format: 'currency', currency: 'EUR' }),
      { dimension: 'd', segments },
      zone,
    )
    const { labels, runsOf } = chartLayout(data, 'line', 600)
    expect(data.xLabels.join()).toBe(days)
    expect(labels.map(({ label }) => label).join()).toBe(days)
    expect(runsOf(data.series[0]!.values)).toEqual([[0, 1, 2]])
    expect(data.series[0]).toMatchObject({ values: [0, 12.5, 25], exact: ['€0.00', '€12.50', '€25.00'] })
  },
)

it('writes the cells of a list', () => {
  const column = { key: 'k', label: 'K' }
  expect([null, true, 1234.56, 'x'].map(cell => recordCell(column, cell))).toEqual([
    '—',
    'Yes',
    '1,234.6',
    'x',
  ])
  expect(recordCell({ ...column, type: 'date' }, 'soon')).toBe('soon')
})

const list = metric({
  id: 'l',
  label: 'Refunds',
  format: 'records',
  columns: [{ key: 'amount', label: 'Amount', type: 'number', sortable: true }],
})
const snapshot: InsightSnapshot = {
  id: 's1',
  capturedAt: '2026-03-08T08:00:00Z',
  source: { label: 'Books' },
  query: insightQuery.parse({
    metricIds: ['m', 'l'],
    period: march,
    comparison: { mode: 'previous_period' },
  }),
  definitions: [metric(), list],
  result: { generatedAt: '2026-03-08T08:00:00Z', readings: [read(5, 4)] },
}
const state: InsightsState = {
  connection: {
    status: 'Active',
    catalog: { source: { label: 'Books' }, metrics: [metric(), list] },
    pinnedMetricIds: ['m'],
  },
  snapshot,
  history: [],
}
const rows = (...amounts: number[]) => ({
  readings: [
    {
      metricId: 'l',
      value: 4,
      status: 'complete' as const,
      series: [],
      records: { rows: amounts.map(one => [one]), nextCursor: amounts.length > 1 ? 'next' : null },
    },
  ],
})
const page = (answers: Answers = {}, route = '/insights') =>
  renderScreen(
    <Insights />,
    {
      getInsights: state,
      catchUpInsights: undefined as never,
      readInsightMetrics: rows(3, 2),
      ...answers,
    },
    { route },
  )

it('reads the days on the screen again, with the pins among them', async () => {
  const { user, called, address } = page({
    refreshInsights: { ...snapshot, id: 's2' },
    getInsightSnapshot: { ...snapshot, id: 's2' },
  })
  expect(await screen.findByText('Mar 1 – 7, 2026 · UTC')).toBeVisible()
  await user.click(await screen.findByRole('button', { name: 'Refresh' }))
  await waitFor(() => expect(address()).toBe('/?snapshot=s2'.replace('/', '/insights')))
  expect(called('refreshInsights')[0]?.input).toMatchObject({
    group: 'All',
    query: { metricIds: ['m', 'l'], period: march, comparison: { mode: 'previous_period' } },
  })
})

it('says what comes next where PostHog is connected and nothing is on record', async () => {
  const posthog = {
    provider: 'posthog' as const,
    connectionId: 'p',
    state: 'ready' as const,
    metadata: {
      host: 'https://eu.posthog.com',
      projectId: 7,
      lastCheck: { at: '2026-03-08T00:00:00Z', error: null },
    },
  }
  page({
    getInsights: { connection: null, snapshot: null, history: [] },
    listConnectedIntegrations: [posthog],
  })
  expect(await screen.findByRole('link', { name: 'Create an agent' })).toBeVisible()
  expect(screen.queryByText('No metrics source connected')).toBeNull()
})

it('asks nobody to connect a tool server that is connected, and has no metrics', async () => {
  page({
    getInsights: { connection: null, snapshot: null, history: [] },
    listConnectedIntegrations: [],
    getCompanyMcpConnection: { id: 'mcp' } as never,
  })
  expect(await screen.findByText('Your tool server offers no metrics yet')).toBeVisible()
  expect(screen.queryByText('Connect the company MCP')).toBeNull()
})

it('leads from an earlier measurement to the one that came since', async () => {
  const later = { ...snapshot, id: 's2', capturedAt: '2026-03-09T00:05:00Z' }
  const { user, address } = page(
    { getInsights: { ...state, snapshot: later }, getInsightSnapshot: snapshot },
    '/insights?snapshot=s1',
  )
  await user.click(await screen.findByRole('link', { name: 'Show the latest' }))
  await waitFor(() => expect(address()).toBe('/insights'))
  await waitFor(() => expect(screen.queryByRole('link', { name: 'Show the latest' })).toBeNull())
})

it('says of whom the numbers are, and reads those of everyone again', async () => {
  const paid = { ...snapshot, query: { ...snapshot.query, filters: { plan: 'paid' } } }
  const { user, called } = page({ getInsights: { ...state, snapshot: paid }, refreshInsights: snapshot })
  await user.click(await screen.findByRole('button', { name: 'Remove the filter plan: paid' }))
  await waitFor(() =>
    expect(called('refreshInsights')).toMatchObject([{ input: { query: { filters: {} } } }]),
  )
})

it('shows only the rows that were asked for last', async () => {
  const answers: ((rows: unknown) => void)[] = []
  const { user, called } = page({
    readInsightMetrics: input =>
      input.records?.l ? new Promise(resolve => answers.push(resolve as never)) : rows(3, 2),
  })
  const header = await screen.findByRole('button', { name: 'Amount' })
  await user.click(header)
  await user.click(header)
  expect(called('readInsightMetrics').slice(1)).toMatchObject([
    { input: { records: { l: { sort: { direction: 'desc' } } } } },
    { input: { records: { l: { sort: { direction: 'asc' } } } } },
  ])
  await act(async () => {
    answers[1]!(rows(1))
    answers[0]!(rows(9))
  })
  expect(await screen.findByRole('button', { name: 'Amount ↑' })).toBeVisible()
  expect(screen.getByRole('cell', { name: '1' })).toBeVisible()
  expect(screen.queryByRole('cell', { name: '9' })).toBeNull()
})

it('adds the next rows under those on the screen', async () => {
  const { user } = page({ readInsightMetrics: input => (input.records?.l?.cursor ? rows(1) : rows(3, 2)) })
  await user.click(await screen.findByRole('button', { name: 'More' }))
  await waitFor(() => expect(screen.getAllByRole('cell')).toHaveLength(3))
})

it('says with what a measurement was compared', () => {
  const custom = periodOf({ from: '2026-01-01', to: '2026-01-10' }, 'Asia/Tokyo')
  const query = { ...snapshot.query, comparison: { mode: 'custom' as const, period: custom } }
  expect(comparedWith({ ...snapshot, query }).replace(/\s/g, ' ')).toBe(
    'Compared with Jan 1 – 10, 2026 · Asia/Tokyo · 7 days vs 10 days',
  )
  expect(comparedWith(snapshot).replace(/\s/g, ' ')).toBe('Compared with Feb 22 – 28, 2026')
})
