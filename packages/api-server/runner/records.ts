import type { AttachmentDetail } from '../conversations/records.ts'
import type { Engine, JsonObject, RunStatus } from '../records.ts'
import type { GivenToTurn } from '../turns/records.ts'

export interface EngineProbe {
  state: string
  detail: string
}

/** Where agent work can run for the account, and whether each engine is ready there. */
export interface NativeRuntimes {
  availability: 'offline' | 'online'
  /**
   * Without a window the application works for one account at a time, and now that is another: the one that signed in
   * last, or the only one for which it may.
   */
  worksForAnother?: 'last' | 'only'
  executionDevice: { kind: 'cloud' | 'desktop'; name: string } | null
  /** What workspace setup runs on. */
  default: { engine: Engine; model: string } | null
  probes: { [engine in Engine]?: EngineProbe } | null
  claude: boolean
  codex: boolean
  deepseek: boolean
}

export interface UsageWindow {
  label: string
  usedPercent: number
  resetsAt: string | null
}

export interface PlanUsage {
  claude: { windows: UsageWindow[] } | null
  codex: { windows: UsageWindow[] } | null
}

export interface RecentRun {
  id: string
  createdAt: string
  provider: string
  triggerSource: string | null
  status: RunStatus
  exitReason: string | null
  finishedAt: string | null
  error: string | null
  /** As far as the agent tool told. */
  tokens: TokenUse | null
}

export interface TokenUse {
  input: number
  cached: number
  output: number
  /** How much of what the agent can remember is taken. */
  context: { used: number; window: number } | null
}

export interface SessionCommand {
  name: string
  description: string
  argumentHint: string | null
  source: string
}

export interface SessionCommands {
  commands: SessionCommand[]
  /** Why the list could not be read on the device. */
  unavailable: string | null
}

/** Asked of a device and answered once by its `executionId`. */
export type RunnerWork =
  | {
      kind: 'operation'
      executionId: string
      workspaceId: string
      operation: string
      payload: JsonObject
    }
  | {
      kind: 'commands'
      executionId: string
      workspaceId: string
      engine: Engine
      conversation: Pick<TurnRequest, 'sessionId' | 'conversation' | 'workingDirectory'>
    }
  /** Whether its agent tools are ready now. */
  | { kind: 'probes'; executionId: string }
  /** What is to be seen in a film at these seconds. */
  | { kind: 'stills'; executionId: string; mediaId: string; atSeconds: number[] }
  | RunnerOffer

/** Work that waits in the records. The device claims it first, so that one device does it, and once. */
export interface RunnerOffer {
  kind: 'offer'
  /** What it is, for the device's log: the claim brings what there is to do. */
  work: string
  executionId: string
  workspaceSlug: string
}

/** Concerns an execution that the device holds; nothing answers it, and hearing it twice does no harm. */
export type RunnerSignal =
  | { kind: 'cancel'; executionId: string }
  | {
      kind: 'prompt-answer'
      executionId: string
      promptId: string
      answer: PromptAnswer
      /** The founder's message that says no more than this. */
      messageId?: string | null
    }
  /** The founder said more; the device fetches it. */
  | { kind: 'steer'; executionId: string }

/** What a device hears; "connected" opens every connection. */
export type RunnerItem = { kind: 'connected' } | RunnerWork | RunnerSignal

export interface PromptAnswer {
  decision: 'allow' | 'allow_session' | 'deny'
  message?: string
  /** Question text to answer text. */
  answers?: { [question: string]: string }
}

export interface TurnMessage {
  id: string
  /** Quorvane itself tells of decisions and of work that ended. */
  from: 'founder' | 'quorvane'
  content: string
  attachments: AttachmentDetail[]
  /** By the founder's clock, where that was on another day. */
  saidAt?: string
}

export interface TurnRequest extends GivenToTurn {
  workspaceId: string
  workspaceSlug: string
  sessionId: string
  conversation: string
  engine: Engine
  model: string
  effort: string | null
  /** How many tokens the context holds before the tool compacts it; none leaves that to the device. */
  compactAt: number | null
  workingDirectory: string | null
  /** Folders that its agent may read besides. */
  readableFolders?: string[]
  /** The company's own, which its agent may read without asking. */
  website?: string | null
  /** What the founder says in this turn. */
  messages: TurnMessage[]
  /** A command of the agent tool instead of words to the agent. */
  isCommand: boolean
  /** The agent tool's own session to go on with; none starts a new one. */
  resume: string | null
}
