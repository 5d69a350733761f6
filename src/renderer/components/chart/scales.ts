// How a chart turns values into places, and places into words.
import { DAY_MS } from '@quorvane/operating-contracts'

const STEPS = [0.1, 0.2, 0.25, 0.5, 1, 2, 2.5, 5, 10, 20, 25, 50]
const MOST_TICKS = 5

/** Three to five round numbers that cover the range. */
export function niceTicks(min: number, max: number): number[] {
  if (min === max) {
    if (min === 0) return [0, 1]
    return min > 0 ? niceTicks(0, max) : niceTicks(min, 0)
  }
  const magnitude = 10 ** Math.floor(Math.log10(max - min))
  for (const size of STEPS) {
    const step = size * magnitude
    const first = Math.floor(min / step)
    const last = Math.ceil(max / step)
    if (last - first + 1 > MOST_TICKS) continue
    // Computed steps carry noise such as 0.30000000000000004.
    const decimals = Math.max(0, 1 - Math.floor(Math.log10(step)))
    return Array.from({ length: last - first + 1 }, (_, at) =>
      Number(((first + at) * step).toFixed(decimals)),
    )
  }
  return [min, max]
}

const COMPACT = new Intl.NumberFormat('en-US', { notation: 'compact', maximumFractionDigits: 1 })
const PLAIN = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2 })
export const formatTick = (value: number) => (Math.abs(value) >= 1000 ? COMPACT : PLAIN).format(value)

type Pair = readonly [number, number]
export const linearScale =
  ([from, to]: Pair, [start, end]: Pair) =>
  (value: number) =>
    from === to ? (start + end) / 2 : start + ((value - from) / (to - from)) * (end - start)

/** At most `max` indices, evenly spaced, the first and the last among them. */
export function spread(count: number, max: number): number[] {
  if (count <= max) return Array.from({ length: count }, (_, index) => index)
  const spaced = Array.from({ length: max }, (_, at) => Math.round((at * (count - 1)) / (max - 1)))
  return [...new Set(spaced)]
}

export interface AxisLabel {
  index: number
  label: string
}

/** Days for a short span, then months, then years. */
export function timeLabels(xs: number[], utc: boolean, max = 6): AxisLabel[] {
  if (!xs.length) return []
  const days = (xs.at(-1)! - xs[0]!) / DAY_MS
  const parts: Intl.DateTimeFormatOptions =
    days <= 62
      ? { month: 'short', day: 'numeric' }
      : days <= 731
        ? { month: 'short', year: 'numeric' }
        : { year: 'numeric' }
  const format = new Intl.DateTimeFormat('en-US', { ...parts, ...(utc && { timeZone: 'UTC' }) })
  return spread(xs.length, max).map(index => ({ index, label: format.format(xs[index]) }))
}

/** An exact number made readable without changing its digits; any other text stays as it is. */
export function formatCount(text: string): string {
  if (/^-?\d+(\.\d+)?e[+-]?\d+$/i.test(text))
    return new Intl.NumberFormat('en-US', { maximumFractionDigits: 20 }).format(Number(text))
  const [, sign, whole, fraction] = /^(-?)(\d+)(\.\d+)?$/.exec(text) ?? []
  return whole === undefined ? text : sign + whole.replace(/\B(?=(\d{3})+$)/g, ',') + (fraction ?? '')
}

const RADIUS = 4

/** The outline of a bar, round at its data end and square where it stands. */
export function barPath(x: number, width: number, base: number, end: number): string {
  const radius = Math.min(RADIUS, width / 2, Math.abs(end - base))
  const turn = end < base ? radius : -radius
  const right = x + width
  return [
    `M${x},${base}V${end + turn}`,
    `Q${x},${end} ${x + radius},${end}`,
    `H${right - radius}`,
    `Q${right},${end} ${right},${end + turn}`,
    `V${base}Z`,
  ].join('')
}
