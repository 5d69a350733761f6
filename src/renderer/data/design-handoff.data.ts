import { useMutation } from '@tanstack/react-query'
import { useTRPCClient } from '../lib/api.ts'
import { desktopBridge } from '../lib/desktop.ts'
import { failureMessage, unwrapIpcError } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'

const FALLBACK = 'The design did not open.'

/** Opens a design result as a project of this device's studio, which keeps one project for each result. */
export function useOpenDesignHandoff() {
  const client = useTRPCClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const opening = useMutation({
    async mutationFn(jobId: string) {
      if (!workspaceSlug) return null
      const studio = desktopBridge()?.studio
      if (!studio) throw new Error('Open Quorvane’s desktop app to see this design in its studio.')
      const source = await client.getInitiativeDesignSource.query({ workspaceSlug, jobId })
      const opened = studio.openHandoff(workspaceSlug, source)
      return (await opened.catch((cause: unknown) => Promise.reject(unwrapIpcError(cause, FALLBACK))))
        .projectId
    },
  })
  return {
    /** The local project's id; null when it didn't open. */
    open: (jobId: string) => opening.mutateAsync(jobId).catch(() => null),
    opening: opening.isPending ? opening.variables : null,
    failure: opening.error && {
      jobId: opening.variables,
      message: failureMessage(opening.error, FALLBACK),
    },
  }
}
