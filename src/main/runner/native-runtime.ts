import type {
  codexSandbox,
  createDesignJobApi,
  DeepSeekKeyReader,
  DesktopRunner,
  DesktopRunnerOptions,
  EngineName,
  previousHandoffSchema,
  RuntimeProbe,
  readProductSource,
} from '@quorvane/native-runtime'
import type { AuthorRuntime, RepositoryRuntime } from '@quorvane/studio'

/** What the main process uses of the runtime that does the device's work. */
export interface NativeRuntime extends AuthorRuntime, RepositoryRuntime {
  codexSandbox: typeof codexSandbox
  setDeepSeekKeyReader(reader: DeepSeekKeyReader): void
  withDeepSeekAccount<T>(accountId: string | null, run: () => T): T
  startDesktopRunner(options: DesktopRunnerOptions): DesktopRunner
  /** Why agents may not work in a folder of the founder's; none when they may. */
  privateFolderNotice(folder: string, privateFolders: readonly string[], own?: string): Promise<string | null>
  staleFolderNotice(workspaceRoot: string, workingDirectory?: string): Promise<string | null> | string | null
  runFilesystemOperation(
    workspaceRoot: string,
    workspaceId: string,
    operation: string,
    payload: unknown,
  ): Promise<unknown>
  probeNativeRuntime(engine: EngineName): Promise<RuntimeProbe>
  createDesignJobApi: typeof createDesignJobApi
  previousHandoffSchema: typeof previousHandoffSchema
  readProductSource: typeof readProductSource
}
