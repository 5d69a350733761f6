// What the author needs of the native runtime. The studio stands alone, so the desktop hands it these calls.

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
  /** Answers the tool's executable, or fails with a sentence for the founder. */
  assertNativeRuntimeReady(engine: AuthorEngine, environment: AuthorEnvironment): Promise<{ cli: string }>
  createNativePlannerMcpServer(tools: readonly HostTool[]): Promise<AuthorToolServer>
  /** How full the tool's context may grow before it compacts it, and how large it is at all. */
  NATIVE_COMPACT_WINDOW_TOKENS: number
  CODEX_CONTEXT_WINDOW_TOKENS: number
}
