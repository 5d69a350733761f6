import type {
  DeepSeekKeyReader,
  DesktopRunner,
  DesktopRunnerOptions,
  EngineName,
  RuntimeProbe,
} from '@quorvane/native-runtime'

/** What the main process uses of the runtime that does the device's work. */
export interface NativeRuntime {
  setDeepSeekKeyReader(reader: DeepSeekKeyReader): void
  startDesktopRunner(options: DesktopRunnerOptions): DesktopRunner
  staleFolderNotice(workspaceRoot: string, workingDirectory?: string): Promise<string | null> | string | null
  runFilesystemOperation(
    workspaceRoot: string,
    workspaceId: string,
    operation: string,
    payload: unknown,
  ): Promise<unknown>
  probeNativeRuntime(engine: EngineName): Promise<RuntimeProbe>
}
