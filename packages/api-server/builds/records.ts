import type { QueuedMessage, Told } from '../conversations/records.ts'
import type { RunPromptRecord } from '../decisions/records.ts'
import type { Engine, RunStatus } from '../records.ts'

export type BuildStatus =
  /** Not begun: it waits for other tasks or for the founder's decision. */
  | 'WAITING'
  | 'BUILDING'
  | 'AWAITING_INPUT'
  | 'READY_FOR_REVIEW'
  | 'STOPPED'
  | 'FAILED'
  /** The founder is done with it. */
  | 'COMPLETED'
  /** It ended unfinished, with its initiative or its task. */
  | 'CANCELLED'

export interface BuildSessionSummary {
  id: string
  title: string
  workingDirectory: string | null
  engine: Engine
  status: BuildStatus
  /** Why its latest turn failed. */
  failure?: string | null
  updatedAt: string
  initiative: { id: string; title: string } | null
}

/** One line of what an agent does in the current turn. */
export interface AgentLine {
  at: string
  kind: 'say' | 'edit' | 'run' | 'spawn' | 'done' | 'fail'
  text: string
}

export interface BuildAgent {
  id: string
  name: string
  role: 'lead' | 'subagent'
  spawnedBy?: string
  running: boolean
  steps: number
  /** Oldest first. */
  lines: AgentLine[]
}

/** A Build as its initiative's record carries it. */
export interface InitiativeBuild {
  id: string
  title: string
  status: BuildStatus
  runStatus: RunStatus | null
  /** Waits for the founder's decision on a plan change. */
  held: boolean
  /** Titles of its tasks that are blocked. */
  blocked: string[]
  /** Titles of the tasks that must be finished before it begins. */
  waitsFor?: string[]
  done: number
  total: number
  currentTask: string | null
  latestReply: string | null
  agents: BuildAgent[]
}

export interface WorkingDiff {
  /** The working folder's uncommitted changes as unified-diff text, or empty. */
  diff: string
  /** How much of its beginning and end the reader has, when `diff` is only what stands between them now. */
  diffKept?: 'all' | { start: number; end: number }
}

export interface BuildSessionRecord extends BuildSessionSummary, Told, WorkingDiff {
  objective: string
  runStatus: RunStatus | null
  runFailure: {
    message: string
    at: string | null
    /** Its working folder is not on the device any more. */
    needsFolder?: boolean
  } | null
  /** Titles of the tasks that must be finished before it begins. */
  waitsFor?: string[]
  engineOptions: { model: string | null; effort: string | null }
  design: { id: string; title: string } | null
  pendingPrompts: RunPromptRecord[]
  queued: QueuedMessage[]
  activity: BuildAgent[]
}
