import type { InsightQuery, MetricDefinition, MetricReading, WholeUnits } from '@quorvane/operating-contracts'

export type {
  InsightPeriod,
  InsightQuery,
  MetricDefinition,
  MetricReading,
} from '@quorvane/operating-contracts'

/** A saved reading of metrics; it never changes. */
export interface InsightSnapshot {
  id: string
  capturedAt: string
  /** `system` tells one tool server from another; older ones don't say it. */
  source: { label: string; system?: string | null }
  query: InsightQuery
  definitions: MetricDefinition[]
  result: { generatedAt: string; readings: MetricReading[] }
}

export interface InsightsState {
  /** None while there is nothing that metrics could be read from. */
  connection: {
    /** Only "Active" allows reads. */
    status: string
    catalog: { source: { label: string }; metrics: MetricDefinition[] }
    pinnedMetricIds: string[]
  } | null
  snapshot: InsightSnapshot | null
  /** Newest first. */
  history: { id: string; createdAt: string; title: string }[]
}

/** The newest value on record of one metric. */
export interface LatestReading {
  id: string
  metricId: string
  /** The metric's name. */
  metric: string
  value: WholeUnits
  format: string
  currency: string | null
  unit: string | null
  /** How many days it sums up; null for what is measured at one moment. */
  days: number | null
  /** Of days that aren't over, or not whole in the source. */
  isPartial: boolean
  /** Where the number is from. */
  source: string
  observedAt: string
}
