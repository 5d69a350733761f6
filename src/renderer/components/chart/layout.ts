// Where everything in a chart stands, from its data and its width alone.
import { DAY_MS } from '@quorvane/operating-contracts'
import { type AxisLabel, linearScale, niceTicks, spread, timeLabels } from './scales.ts'

export interface ChartSeries {
  name: string
  /** A series colour of the tokens, as `var(--series-1)`. */
  token: string
  values: (number | null)[]
  /** Each value as the founder should read it. */
  exact: (string | null)[]
}

/**
 * One index runs through `xs`, `xLabels` and the `values` of each series. For categories only the
 * length of `xs` matters, because places then come from the index alone.
 */
export interface ChartData {
  /** `date`: days in UTC. `timestamp`: instants. `integer` and `decimal`: numbers. Anything else: categories. */
  xType: string
  xs: number[]
  xLabels: string[]
  series: ChartSeries[]
}
export type ChartStyle = 'line' | 'area' | 'bar'

export const HEIGHT = 220
const MARGIN = { top: 8, right: 12, bottom: 26, left: 48 }
const INSET = 8
const LABEL_WIDTH = 72
const GAP = 2
const CONTINUOUS = ['date', 'timestamp', 'integer', 'decimal']

export interface Bar {
  /**
   * In a bar chart this is the middle of the band, not the left edge of the bar.
   */
  x: number
  base: number
  end: number
  /** Rounded at its data end. */
  outer: boolean
  token: string
}

const present = (values: (number | null)[]) => values.filter(value => value !== null)

export function chartLayout({ xType, xs, xLabels, series }: ChartData, style: ChartStyle, width: number) {
  const stacks = style === 'bar' && series.length > 1
  const area = {
    left: MARGIN.left,
    right: width - MARGIN.right,
    top: MARGIN.top,
    bottom: HEIGHT - MARGIN.bottom,
  }
  // The ticks reach to or past both ends of the range, so the first and the last can serve as the
  // limits of the y scale.
  const ticks = niceTicks(...valueRange(xs.length, series, style, stacks))
  // Bottom comes before top because pixels grow downwards while values grow upwards.
  const y = linearScale([ticks[0]!, ticks.at(-1)!], [area.bottom, area.top])
  const band = (area.right - area.left) / xs.length
  // Bars stand in equal bands even over dates, so a missing day leaves no space between them.
  // Lines and areas over dates or numbers are placed by value.
  const banded = style === 'bar' || !CONTINUOUS.includes(xType)
  const along = linearScale([xs[0]!, xs.at(-1)!], [area.left + INSET, area.right - INSET])
  const x = (index: number) => (banded ? area.left + (index + 0.5) * band : along(xs[index]!))
  // Never below two, because `spread` divides by `max - 1`. A width of 400 leaves 340 for the
  // plot, and 340 / 72 gives 4 labels.
  const most = Math.min(6, Math.max(2, Math.floor((area.right - area.left) / LABEL_WIDTH)))
  const isTime = xType === 'date' || xType === 'timestamp'
  const labels: AxisLabel[] = isTime
    ? timeLabels(xs, xType === 'date', most)
    : spread(xs.length, most).map(index => ({ index, label: xLabels[index]! }))
  return {
    area,
    ticks,
    band,
    banded,
    labels,
    x,
    y,
    zero: y(Math.min(Math.max(0, ticks[0]!), ticks.at(-1)!)),
    barsAt: (index: number) => barsAt(series, index, { x: x(index), y, stacks }),
    runsOf: (values: (number | null)[]) => runsOf(values, xs, xType === 'date'),
  }
}
export type ChartLayout = ReturnType<typeof chartLayout>

function valueRange(
  positions: number,
  series: ChartSeries[],
  style: ChartStyle,
  stacks: boolean,
): [number, number] {
  const all = series.flatMap(one => present(one.values))
  // A line may start away from zero, while bars and areas keep zero in their range. Without
  // values, [0, 0] becomes the ticks 0 and 1.
  if (style === 'line') return all.length ? [Math.min(...all), Math.max(...all)] : [0, 0]
  const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)
  const extents = Array.from({ length: positions }, (_, index) => {
    const values = present(series.map(one => one.values[index] ?? null))
    const up = values.filter(value => value > 0)
    const down = values.filter(value => value < 0)
    // Stacked values add up on each side of zero: 3, -2 and 4 at one position give [-2, 7], where
    // unstacked they give [-2, 4].
    return stacks ? [sum(down), sum(up)] : [Math.min(0, ...down), Math.max(0, ...up)]
  })
  return [Math.min(0, ...extents.map(one => one[0]!)), Math.max(0, ...extents.map(one => one[1]!))]
}

interface Column {
  x: number
  y(value: number): number
  stacks: boolean
}

function barsAt(series: ChartSeries[], index: number, { x, y, stacks }: Column): Bar[] {
  const totals = { up: 0, down: 0 }
  const valueIn = (one: ChartSeries) => one.values[index] ?? null
  return series.flatMap((one, at) => {
    const value = valueIn(one)
    if (value === null) return []
    const side = value < 0 ? 'down' : 'up'
    const start = stacks ? totals[side] : 0
    totals[side] = start + value
    const sign = value < 0 ? 1 : -1
    // The gap is cut from the base, so the end still stands at the exact total: at 10 pixels a
    // unit, a part from 3 to 5 is 18 high. A part that starts at zero stands on the zero line.
    const base = y(start) + (start === 0 ? 0 : sign * GAP)
    const end = y(start + value)
    const later = series.slice(at + 1).map(valueIn)
    // A later zero shares no sign with this value, so it doesn't take the rounded end away from
    // it.
    const isInner = stacks && later.some(next => next !== null && Math.sign(next) === Math.sign(value))
    // Even nothing leaves a sliver: only an empty value draws none.
    return [{ x, base, end: (end - base) * sign < 1 ? base + sign : end, outer: !isInner, token: one.token }]
  })
}

/** Stretches that one line connects: it breaks where a value, or a whole day, is missing. */
function runsOf(values: (number | null)[], xs: number[], daily: boolean): number[][] {
  const runs: number[][] = [[]]
  for (const [index, value] of values.entries()) {
    const isGap = daily && index > 0 && xs[index]! - xs[index - 1]! > DAY_MS
    // A null opens a new run and isn't put in it, so several in a row leave empty runs for the
    // filter below: [1, null, null, 2] gives [[0], [3]].
    if (value === null || isGap) runs.push([])
    if (value !== null) runs.at(-1)!.push(index)
  }
  return runs.filter(run => run.length)
}
