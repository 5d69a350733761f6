// What the Metrics page reads next: the founder's choices, first those of the measurement on the screen.
import type { InsightPeriod, InsightQuery, InsightSnapshot, MetricDefinition } from '@quorvane/api-server'
import {
  type ComparisonMode,
  comparisonDates,
  completedDays,
  type DateRange,
  insightDayCount,
  insightPeriodDates,
  insightPeriodLabel,
  periodOf,
} from '@quorvane/operating-contracts'

export const COMPARISONS: { value: ComparisonMode; label: string }[] = [
  { value: 'previous_period', label: 'Previous period' },
  { value: 'previous_year', label: 'Same period last year' },
  { value: 'custom', label: 'Custom range' },
  { value: 'none', label: 'No comparison' },
]
const MOST_METRICS = 32

export interface Choices {
  dates: DateRange
  timezone: string
  comparison: ComparisonMode
  /** Kept also while another comparison is chosen. */
  custom: DateRange
  /** Of whom the numbers are; everyone when empty. */
  filters: InsightQuery['filters']
}

const previous = (dates: DateRange) => comparisonDates(dates, 'previous_period')!
const isSame = (one: DateRange, other: DateRange) => one.from === other.from && one.to === other.to

export const lastDays = (count: number, timezone: string) =>
  insightPeriodDates(completedDays(count, new Date(), timezone))

export function firstChoices(timezone: string): Choices {
  const dates = lastDays(7, timezone)
  return { dates, timezone, comparison: 'previous_period', custom: previous(dates), filters: {} }
}

/** So that "Refresh" reads the same days again. */
export function choicesOf({ query, result }: InsightSnapshot): Choices {
  const dates = insightPeriodDates(query.period)
  const baseline = query.comparison?.period ?? result.readings.find(one => one.comparison)?.comparison?.period
  const custom = baseline ? insightPeriodDates(baseline) : previous(dates)
  return {
    dates,
    timezone: query.period.timezone,
    // Older measurements only tell with what their readings were compared.
    comparison: query.comparison?.mode ?? (isSame(custom, previous(dates)) ? 'previous_period' : 'custom'),
    custom,
    filters: query.filters ?? {},
  }
}

interface Asked {
  choices: Choices
  metrics: MetricDefinition[]
  pinned: string[]
  group: string
  splits: Record<string, string>
}

/** The query, or why there can't be one. */
export function queryFor({ choices, metrics, pinned, group, splits }: Asked): InsightQuery | string {
  const { dates, timezone, comparison, custom, filters } = choices
  if (!dates.from || !dates.to || dates.from > dates.to) return 'Choose a valid start and end date.'
  const inGroup = metrics.filter(metric => group === 'All' || metric.group === group)
  const metricIds = [...new Set([...pinned, ...inGroup.map(metric => metric.id)])]
  if (metricIds.length > MOST_METRICS)
    return 'Choose a smaller metric group; up to 32 metrics can be captured at once.'
  if (!metricIds.length) return 'This source has no metrics in this group.'
  const declares = (metricId: string, dimension: string) =>
    metricIds.includes(metricId) &&
    metrics.find(one => one.id === metricId)?.dimensions?.some(one => one.id === dimension)
  const kept = Object.entries(splits).filter(([metricId, dimension]) => declares(metricId, dimension))
  return {
    metricIds,
    period: periodOf(dates, timezone),
    filters,
    granularity: 'day',
    ...(kept.length && { splits: Object.fromEntries(kept) }),
    comparison: {
      mode: comparison,
      ...(comparison === 'custom' && { period: periodOf(custom, timezone) }),
    },
  }
}

/** With what a saved measurement was compared, in one line. */
export function comparedWith({ query, result }: InsightSnapshot): string {
  if (query.comparison?.mode === 'none') return 'Comparison off'
  const found = result.readings.flatMap(reading => reading.comparison?.period ?? [])
  const periods = query.comparison?.period ? [query.comparison.period] : distinct(found)
  if (!periods.length) return 'No comparison saved'
  const days = (period: InsightPeriod) => insightDayCount(insightPeriodDates(period))
  const own = days(query.period)
  const written = periods.map(period =>
    [
      insightPeriodLabel(period),
      period.timezone !== query.period.timezone && period.timezone,
      days(period) !== own && `${own} days vs ${days(period)} days`,
    ]
      .filter(Boolean)
      .join(' · '),
  )
  return `Compared with ${written.join('; ')}`
}

const distinct = (periods: InsightPeriod[]) => [
  ...new Map(periods.map(period => [`${period.start} ${period.end} ${period.timezone}`, period])).values(),
]
