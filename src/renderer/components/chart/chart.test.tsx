import { screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Chart, type ChartData } from './Chart.tsx'
import { chartLayout } from './layout.ts'
import { formatCount, formatTick, niceTicks, spread, timeLabels } from './scales.ts'

it.each([
  [0, 10, [0, 2.5, 5, 7.5, 10]],
  [3, 7, [3, 4, 5, 6, 7]],
  [0, 28, [0, 10, 20, 30]],
  [-5, 12, [-5, 0, 5, 10, 15]],
  [0, 1.2, [0, 0.5, 1, 1.5]],
  [7, 7, [0, 2, 4, 6, 8]],
  [-3, -3, [-3, -2, -1, 0]],
  [0, 0, [0, 1]],
])('marks an axis from %d to %d', (min, max, ticks) => {
  expect(niceTicks(min, max)).toEqual(ticks)
})

it.each([
  ['-1234.5', '-1,234.5'],
  ['1e6', '1,000,000'],
  ['12 berths', '12 berths'],
  ['€1,200.00', '€1,200.00'],
])('reads the exact value %s', (text, read) => {
  expect(formatCount(text)).toBe(read)
})

it('writes short labels', () => {
  expect([999, 1500, 2_500_000, 0.256].map(formatTick)).toEqual(['999', '1.5K', '2.5M', '0.26'])
  expect(spread(10, 4)).toEqual([0, 3, 6, 9])
  const from = Date.UTC(2026, 2, 8)
  const over = (days: number) => timeLabels([from, from + days * 86_400_000], true).map(one => one.label)
  expect([over(62), over(63), over(732)]).toEqual([
    ['Mar 8', 'May 9'],
    ['Mar 2026', 'May 2026'],
    ['2026', '2028'],
  ])
})

const days = (...ago: number[]) => ago.map(day => Date.UTC(2026, 2, day))
const data = (xs: number[], ...series: (number | null)[][]): ChartData => ({
  xType: 'date',
  xs,
  xLabels: xs.map((_, at) => `Day ${at + 1}`),
  series: series.map((values, at) => ({
    name: `Series ${at + 1}`,
    token: `var(--series-${at + 1})`,
    values,
    exact: values.map(value => (value === null ? null : String(value))),
  })),
})

it('breaks a line where a value or a day is missing', () => {
  const values = [1, null, 3, 4, 5]
  expect(chartLayout(data(days(1, 2, 3, 4, 9), values), 'line', 600).runsOf(values)).toEqual([
    [0],
    [2, 3],
    [4],
  ])
})

it('stacks each sign by itself, rounds the outer ends, and leaves a sliver for zero', () => {
  const layout = chartLayout(data(days(1), [4], [2], [-3], [0]), 'bar', 600)
  const bars = layout.barsAt(0)
  expect(bars.map(bar => bar.outer)).toEqual([false, true, true, true])
  expect(layout.ticks).toEqual([-5, 0, 5, 10])
  expect(bars[1]!.base).toBe(layout.y(4) - 2)
  expect(bars[2]!.end).toBe(layout.y(-3))
  expect(bars[3]!.base - bars[3]!.end).toBe(1)
})

it('says every value to those who don’t see it', async () => {
  const { user } = renderScreen(
    <Chart
      title="Sent"
      data={data(days(1, 2), [3, null], [0, 1200])}
      style="bar"
      xLabel="day"
      yLabel="Messages"
    />,
  )
  expect(screen.getByRole('img', { name: 'Sent. Messages by day. Table available below.' })).toBeVisible()
  expect(screen.getByRole('button', { name: 'Day 1: Series 1 3, Series 2 0' })).toBeVisible()
  await user.tab()
  await user.tab()
  expect(screen.getByText('No value')).toBeVisible()
  expect(screen.getByText('1,200')).toBeVisible()
})
