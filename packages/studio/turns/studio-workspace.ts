import type { StudioHost } from '../preview/preview.ts'
import { redactedFailure } from '../redaction/redact.ts'
import type { ThemeAuthority } from '../theme/authority.ts'
import type { ActiveTheme } from '../theme/metadata.ts'
import type { ThemeRuntime } from '../theme/runtime.ts'
import type { StudioStore } from '../theme/studio-store.ts'
import { codeOf } from '../workspace/files/durable.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'

/** The studio of one workspace, as its operations find it. */
export interface StudioWorkspace {
  readonly workspaceSlug: string
  /** False once the account signed out or lost the workspace; nothing may leave the studio then. */
  isCurrent(): boolean
  workspaceStore: WorkspaceStore
  studioStore: StudioStore
  themeAuthority: ThemeAuthority
  compileTheme(active: ActiveTheme): ThemeRuntime
  host: StudioHost
}

/** For an operation that can only answer no: a full disk is another matter than a refusal. */
export function raiseSystemFailure(failure: unknown): void {
  if (codeOf(failure)) throw new Error(redactedFailure(failure), { cause: failure })
}

export const refused = (failure: unknown) => ({ ok: false as const, error: redactedFailure(failure) })
