import type { WorkspaceIdentity } from './studio-services.ts'

/** Builds the studio of one workspace. */
export const buildWorkspaceStudio = (workspace: WorkspaceIdentity) => workspace
