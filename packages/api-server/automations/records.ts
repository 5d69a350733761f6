import type { AutomationConfig } from '@quorvane/operating-contracts'
import type { RunPromptRecord } from '../decisions/records.ts'

/** "Queued", "Running" and "Waiting" are still under way. */
export type AutomationRunStatus = 'Queued' | 'Running' | 'Waiting' | 'Completed' | 'Failed' | 'Stopped'

export interface ListedRun {
  id: string
  createdAt: string
  status: AutomationRunStatus
  errorMessage: string | null
  objective: string | null
}

export interface AutomationRecord {
  id: string
  config: AutomationConfig
  revision: number
  status: 'Active' | 'Paused'
  nextRunAt: string | null
  latestRun: { id: string; status: AutomationRunStatus; errorMessage: string | null } | null
  /** Newest first. */
  recentRuns: ListedRun[]
}

export interface AutomationList {
  automations: AutomationRecord[]
  templates: { postProgram: { name: string; prompt: string } }
  sources: { id: string; label: string; status: string }[]
  metricCatalog: { id: string; label: string; group: string }[]
  latestReport: { runId: string; title: string; finishedAt: string; summary: string } | null
  latestBrief: { at: string; summary: string } | null
  /** Without it a brief is only read here, whatever its agent's settings say. */
  mailsBriefs: boolean
  supportReviews: { runId: string; title: string; summary: string }[]
}

export interface AutomationRun extends ListedRun {
  finishedAt: string | null
  artifactIds: string[]
  /** Of all that the conversation wrote, by its ids. */
  artifactTitles: Record<string, string>
  /** The version that this run left of each; null where only the founder changed it since. */
  earlierVersions: Record<string, string | null>
  transcript: {
    messages: { role: 'user' | 'agent'; text: string; at: string }[]
    activity: string
    evidenceIds: string[]
  }
}

export interface AutomationConversation {
  automation: { id: string; config: AutomationConfig }
  conversationId: string
  caseId: string | null
  /** What its agent asks now. */
  prompts: RunPromptRecord[]
  /** Oldest first. */
  runs: AutomationRun[]
}

export interface ListedBrief {
  id: string
  at: string
  cadence: 'daily' | 'weekly'
}

export interface BriefRecord extends ListedBrief {
  /** Markdown. */
  text: string
}
