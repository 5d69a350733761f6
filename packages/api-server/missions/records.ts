import type { InitiativeBuild } from '../builds/records.ts'
import type { LedgerAction, RunPromptRecord } from '../decisions/records.ts'
import type { JsonObject, RunStatus } from '../records.ts'

export type MissionStage =
  | 'Discovering'
  | 'Proposed'
  | 'Approved'
  | 'Reopened'
  | 'Executing'
  | 'Verifying'
  | 'RollingOut'
  | 'Resolved'
  | 'Abandoned'

/** Where a conversation belongs; an initiative has none. */
export type Surface = 'company_setup' | 'company_discussion' | 'growth'

export interface MissionLink {
  /** The linked record's id. */
  ref: string
  kind: string
  title: string | null
  metadata: JsonObject
}

export interface TaskProgress {
  total: number
  done: number
  waiting: number
  blocked: number
}

interface MissionIdentity {
  id: string
  title: string | null
  objective: string
  outcome: string | null
  stage: MissionStage
  createdAt: string
  updatedAt: string
}

/** A row of the board. */
export interface MissionSummary extends MissionIdentity {
  summary: string | null
  surface: Surface | null
  intakeCompletedAt: string | null
  latestRun: { status: RunStatus; errorMessage: string | null } | null
  runningBuilds: number
  tasks: TaskProgress | null
  pendingPrompts: number
  pendingDecisions: number
  lastReply: string | null
  links: MissionLink[]
}

export interface MissionEvent {
  id: string
  /** verdict, approval, tool_call, thinking, error, agent_note, agent_spawn and others. */
  type: string
  title: string
  description: string | null
  createdAt: string
  toolName: string | null
  /** artifact, build, closing_review, automation or observation. */
  resourceType: string | null
  resourceId: string | null
  metadata: JsonObject
}

export interface AttachmentDetail {
  id: string
  title: string
  mimeType: string
}

export interface MissionMessage {
  id: string
  /** "User" without a `userId` is the system's own message. */
  role: 'User' | 'Agent'
  userId: string | null
  content: string
  createdAt: string
  updatedAt: string
  mediaIds: string[]
  attachmentDetails: AttachmentDetail[]
  receipt: { runId: string; entryCount: number } | null
}

export interface QueuedMessage {
  id: string
  content: string
  createdAt: string
}

export interface CurrentRun {
  id: string
  status: RunStatus
  errorMessage: string | null
  finishedAt: string | null
  capabilities: { model: string | null }
}

export interface EngineOptions {
  model: string | null
  effort: string | null
  surface: Surface | null
  intakeCompletedAt: string | null
  workingDirectory: string | null
  buildWorkingDirectory: string | null
}

export interface ClosingReview {
  artifactId: string
  summary: string
  answers: { question: string; status: string; evidence: string }[]
  founderSteps: string[]
}

export interface SetupItem {
  id: string
  kind: 'automation' | 'observation'
  name: string
  enabled?: boolean
  status?: string
}

/** One conversation read whole: an initiative, a discussion or the setup intake. */
export interface MissionRecord extends MissionIdentity {
  events: MissionEvent[]
  messages: MissionMessage[]
  run: CurrentRun | null
  contract: { target: string; closeCondition: string | null } | null
  contractApprovedAt: string | null
  nonGoals: string[]
  decisions: LedgerAction[]
  artifacts: { id: string; title: string }[]
  /** Newest first. */
  links: MissionLink[]
  pendingActionCount: number
  pendingPrompts: RunPromptRecord[]
  queued: QueuedMessage[]
  builds: InitiativeBuild[]
  setup: SetupItem[]
  closingReview: ClosingReview | null
  engineOptions: EngineOptions
}

export type Verdict = 'met' | 'not_met' | 'inconclusive'
