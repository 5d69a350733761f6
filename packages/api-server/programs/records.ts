import type {
  ContentDecisionDocument,
  ContentFormatDocument,
  ContentProgramDocument,
} from '@quorvane/operating-contracts'

export interface ContentFormat {
  id: string
  document: ContentFormatDocument
}

export interface ContentProgram {
  id: string
  /** Of what its readings test: other words for other people are another version. */
  versionId: string
  runtimeTopicCursor: number
  document: ContentProgramDocument
}

/** The numbers of one of its posts on one account, as they were then. */
export interface ProgramSnapshot {
  id: string
  programVersionId: string
  platform: string
  accountId: string
  accountLabel: string
  capturedAt: string
  status: 'available' | 'unavailable'
  /** "boosted" where an ad brought some of the people. */
  population: 'organic' | 'boosted'
  metrics: { definition: string; value: number | null; unit: string }[]
  unavailableReason: string | null
}

/** The posts of one version on one account, beside each other by one metric. */
export interface ComparisonGroup {
  programVersionId: string
  platform: string
  accountId: string
  accountLabel: string
  metricId: string
  definitionId: string
  definition: string
  unit: string
  /** There are enough posts to tell anything. */
  hasPerformancePool: boolean
  comparable: { id: string; metric: { value: number | null }; ageDays: number }[]
  excluded: { id: string }[]
}

export interface ContentProgramResults {
  /** Newest first. */
  snapshots: ProgramSnapshot[]
  comparisons: ComparisonGroup[]
  truncated: boolean
}

export interface ContentDecision {
  id: string
  createdAt: string
  document: ContentDecisionDocument
}

export interface ContentDecisions {
  /** Newest first. */
  decisions: ContentDecision[]
  truncated: boolean
}
