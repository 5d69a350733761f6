import type { InsightQuery, MetricDefinition, MetricReading } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import { recordedMetrics } from './recorded-metrics.ts'

/** Whatever metrics can be read from. */
export interface MetricSource {
  label: string
  metrics: MetricDefinition[]
  /** A reading for each metric that it knows; one that has no value says why in its note. */
  read(query: InsightQuery): Promise<{ generatedAt: string; readings: MetricReading[] }>
}

/** None while the company has no metrics. */
export function metricSource(store: Store, workspaceId: string): MetricSource | null {
  const recorded = recordedMetrics(store, workspaceId)
  return recorded.metrics.length ? recorded : null
}
