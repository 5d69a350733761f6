import type { ProjectSummary } from '@shared/studio/project.ts'
import { useState } from 'react'

/** What was done to a project, in a few words, and what the founder should read of it, in sentences. */
export interface ProjectNote {
  text?: string
  remarks?: readonly string[]
}

interface Told extends ProjectNote {
  projectId: string | undefined
  turn: string | null
}

/** What is said of one project goes when another one is open or its next turn begins. */
export function useProjectNote(
  project: ProjectSummary | null,
  { busy, requestId: turn }: { busy: boolean; requestId: string | null },
) {
  const [told, setTold] = useState<Told | null>(null)
  const tell = (note: ProjectNote | null, projectId = project?.id) =>
    setTold(note && { ...note, projectId, turn })
  const isOfNow = told?.projectId === project?.id
  // A project that has just opened brings its last turn along.
  if (told && isOfNow && busy && told.turn !== turn) setTold(null)
  return { note: isOfNow ? told : null, tell }
}
