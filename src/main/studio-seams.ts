// The studio's operations are not built yet. Their channels are registered all the same, so that a page that
// asks gets a plain refusal instead of an answer that never comes.
import type { DesktopRunnerOptions, TerminatedEvent } from '@quorvane/native-runtime'
import { BRIDGE, type InvokeChannel } from '@shared/bridge.ts'
import { z } from 'zod'
import type { StudioRuntime } from './runner/runner-connection.ts'
import type { DesktopGate } from './security/gate.ts'
import type { WorkspaceSelector } from './storage/studio-services.ts'

const NOT_BUILT = 'The design studio is not part of this version of Quorvane yet.'

type StudioChannel = Extract<InvokeChannel, `studio:${string}`>

export function registerStudioIpc(
  gate: DesktopGate,
  resolve: (selector: WorkspaceSelector) => unknown,
): StudioRuntime {
  for (const [name, entry] of Object.entries(BRIDGE.studio)) {
    if (entry.kind !== 'invoke') continue
    const scope = (entry.checks as readonly unknown[]).indexOf('scope')
    const accepts = entry.checks.map(() => z.unknown())
    gate.handleDesktopIpc(`studio:${name}` as StudioChannel, accepts as never, (...args: unknown[]) => {
      // Another account's workspace is refused for what it is, whatever the operation.
      if (scope >= 0) resolve({ workspaceSlug: String(args[scope]) })
      throw new Error(NOT_BUILT)
    })
  }
  return { isBusy: () => false, stop: async () => {} }
}

/** Design jobs from the API server end at once, with the reason. */
export function createDesktopStudioJobs({
  sessionToken,
}: {
  sessionToken(): string | null
}): DesktopRunnerOptions['studio'] {
  return async function* (): AsyncGenerator<TerminatedEvent> {
    if (!sessionToken()) throw new Error('Sign in to run design jobs on this Mac.')
    yield { type: 'terminated', outcome: { kind: 'failed', message: NOT_BUILT } }
  }
}
