import type {
  AuthorEnvironment,
  AuthorRuntime,
  AuthorSandbox,
  AuthorToolServer,
  HostTool,
} from '../runtime.ts'

/** Holds the tool server's bearer token in the tool's environment: everyone here can read a command line. */
export const MCP_TOKEN_ENV = 'QUORVANE_NATIVE_PLANNER_MCP_TOKEN'

export interface NativeCommand {
  args: string[]
  env: AuthorEnvironment
  /** Written to standard input. */
  input: string
}

export interface CommandRequest {
  modelId: string
  reasoningEffort?: string | undefined
  workspaceRoot: string
  /** The tool's session to go on with. */
  sessionId?: string | undefined
  prompt: string
  /** In place of the craft guidance, for a run that is no design turn. */
  guidance?: string | undefined
  attended: boolean
  /** The author may hand areas of a code import to sub-agents. */
  fanOut: boolean
  server: Pick<AuthorToolServer, 'url' | 'token'>
  tools: readonly HostTool[]
  /** For Codex, whose author has a shell. */
  sandbox?: AuthorSandbox | undefined
  runtime: Pick<
    AuthorRuntime,
    'safeEnvironment' | 'NATIVE_COMPACT_WINDOW_TOKENS' | 'CODEX_CONTEXT_WINDOW_TOKENS'
  >
}

/** What both tools' command lines are made of. */
export interface ResolvedRequest extends CommandRequest {
  cliModel: string
  effort: string
  guidance: string
  env: AuthorEnvironment
}
