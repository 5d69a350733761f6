// The part of Codex's app-server protocol that we use. `codex app-server generate-ts --out FOLDER` writes all of it.

export type UserInput =
  | { type: 'text'; text: string; text_elements: [] }
  | { type: 'localImage'; path: string }
  | { type: 'skill'; name: string; path: string }

export type ThreadItem = { id: string } & (
  | { type: 'agentMessage'; text: string; questions?: LaterQuestion[] | null }
  | { type: 'reasoning'; summary: string[]; content: string[] }
  | {
      type: 'commandExecution'
      command: string
      cwd: string
      status: string
      aggregatedOutput: string | null
      exitCode: number | null
    }
  | { type: 'fileChange'; changes: FileChange[]; status: string }
  | {
      type: 'mcpToolCall'
      server: string
      tool: string
      arguments: unknown
      status: string
      result: { content: unknown } | null
      error: { message: string } | null
    }
  | { type: 'subAgentActivity'; kind: string; agentThreadId: string; agentPath: string }
  | { type: 'webSearch'; query?: string }
  | { type: 'contextCompaction' }
  | { type: 'userMessage'; clientId: string | null }
)

/** Asked while the agent goes on; the answer reaches it as a message. */
export interface LaterQuestion {
  title: string
  options: string[] | null
}

export interface FileChange {
  path: string
  kind: { type: string }
  diff: string
}

export interface RateLimits {
  primary: RateLimitWindow | null
  secondary: RateLimitWindow | null
}

export interface RateLimitWindow {
  usedPercent: number
  windowDurationMins: number | null
  /** Seconds. */
  resetsAt: number | null
}

export interface Tokens {
  totalTokens: number
  inputTokens: number
  cachedInputTokens: number
  outputTokens: number
}

export interface TurnError {
  message: string
  codexErrorInfo: string | Record<string, { httpStatusCode?: number | null } | undefined> | null
}

/** What the app server tells, by method. */
export interface Notifications {
  'item/started': { threadId: string; item: ThreadItem }
  'item/completed': { threadId: string; item: ThreadItem }
  'item/agentMessage/delta': { threadId: string; itemId: string; delta: string }
  'item/reasoning/summaryTextDelta': { threadId: string; itemId: string; delta: string }
  'thread/tokenUsage/updated': {
    threadId: string
    tokenUsage: { last: Tokens; modelContextWindow: number | null }
  }
  'account/rateLimits/updated': { rateLimits: RateLimits }
  'turn/started': { threadId: string; turn: { id: string } }
  'turn/completed': { threadId: string; turn: { id: string; status: string; error: TurnError | null } }
  error: { threadId: string; error: TurnError; willRetry: boolean }
}

/** What the app server asks of us, by method. */
export interface Requests {
  'item/commandExecution/requestApproval': {
    itemId: string
    approvalId?: string | null
    kind: 'command' | 'humanCommand' | 'writeStdin'
    command?: string | null
    /** Where it runs. */
    cwd?: string | null
    reason?: string | null
  }
  'item/fileChange/requestApproval': { itemId: string; reason?: string | null }
  'item/tool/requestUserInput': {
    itemId: string
    questions: {
      id: string
      header: string
      question: string
      options: { label: string; description: string }[] | null
    }[]
  }
}

export type Tell<Table> = { [method in keyof Table]: { method: method; params: Table[method] } }[keyof Table]
