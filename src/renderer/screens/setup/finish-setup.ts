import { useState } from 'react'
import { useWorkspaceActions } from '../../data/workspaces.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

/** Ends the workspace's setup, which opens the rest of the application. */
export function useFinishSetup() {
  const workspace = useWorkspace()
  const { finishSetup, finishingSetup } = useWorkspaceActions()
  const [error, setError] = useState<string | null>(null)
  return {
    finishing: finishingSetup,
    error,
    /** Says whether it worked. Without words, what an agent wrote down of the company stands. */
    async finish(profile?: string): Promise<boolean> {
      if (!workspace || finishingSetup) return false
      setError(null)
      try {
        await finishSetup(workspace.workspaceSlug, profile)
        return true
      } catch (cause) {
        setError(failureMessage(cause, 'Setup could not be saved. Try again.'))
        return false
      }
    },
  }
}
