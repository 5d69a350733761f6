import type { StudioAttachment } from '@shared/studio/generation.ts'
import { useCallback, useState } from 'react'
import { joinFiles, takeFiles } from './attachments.ts'
import { useHeldFiles } from './held-files.ts'

/** Files that wait for the next message, and the composer's error line. They belong to one project. */
export function useStagedFiles(projectId: string | null, isLocked: () => boolean) {
  const [attachments, change] = useHeldFiles<StudioAttachment>(`message ${projectId}`)
  const [state, setState] = useState({ projectId, error: null as string | null })
  const current = state.projectId === projectId ? state : { projectId, error: null }
  if (current !== state) setState(current)

  const setError = useCallback(
    (error: string | null) => setState(now => (now.projectId === projectId ? { projectId, error } : now)),
    [projectId],
  )
  return {
    attachments,
    error: current.error,
    setError,
    /** For a reason that has gone; what was said since stays. */
    dropError: useCallback(
      (gone: string) => setState(now => (now.error === gone ? { ...now, error: null } : now)),
      [],
    ),
    drop: useCallback(
      (gone: readonly StudioAttachment[]) => change(now => now.filter(one => !gone.includes(one))),
      [change],
    ),
    async add(files: readonly File[]) {
      if (isLocked() || files.length === 0) return
      const taken = await takeFiles(files, attachments)
      let { problem } = taken
      change(now => {
        const joined = joinFiles(now, taken.added)
        problem ??= joined.problem
        return joined.attachments
      })
      setError(problem)
    },
  }
}
