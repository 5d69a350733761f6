import type { WorkspaceSet } from './records.ts'

/** What the parts of the store ask of it: where a project's files lie, and its own record. */
export interface ProjectReads {
  readonly root: string
  setPath(setId: string, ...segments: string[]): string
  linkSafePath(setId: string, folder: string, ...segments: string[]): string
  checkpointPath(setId: string, ...segments: string[]): string
  conversationPath(setId: string): string
  readSet(setId: string): WorkspaceSet | undefined
  requireSet(setId: string): WorkspaceSet
}
