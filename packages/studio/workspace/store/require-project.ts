import type { WorkspaceSet } from './records.ts'
import type { WorkspaceStore } from './workspace-store.ts'

export function requireProject(store: WorkspaceStore, projectId: string): WorkspaceSet {
  const set = store.readSet(projectId)
  if (!set) throw new Error('Workspace project not found')
  return set
}
