// What a metric's reading says: its shape, its change, and its parts.
import type { MetricDefinition, MetricReading } from '@quorvane/api-server'
import { dayIn, inWholeUnits, parseDate, shortDay } from '@quorvane/operating-contracts'
import type { ChartData } from '../../../components/chart/Chart.tsx'
import { formatInsight } from '../../../data/insights.model.ts'
import { formatDate, formatDateTime } from '../../../lib/dates.ts'

export type Split = NonNullable<MetricReading['split']>
type Column = NonNullable<MetricDefinition['columns']>[number]
type Cell = NonNullable<MetricReading['records']>['rows'][number][number]

const MAX_LINES = 6

/** A few parts with a course of their own are lines; anything else is bars. */
export const drawsLines = ({ segments }: Split) =>
  segments.length >= 2 && segments.length <= MAX_LINES && segments.every(part => part.series.length >= 2)

export function metricShape(
  { format }: MetricDefinition,
  reading: MetricReading | undefined,
): 'records' | 'stat' | 'lines' | 'bars' {
  if (format === 'records') return 'records'
  if (!reading?.split) return 'stat'
  return drawsLines(reading.split) ? 'lines' : 'bars'
}

/** Of a saved reading and a live one of the same metric, what the card shows under the chosen split. */
export function shownReading(
  saved: MetricReading | undefined,
  live: MetricReading | undefined,
  dimension: string | null,
): MetricReading | undefined {
  const fits = (reading: MetricReading) => (reading.split?.dimension ?? null) === dimension
  if (live) return saved && fits(live) ? { ...saved, split: live.split } : live
  return !saved?.split || fits(saved) ? saved : { ...saved, split: undefined }
}

/** One decimal, halves away from zero, with its sign; a zero has none. */
function signed(value: number): string {
  const rounded = (Math.sign(value) * Math.round(Math.abs(value) * 10)) / 10
  return `${value > 0 ? '+' : value < 0 ? '-' : ''}${Math.abs(rounded).toFixed(1)}`
}

export interface Change {
  change: string | null
  good: boolean | null
}

export function readingChange(definition: MetricDefinition, reading: MetricReading | undefined): Change {
  const { value, status, comparison } = reading ?? {}
  const before = comparison?.value ?? null
  const isWhole = status === 'complete' && comparison?.status === 'complete'
  if (!isWhole || typeof value !== 'number' || before === null) return { change: null, good: null }
  const difference = value - before
  const { format, goodDirection } = definition
  const good =
    difference === 0 || goodDirection === 'neutral' ? null : difference > 0 === (goodDirection === 'up')
  if (format === 'percentage') return { change: `${signed(difference)} pp`, good }
  if (before === 0) return { change: `from ${formatInsight(definition, 0)}`, good }
  return { change: `${signed((difference / Math.abs(before)) * 100)}%`, good }
}

export function recordCell({ type, format = 'number', currency, unit }: Column, cell: Cell): string {
  if (cell === null) return '—'
  if (typeof cell === 'boolean') return cell ? 'Yes' : 'No'
  if (typeof cell === 'number') return formatInsight({ format, currency, unit }, cell)
  const isTime = (text: string) => !Number.isNaN(Date.parse(text))
  if (type === 'timestamp' && isTime(cell)) return formatDateTime(cell)
  if (type === 'date' && isTime(`${cell}T12:00:00`)) return formatDate(`${cell}T12:00:00`)
  return cell
}

export function splitBars({ segments }: Split) {
  const total = segments.reduce((sum, { value }) => sum + (value ?? 0), 0)
  const hasShares = total > 0 && segments.every(({ value }) => value !== null && value >= 0)
  return segments.map(({ key, label, value }) => ({
    key,
    label,
    value,
    share: hasShares ? value! / total : null,
  }))
}

/** Days, and amounts as people write them: axis, tooltip and table then say the same in every time zone. */
export function splitChartData(
  definition: MetricDefinition,
  { segments }: Split,
  timezone: string,
): ChartData {
  const dayOf = ({ start }: { start: string }) => dayIn(new Date(start), timezone)
  const days = [...new Set(segments.flatMap(part => part.series.map(dayOf)))].sort()
  return {
    xType: 'date',
    xs: days.map(day => parseDate(day).getTime()),
    xLabels: days.map(day => shortDay(day)),
    series: segments.map(({ label, series }, at) => {
      const values = days.map(day => series.find(point => dayOf(point) === day)?.value ?? null)
      return {
        name: label,
        token: `var(--series-${at + 1})`,
        values: values.map(value => value && inWholeUnits(definition, value)),
        exact: values.map(value => (value === null ? null : formatInsight(definition, value))),
      }
    }),
  }
}
