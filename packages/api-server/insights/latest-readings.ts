import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { definitionOf, type MetricRow, type ReadingRow } from './recorded-metrics.ts'
import type { LatestReading } from './records.ts'

export const listLatestReadings = inWorkspace.query(({ ctx: { store, workspace } }) =>
  latestReadings(store, workspace.id),
)

/** One for each metric: those on the home screen first, then in the order in which they were first recorded. */
export const latestReadings = (store: Store, workspaceId: string): LatestReading[] =>
  store
    .all<ReadingRow & Pick<MetricRow, 'definition'>>(
      `SELECT r.*, m.definition FROM metrics m JOIN readings r ON r.rowid = (
         SELECT rowid FROM readings WHERE metric_id = m.id
         ORDER BY observed_at DESC, rowid DESC LIMIT 1)
       LEFT JOIN pinned_metrics p ON p.workspace_id = m.workspace_id AND p.metric_id = m.id
       WHERE m.workspace_id = ? ORDER BY p.metric_id IS NULL, m.rowid`,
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
