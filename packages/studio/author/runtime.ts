// What the author needs of the native runtime. The studio stands alone, so the desktop hands it these calls.
import type { ChildProcessWithoutNullStreams } from 'node:child_process'
import type { z } from 'zod'

export type AuthorEngine = 'claude' | 'codex' | 'deepseek'

export type AuthorEnvironment = Record<string, string | undefined>

/** A tool of the studio's own that the author can call. */
export interface HostTool {
  name: string
  /** Read by the author. */
  description: string
  /** JSON schema of an object; every tool checks its input whatever this says. */
  inputSchema: Record<string, unknown>
  readOnly: boolean
  /** A record with `content` blocks goes back as it is, anything else as text; a thrown error as the tool's error. */
  invoke(input: unknown): Promise<unknown>
}

export interface AuthorSandbox {
  /** Of Codex itself. */
  settings: Record<string, string>
  /** Each place with "read" or "deny". */
  filesystem: Record<string, string>
}

export interface AuthorToolServer {
  url: string
  token: string
  close(): Promise<void>
}

export interface AuthorRuntime {
  /** The environment of every agent tool; holds no secret of this machine. */
  safeEnvironment(): AuthorEnvironment
  /** What the engine's provider needs on top; wins over everything else. */
  providerEnvironment(engine: AuthorEngine): Promise<AuthorEnvironment>
  /** The same without the founder's key, which the tool's own model could read there. */
  withholdKey(
    provided: AuthorEnvironment,
  ): Promise<{ environment: AuthorEnvironment; close(): Promise<void> }>
  /** Answers the tool's executable, or fails with a sentence for the founder. */
  assertNativeRuntimeReady(engine: AuthorEngine, environment: AuthorEnvironment): Promise<{ cli: string }>
  /** What Codex and its commands see of the disk besides the working tree: programs alone, where that can be had. */
  codexSandbox(cli: string, environment: AuthorEnvironment, workspaceRoot: string): Promise<AuthorSandbox>
  /** Starts the processes of one run, and ends whatever is left of them. */
  turnProcesses(): {
    start(
      command: string,
      args: readonly string[],
      options: { cwd: string; env: AuthorEnvironment },
    ): ChildProcessWithoutNullStreams
    end(): Promise<void>
  }
  createNativePlannerMcpServer(tools: readonly HostTool[]): Promise<AuthorToolServer>
  /** How full the tool's context may grow before it compacts it, and how large it is at all. */
  NATIVE_COMPACT_WINDOW_TOKENS: number
  CODEX_CONTEXT_WINDOW_TOKENS: number
}

/** A registered folder of the founder's code. */
export interface RepositoryRow {
  id: string
  fullName: string
  localPath: string
}

interface RepositoryContext {
  workspaceId: string
  ownerId: string
  repositories: readonly RepositoryRow[]
}

export interface RepositoryTool {
  name: string
  description: string
  argsShape: z.ZodRawShape
  // biome-ignore lint/suspicious/noExplicitAny: each tool's arguments are what its own shape has parsed.
  handler(args: any, context: RepositoryContext): Promise<unknown>
}

/** How agents read the founder's code. */
export interface RepositoryRuntime {
  listRepositories: RepositoryTool
  listRepositoryFiles: RepositoryTool
  readRepositoryFile: RepositoryTool
  searchRepository: RepositoryTool
  /** The named row, or something else that says why there is none. */
  resolveRepo(context: Pick<RepositoryContext, 'repositories'>, name?: string): unknown
  isRepoRow(value: unknown): value is RepositoryRow
  /** The git repositories in the folder; the label is none when it is one itself. */
  gitRootsOf(localPath: string): Promise<{ root: string; label: string | undefined }[]>
  /** Reads with git, without what the repository's own settings would start; fails when git does. */
  git(root: string, args: string[]): Promise<string>
}
