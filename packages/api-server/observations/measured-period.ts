// The days that a measure is read for.
import {
  addDays,
  completedDays,
  DAY_MS,
  dayIn,
  type InsightPeriod,
  insightDayCount,
  insightPeriodDates,
  type Measure,
  type MetricDefinition,
  type ObservationConfig,
  periodOf,
} from '@quorvane/operating-contracts'
import { unlikeLength } from '../insights/like-with-like.ts'
import { recordedMetric } from '../insights/recorded-metrics.ts'
import { isPointInTime, latestDays, readingsWithin } from '../insights/recorded-readings.ts'
import type { Store } from '../store/store.ts'

type Window = Measure['window']

function periodOfWindow(
  store: Store,
  { timezone, observation }: ObservationConfig,
  window: Window,
  now = store.now(),
) {
  if (window.kind === 'rolling') return completedDays(window.days, now, timezone)
  const today = dayIn(now, timezone)
  const from = dayIn(new Date(observation.startedAt ?? now), timezone)
  // On its first day there is no whole one yet.
  return periodOf({ from, to: from < today ? addDays(today, -1) : from }, timezone)
}

/** The days of its window; of what agents record, those up to the latest number that still stands. */
export function periodOfMeasure(
  store: Store,
  config: ObservationConfig,
  { window, metricId }: Measure,
  /** Also a number that was recorded today. */
  withToday = false,
) {
  const metric = metricId && recordedMetric(store, metricId)
  const tomorrow = new Date(store.now().getTime() + DAY_MS)
  // What was true at one moment needn't wait for the day to be over.
  const isOver = withToday || (metric && isPointInTime(metric))
  const known = periodOfWindow(store, config, window, isOver ? tomorrow : undefined)
  return (metric && periodOnRecord(store, metric, known, window)) || periodOfWindow(store, config, window)
}

/** An agent that records yesterday comes when the laptop opens, on Mondays after a weekend. */
const LATE_DAYS = 4

/** What was recorded stands until the next one is due, which for a month's total takes a month and some days. */
function periodOnRecord(
  store: Store,
  metric: MetricDefinition,
  wanted: InsightPeriod,
  { kind }: Window,
): InsightPeriod | null {
  const { timezone } = wanted
  const latest = latestDays(store, metric, wanted)
  if (!latest) return null
  const { from: first, to, every } = latest
  if (addDays(to, Math.max(LATE_DAYS, Math.ceil(every * 1.5))) < dayIn(store.now(), timezone)) return null
  const dates = insightPeriodDates(wanted)
  const from = kind === 'rolling' ? addDays(to, 1 - insightDayCount(dates)) : dates.from
  // Nothing is known since the launch.
  if (to < from) return null
  const period = periodOf({ from, to }, timezone)
  return readingsWithin(store, metric, period).length ? period : periodOf({ from: first, to }, timezone)
}

/** Why a number that still stands says nothing of a target for the days of the window. */
export function unlikeWindow(
  store: Store,
  config: ObservationConfig,
  { window }: Measure,
  { definition, period }: { definition: MetricDefinition; period: InsightPeriod },
): string | null {
  const wanted = periodOfWindow(store, config, window)
  if (period.start >= wanted.start) return null
  if (window.kind !== 'rolling') return 'This number covers days before the launch as well.'
  return unlikeLength(definition, period, wanted)
}
