export {
  createDesignJobApi,
  type DesignDelivery,
  type DesignJobContext,
  type PreviousHandoff,
  previousHandoffSchema,
} from './design-job.ts'
export { codexSandbox } from './engines/codex/sandbox.ts'
export { listCommands } from './engines/commands.ts'
export { CODEX_CONTEXT_WINDOW_TOKENS, NATIVE_COMPACT_WINDOW_TOKENS } from './engines/context-windows.ts'
export type * from './engines/engine.ts'
export { turnProcesses } from './engines/processes.ts'
export { startTurn } from './engines/start-turn.ts'
export { type Environment, safeEnvironment } from './environment.ts'
export { runFilesystemOperation } from './filesystem.ts'
export { privateFolderNotice } from './private-folders.ts'
export { assertNativeRuntimeReady, probeNativeRuntime } from './probe.ts'
export { providerEnvironment, setDeepSeekKeyReader, withDeepSeekAccount } from './provider.ts'
export { git } from './repositories/git.ts'
export { readProductSource } from './repositories/product-source.ts'
export {
  type GitRoot,
  gitRootsOf,
  isRepoRow,
  type RepoRow,
  resolveRepo,
} from './repositories/repositories.ts'
export {
  listRepositories,
  listRepositoryFiles,
  type RepositoryTool,
  readRepositoryFile,
  searchRepository,
} from './repositories/repository-tools.ts'
export { startDesktopRunner } from './runner.ts'
export type * from './runtime.ts'
export { staleFolderNotice } from './stale-folder.ts'
export { withholdKey } from './tools/key-relay.ts'
export { createNativePlannerMcpServer, type ToolServer } from './tools/tool-server.ts'
