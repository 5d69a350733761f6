import { fromSmallest } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { connectedMetrics } from './connected-metrics.ts'
import { latestSnapshots } from './insight-snapshot.ts'
import { definitionOf, type MetricRow, type ReadingRow } from './recorded-metrics.ts'
import type { LatestReading } from './records.ts'

export const listLatestReadings = inWorkspace.query(({ ctx: { store, workspace } }) =>
  latestReadings(store, workspace.id),
)

/** One for each metric: those on the home screen first. */
export function latestReadings(store: Store, workspaceId: string): LatestReading[] {
  const pinned = store
    .all<{ id: string }>('SELECT metric_id AS id FROM pinned_metrics WHERE workspace_id = ?', workspaceId)
    .map(row => row.id)
  const isPinned = ({ metricId }: LatestReading) => pinned.includes(metricId)
  const all = [...captured(store, workspaceId), ...recorded(store, workspaceId)]
  return [...all.filter(isPinned), ...all.filter(reading => !isPinned(reading))]
}

const SEARCHED = 10

const earlier = (one: string, other: string) =>
  new Date(Math.min(Date.parse(one), Date.parse(other))).toISOString()

/** Of a connected source we know what was last saved of it. */
function captured(store: Store, workspaceId: string): LatestReading[] {
  const offered = connectedMetrics(store, workspaceId)
  if (!offered) return []
  const snapshots = latestSnapshots(store, workspaceId, SEARCHED)
  return offered.metrics.flatMap(({ id, label, format, currency, unit }) => {
    for (const { id: snapshotId, source, query, result } of snapshots) {
      const read = result.readings.find(reading => reading.metricId === id)
      if (typeof read?.value !== 'number') continue
      return {
        id: `${snapshotId} ${id}`,
        metricId: id,
        metric: label,
        value: format === 'currency' && currency ? fromSmallest(read.value, currency) : read.value,
        format,
        currency: currency ?? null,
        unit: unit ?? null,
        source: source.label,
        observedAt: read.asOf ?? earlier(query.period.end, result.generatedAt),
      }
    }
    return []
  })
}

const recorded = (store: Store, workspaceId: string): LatestReading[] =>
  store
    .all<ReadingRow & Pick<MetricRow, 'definition'>>(
      `SELECT r.*, m.definition FROM metrics m JOIN readings r ON r.rowid = (
         SELECT rowid FROM readings WHERE metric_id = m.id
         ORDER BY observed_at DESC, rowid DESC LIMIT 1)
       WHERE m.workspace_id = ? ORDER BY m.rowid`,
      workspaceId,
    )
    .map(row => {
      const { label, format, currency, unit } = definitionOf(row)
      return {
        id: row.id,
        metricId: row.metric_id,
        metric: label,
        value: row.value,
        format,
        currency: currency ?? null,
        unit: unit ?? null,
        source: row.source,
        observedAt: row.observed_at,
      }
    })
