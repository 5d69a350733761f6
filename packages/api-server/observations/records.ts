import type {
  CriterionStatus,
  FindingState,
  InsightPeriod,
  MetricDefinition,
  MetricReading,
  ObservationConfig,
} from '@quorvane/operating-contracts'
import type { AutomationRun } from '../automations/records.ts'

export type {
  CriterionStatus,
  FindingState,
  Measure,
  ObservationConfig,
  ObservationSettings,
} from '@quorvane/operating-contracts'

export type ObservationRun = Pick<
  AutomationRun,
  'id' | 'status' | 'createdAt' | 'errorMessage' | 'transcript'
> & {
  /** The run of the check that the founder asked about. */
  about?: string
}

/** What was read for one measure. */
export interface ObservationReading {
  measureId: string
  state?: FindingState
  definition?: MetricDefinition
  reading?: MetricReading
  /** Why it could not be read. */
  sourceError?: string
  period?: InsightPeriod
  /** The saved measurement that holds it. */
  snapshotId?: string
}

export interface MeasureFinding {
  measureId: string
  state: FindingState
  takeaway?: string
  explanation: string
  /** Ids of saved measurements. */
  evidenceIds: string[]
  cadenceReason?: string
}

/** A completed check; it never changes. */
export interface ObservationCheck {
  runId: string
  /** "exploratory" reads other dates and changes nothing that follows. */
  kind: 'scheduled' | 'manual' | 'exploratory'
  checkedAt: string
  /** Of the settings that it ran under. */
  revision: number
  definition: ObservationConfig
  overall: FindingState
  headline?: string
  nextAction?: string
  /** Markdown. */
  summary: string
  notes?: string
  /** Why the founder should look; may be empty. */
  attention: { reason: string }
  findings: MeasureFinding[]
  criteria: { measureId: string; status: CriterionStatus }[]
  sourceErrors: { measureId: string; message: string }[]
  /** Intervals that the agent set. */
  appliedCadences: { measureId: string; everyDays: number; reason: string }[]
}

export interface ObservationRecord {
  id: string
  config: ObservationConfig
  /** With what still stands from earlier ones, see `standingOf`. */
  latestCheck: ObservationCheck | null
  latestRun: ObservationRun | null
  /** The one under way. */
  currentRun: ObservationRun | null
  readings: ObservationReading[]
  nextCheckAt: string | null
  sourceAvailable: boolean
  mission: { id: string; title: string } | null
}

export interface ObservationList {
  observations: ObservationRecord[]
  /** Those that an observation can belong to. */
  initiatives: { id: string; title: string; signals: { id: string; name: string }[] }[]
  metricCatalog: MetricDefinition[]
}

export interface ObservationDetail extends Omit<ObservationRecord, 'mission'> {
  /** Those of the checks that come with them, and what was said since; oldest first. */
  runs: ObservationRun[]
  /** Newest first. */
  checks: { items: ObservationCheck[]; nextCursor?: string }
  /** Those with the latest word on each measure. */
  measureChecks: ObservationCheck[]
  mission:
    | (NonNullable<ObservationRecord['mission']> & {
        /** It is released and waits for its outcome. */
        observing: boolean
        otherActiveObservations: number
        automations: { id: string; name: string; enabled: boolean }[]
      })
    | null
}
