import type { InitiativeBuild } from '../builds/records.ts'
import type {
  CurrentRun,
  EngineOptions,
  MissionLink,
  QueuedMessage,
  Surface,
  Told,
} from '../conversations/records.ts'
import type { LedgerAction, RunPromptRecord } from '../decisions/records.ts'
import type { RunStatus } from '../records.ts'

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
  /** When the founder had the last word, if nothing was to be done upon it. */
  restsSince: string | null
  runningBuilds: number
  /** Those that ended their turn with a question, and that no plan change holds. */
  buildsAwaitingReply: { id: string; title: string }[]
  tasks: TaskProgress | null
  /** Those of the approved plan that the founder does, and can do now. */
  ownTasks: { id: string; title: string }[]
  /** With the Build that awaits the verdict, if one made it. */
  tasksInReview: { id: string; title: string; buildId: string | null }[]
  pendingPrompts: number
  pendingDecisions: number
  lastReply: string | null
  links: MissionLink[]
  /** Newest first. */
  designJobs: { jobId: string; title: string; status: string; summary: string | null }[]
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
export interface MissionRecord extends MissionIdentity, Told {
  run: CurrentRun | null
  contract: {
    target: string
    closeCondition: string | null
    /** The same promises as plans before this one worded them. */
    formerly?: { target: string[]; closeCondition: string[] }
  } | null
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
