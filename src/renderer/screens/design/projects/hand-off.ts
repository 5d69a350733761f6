// Which project of this machine holds an initiative's design, and whether it has moved on since.
import type { WorkspaceDesign } from '@quorvane/api-server'
import type { ProjectSummary } from '@shared/studio/project.ts'

export type HandedOff = Pick<WorkspaceDesign, 'projectId' | 'checkpoint'>

/** The project that the design was made in, or a copy that was opened from it. */
export const holds = (
  { id, handoff }: Pick<ProjectSummary, 'id' | 'handoff'>,
  { projectId, checkpoint }: HandedOff,
) => id === projectId || (handoff?.projectId === projectId && handoff.checkpoint === checkpoint)

/** A copy begins with the design as its first version. An older version made current again corrects nothing. */
export const isChangedSince = (project: ProjectSummary, design: HandedOff) =>
  holds(project, design) &&
  (project.headCheckpoint ?? 0) > (project.id === design.projectId ? design.checkpoint : 1)
