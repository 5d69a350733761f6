import type { ProjectReads } from './project-reads.ts'
import type { WorkspaceSet } from './records.ts'

export function requireProject(store: ProjectReads, projectId: string): WorkspaceSet {
  const set = store.readSet(projectId)
  if (!set) throw new Error('Workspace project not found')
  return set
}
