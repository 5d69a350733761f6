import {
  addDays,
  completedDays,
  type DateRange,
  type InsightPeriod,
  insightDayCount,
  insightPeriodDates,
  insightQuery,
  periodOf,
} from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import type { Follower } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { DAILY, latestSnapshot, saveSnapshot } from './insight-snapshot.ts'
import { pinnedMetrics } from './latest-readings.ts'
import { MOST_AT_ONCE, wayOn } from './measure.ts'
import { metricSource } from './metric-source.ts'
import { readRecorded } from './recorded-metrics.ts'
import { daysOf, type ReadingRow } from './recorded-readings.ts'

/**
 * Metrics shows what an agent says that it put on record, and not only once the founder has it read. Where a tool server
 * has to be asked as well, the clock does so.
 */
function measureRecorded(
  store: Store,
  touch: Touch,
  { id, workspace_id }: { id: string; workspace_id: string },
) {
  const recorded = store.all<ReadingRow>(
    'SELECT * FROM readings WHERE workspace_id = ? AND run_id = ? ORDER BY observed_at DESC',
    workspace_id,
    id,
  )
  const source = metricSource(store, workspace_id)
  if (!recorded.length || !source || source.system !== null) return
  const { label, system, metrics } = source
  const timezone = timezoneOf(store, workspace_id)
  const latest = latestSnapshot(store, workspace_id)
  const { period, comparison } = latest
    ? wayOn(store, workspace_id, latest)
    : { period: completedDays(7, store.now(), timezone), comparison: { mode: 'previous_period' as const } }
  const ids = new Set([...pinnedMetrics(store, workspace_id), ...metrics.map(metric => metric.id)])
  const metricIds = [...ids].slice(0, MOST_AT_ONCE)
  const read = (period: InsightPeriod) => {
    const query = insightQuery.parse({ metricIds, period, comparison })
    const readings = readRecorded(store, workspace_id, query, true)
    const known = readings.flatMap(({ metricId, status }) => (status === 'unavailable' ? [] : metricId))
    return { query, readings, known }
  }
  const usual = read(period)
  const shown = insightPeriodDates(period)
  const fits = ({ from, to }: DateRange) => from > shown.from && to > shown.to
  // Of the first orders only today is known; what the usual days show stays in sight beside them. Last month’s revenue
  // leads nobody away from this week.
  const days = recorded.map(row => daysOf(row, timezone)).find(one => !usual.known.length || fits(one))
  const withNewest = days ? read(periodOf(asLongWith(days, period), timezone)) : usual
  const showsMore =
    withNewest.known.length > usual.known.length && usual.known.every(id => withNewest.known.includes(id))
  const { query, readings } = showsMore ? withNewest : usual
  saveSnapshot(
    store,
    touch,
    workspace_id,
    {
      source: { label, system },
      query,
      definitions: metrics.filter(metric => metricIds.includes(metric.id)),
      result: { generatedAt: store.now().toISOString(), readings },
    },
    [DAILY],
  )
}

const asLongWith = ({ from, to }: DateRange, period: InsightPeriod): DateRange => {
  const first = addDays(to, 1 - insightDayCount(insightPeriodDates(period)))
  return { from: from < first ? from : first, to }
}

export const insightsFollower = { turn: { ended: measureRecorded } } satisfies Follower
