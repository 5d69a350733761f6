import type { DesktopRunnerOptions } from '@quorvane/native-runtime'
import type { NativeRuntime } from './native-runtime.ts'

/** Carries out the runner's file operations, each inside the folder that its workspace really has. */
export function createRunnerFilesystem({
  rootForWorkspace,
  runFilesystemOperation,
}: {
  /** Fails for a workspace that isn't the signed-in account's. */
  rootForWorkspace(workspaceId: string): Promise<string>
  runFilesystemOperation: NativeRuntime['runFilesystemOperation']
}): DesktopRunnerOptions['onOperation'] {
  return async (operation, payload, { workspaceId }) =>
    runFilesystemOperation(await rootForWorkspace(workspaceId), workspaceId, operation, payload)
}
