import { insightDayCount, insightPeriodDates, inWholeUnits } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { connectedMetrics } from './connected-metrics.ts'
import { dailyNumbers } from './daily-numbers.ts'
import { isOfAnother } from './insight-snapshot.ts'
import { latestRecorded, recordedMetrics } from './recorded-metrics.ts'
import { isPointInTime } from './recorded-readings.ts'
import type { LatestReading } from './records.ts'

export const listLatestReadings = inWorkspace.query(({ ctx: { store, workspace } }) =>
  latestReadings(store, workspace.id),
)

export const pinnedMetrics = (store: Store, workspaceId: string): string[] =>
  store
    .all<{ id: string }>(
      'SELECT metric_id AS id FROM pinned_metrics WHERE workspace_id = ? ORDER BY rowid',
      workspaceId,
    )
    .map(row => row.id)

/**
 * One for each metric, the pinned ones first. The home screen has room for a few: what the tool server offers since agents
 * put numbers on record pushes none of those away, which the founder is used to see there; nor does what nobody had looked
 * at before all of it was read every day.
 */
export function latestReadings(store: Store, workspaceId: string): LatestReading[] {
  const pinned = pinnedMetrics(store, workspaceId)
  const later = store
    .all<{ id: string }>(
      `SELECT metric_id AS id FROM daily_numbers
       WHERE workspace_id = ? AND (since >= (SELECT min(created_at) FROM metrics WHERE workspace_id = ?)
         OR since > '' AND EXISTS (SELECT 1 FROM daily_numbers WHERE workspace_id = ? AND since = ''))`,
      ...Array<string>(3).fill(workspaceId),
    )
    .map(row => row.id)
  const placeOf = ({ metricId }: LatestReading) =>
    pinned.includes(metricId) ? 0 : later.includes(metricId) ? 2 : 1
  const all = [...connected(store, workspaceId), ...recorded(store, workspaceId)]
  return all.sort((one, other) => placeOf(one) - placeOf(other))
}

const earlier = (one: string, other: string) =>
  new Date(Math.min(Date.parse(one), Date.parse(other))).toISOString()

/** Of a connected source we know what it last said, as the metric was defined then. */
function connected(store: Store, workspaceId: string): LatestReading[] {
  const offered = connectedMetrics(store, workspaceId)
  if (!offered) return []
  const numbers = dailyNumbers(store, workspaceId).filter(
    ({ source }) => !isOfAnother(source, offered.connection.revision),
  )
  return offered.metrics.flatMap(({ id, label }) => {
    const known = numbers.find(({ definition }) => definition.id === id)
    if (!known) return []
    const { source, definition, period, reading, generatedAt } = known
    const { format, currency, unit } = definition
    return {
      id,
      metricId: id,
      metric: label,
      value: inWholeUnits({ format, currency }, reading.value),
      format,
      currency: currency ?? null,
      unit: unit ?? null,
      days: isPointInTime(definition) ? null : insightDayCount(insightPeriodDates(period)),
      isPartial: reading.status === 'partial',
      source: source.label,
      observedAt: reading.asOf ?? earlier(period.end, generatedAt),
    }
  })
}

const recorded = (store: Store, workspaceId: string): LatestReading[] =>
  recordedMetrics(store, workspaceId).flatMap(metric => {
    const latest = latestRecorded(store, metric, timezoneOf(store, workspaceId))
    if (!latest) return []
    const { last, value, days, isPartial } = latest
    return {
      id: last.id,
      metricId: metric.id,
      metric: metric.label,
      value,
      format: metric.format,
      currency: metric.currency ?? null,
      unit: metric.unit ?? null,
      days,
      isPartial,
      source: last.source,
      observedAt: last.observed_at,
    }
  })
