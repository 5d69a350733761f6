import type { StudioAttachment } from '@shared/studio/generation.ts'
import { useCallback, useState } from 'react'
import { joinFiles, takeFiles } from './attachments.ts'

const NONE: StudioAttachment[] = []

/** Files that wait for the next message, and the composer's error line. They belong to one project. */
export function useStagedFiles(projectId: string | null, isLocked: () => boolean) {
  const [state, setState] = useState({ projectId, attachments: NONE, error: null as string | null })
  const current = state.projectId === projectId ? state : { projectId, attachments: NONE, error: null }
  if (current !== state) setState(current)

  const change = useCallback(
    (next: (now: typeof state) => Partial<typeof state>) =>
      setState(now => (now.projectId === projectId ? { ...now, ...next(now) } : now)),
    [projectId],
  )
  const { attachments } = current
  return {
    attachments,
    error: current.error,
    setError: useCallback((error: string | null) => change(() => ({ error })), [change]),
    /** For a reason that has gone; what was said since stays. */
    dropError: useCallback(
      (gone: string) => change(({ error }) => ({ error: error === gone ? null : error })),
      [change],
    ),
    drop: useCallback(
      (gone: readonly StudioAttachment[]) =>
        change(now => ({ attachments: now.attachments.filter(one => !gone.includes(one)) })),
      [change],
    ),
    async add(files: readonly File[]) {
      if (isLocked() || files.length === 0) return
      const { added, problem } = await takeFiles(files, attachments)
      change(now => {
        const joined = joinFiles(now.attachments, added)
        return { attachments: joined.attachments, error: problem ?? joined.problem }
      })
    },
  }
}
