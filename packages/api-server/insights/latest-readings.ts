import { insightDayCount, insightPeriodDates, inWholeUnits } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { connectedMetrics } from './connected-metrics.ts'
import { isOfAnother, latestSnapshots } from './insight-snapshot.ts'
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

/** One for each metric: those on the home screen first. */
export function latestReadings(store: Store, workspaceId: string): LatestReading[] {
  const pinned = pinnedMetrics(store, workspaceId)
  const isPinned = ({ metricId }: LatestReading) => pinned.includes(metricId)
  const all = [...captured(store, workspaceId), ...recorded(store, workspaceId)]
  return [...all.filter(isPinned), ...all.filter(reading => !isPinned(reading))]
}

const SEARCHED = 10

const earlier = (one: string, other: string) =>
  new Date(Math.min(Date.parse(one), Date.parse(other))).toISOString()

/** Of a connected source we know what was last saved of it, as the metric was defined then. */
function captured(store: Store, workspaceId: string): LatestReading[] {
  const offered = connectedMetrics(store, workspaceId)
  if (!offered) return []
  const snapshots = latestSnapshots(store, workspaceId, SEARCHED).filter(
    ({ source }) => !isOfAnother(source, offered.connection.revision),
  )
  return offered.metrics.flatMap(({ id, label }) => {
    for (const { id: snapshotId, source, query, definitions, result } of snapshots) {
      const read = result.readings.find(reading => reading.metricId === id)
      const definition = definitions.find(one => one.id === id)
      if (typeof read?.value !== 'number' || !definition) continue
      const { format, currency, unit } = definition
      const isMoment = isPointInTime(definition)
      return {
        id: `${snapshotId} ${id}`,
        metricId: id,
        metric: label,
        value: inWholeUnits({ format, currency }, read.value),
        format,
        currency: currency ?? null,
        unit: unit ?? null,
        days: isMoment ? null : insightDayCount(insightPeriodDates(query.period)),
        isPartial: read.status === 'partial',
        source: source.label,
        observedAt: read.asOf ?? earlier(query.period.end, result.generatedAt),
      }
    }
    return []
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
