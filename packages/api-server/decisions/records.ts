import type { ActionKind, OperationExecution, Risk } from '@quorvane/operating-contracts'
import type { JsonObject } from '../records.ts'

export type { Risk }

/** A server of another version may know others. */
export type ActionType = Exclude<ActionKind, 'unknown'> | (string & {})

export type ActionStatus =
  'Pending' | 'Approved' | 'Executed' | 'Failed' | 'Revising' | 'Rejected' | 'Superseded'

/** What came at once of an approved action that reaches outside. */
export interface Dispatch {
  /** "Executed", "Failed", or another one while it isn't known yet. */
  status: ActionStatus
  resultSummary: string | null
  /** Whether the answer got lost. */
  error: boolean
}

/** An action as the queue lists it: it waits until the founder approves exactly this payload. */
export interface ActionRecord {
  kind: 'action'
  id: string
  type: ActionType
  /** SHA-256 over the canonical JSON of the payload. */
  actionHash: string
  payload: JsonObject
  risk: Risk
  missionId: string | null
  missionTitle: string | null
  /** The customer's case that it is about. */
  caseId: string | null
  caseTitle: string | null
  createdAt: string
  /** Of a plan: the earlier ones whose place it took before the founder decided on them. */
  replaces?: string[]
  executionEnabled: boolean
  /** Why an approved proposal could not be started; it waits again. */
  failure: string | null
}

export interface LedgerAction {
  id: string
  kind: ActionType
  payload: JsonObject
  status: ActionStatus
  operationExecution: OperationExecution | null
  createdAt: string
  decidedAt: string | null
  rejectionReason: string | null
  resultSummary: string | null
}

/** A question or a permission that a running turn waits on. */
export interface RunPromptRecord {
  id: string
  runId: string
  kind: 'question' | 'permission'
  toolName: string
  request: { input: JsonObject }
  createdAt: string
  build?: { id: string; title: string }
  missionId?: string
  missionTitle?: string
  /** Where an agent asks that works by itself, as an automation does. */
  room?: { id: string; title: string; route: string }
}

export interface DesignReviewRow {
  kind: 'design'
  id: string
  jobId: string
  missionId: string
  missionTitle: string
  title: string
  artifactId: string
  versionId: string
  contentHash: string
  createdAt: string
}

/** A prompt has a kind of its own, so it travels whole beside the row's tag. */
export interface PromptRow {
  kind: 'prompt'
  prompt: RunPromptRecord
}

export type QueueRow = ActionRecord | PromptRow | DesignReviewRow
