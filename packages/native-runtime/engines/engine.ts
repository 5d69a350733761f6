// The one vocabulary in which agent tools and the rest of Quorvane speak. Each tool has an adapter that turns its own
// events and requests into these; nothing else knows a command line.
import type { PromptAnswer } from '@quorvane/api-server'

export type EngineName = 'claude' | 'codex' | 'deepseek'

/** What one turn of an agent is given. */
export interface AgentTurn {
  engine: EngineName
  model: string
  /** None leaves the choice to the tool. */
  effort: string | null
  /** How full its context grows before the tool compacts it, where the founder chose that. */
  compactAt?: number | null
  /** Where the tool runs; it changes files only below this folder, and only with `mayEdit`. */
  folder: string
  mayEdit: boolean
  /** Folders outside `folder` that it may read without asking, such as the conversation's attachments. */
  readable?: string[]
  /** A website whose pages it may open without asking. */
  website?: string | null | undefined
  /** Data of Quorvane that stays closed, even where it lies in `folder`. */
  privateFolders?: readonly string[]
  /** Who the agent is and what it may decide; goes before the tool's own instructions for the turn. */
  instructions: string
  message: AgentMessage
  /** The tool's own session to go on with; none starts afresh. */
  resume: string | null
  tools: HostTool[]
}

export interface AgentMessage {
  /** A UUID that comes back in `taken`. */
  id?: string
  text: string
  /** The founder chose one of the tool's commands: the text is "/", its name and its arguments. */
  isCommand?: true
  /** It only tells how things went on since: an agent with nothing to add says nothing. */
  isNews?: boolean
  /** Files on this device that the message brings along. */
  attachments: { path: string; mediaType: string; name: string }[]
}

/** A tool of Quorvane's own that the agent can use. */
export interface HostTool {
  name: string
  description: string
  /** JSON schema of an object. */
  inputSchema: Record<string, unknown>
  readOnly: boolean
  /** A record with `content` blocks goes back as it is, anything else as text; a thrown error as the tool's error. */
  invoke(input: unknown, signal: AbortSignal): Promise<unknown>
}

export type AgentEvent =
  /** First of every turn: the session that the next turn resumes. */
  | { kind: 'session'; session: string; model: string }
  /** Texts grow: the same id comes again with the whole text so far. */
  | { kind: 'text'; id: string; agent: string | null; text: string }
  | { kind: 'thinking'; id: string; agent: string | null; text: string }
  /** `tool` names its maker: "claude/Bash", "codex/shell", "quorvane/propose_action". */
  | { kind: 'tool-call'; id: string; agent: string | null; tool: string; input: unknown }
  | { kind: 'tool-result'; id: string; output: unknown; isError: boolean }
  /** A helper of the agent; `agent` on other events names it, none is the lead. */
  | { kind: 'sub-agent'; id: string; name: string; spawnedBy: string | null; running: boolean }
  | { kind: 'usage'; tokens: TokenUsage; context: { used: number; window: number } | null }
  /** What the founder's plan with the tool's maker still allows. */
  | { kind: 'plan-limits'; windows: { label: string; usedPercent: number; resetsAt: string | null }[] }
  | { kind: 'compacted' }
  /** The model reads a message that was added while it worked; what it says next answers it. */
  | { kind: 'taken'; id: string }

export interface TokenUsage {
  input: number
  cached: number
  output: number
}

export type AgentEnd =
  | { kind: 'completed' }
  | { kind: 'stopped' }
  /** A sentence for the founder that says what to do, and until when it holds where that is known. */
  | { kind: 'failed'; message: string; reason: FailureReason; until?: string }

export type FailureReason =
  | 'missing'
  | 'signed-out'
  | 'outdated'
  | 'limit-reached'
  | 'offline'
  | 'folder-gone'
  | 'model-unavailable'
  /** The session to resume is no longer there; the caller starts afresh. */
  | 'session-gone'
  | 'other'

export interface AgentPrompt {
  id: string
  asks: 'question' | 'permission'
  toolName: string
  /** As the screens read it: `questions` of a question, the tool's arguments of a permission. */
  input: Record<string, unknown>
}

/** What a turn needs of the application while it runs. */
export interface TurnHost {
  onEvent(event: AgentEvent): void
  /** Waits for the founder; rejects when the turn ends first. */
  ask(prompt: AgentPrompt): Promise<PromptAnswer>
  /** What they need not be asked again; the next turns of the conversation bring it along. */
  allowed?: Set<string>
}

export interface RunningTurn {
  ended: Promise<AgentEnd>
  /** Gives the working agent more words, which it reads after its current step; false when it can't any more. */
  steer(message: AgentMessage): Promise<boolean>
  /** Ends the tool and every process it started, in at most 5 s. */
  stop(): Promise<void>
}

export type StartTurn = (turn: AgentTurn, host: TurnHost) => RunningTurn
