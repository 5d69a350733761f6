import { useState } from 'react'
import { useSourcesDraft } from '../../data/sources-draft.ts'
import { useWorkspaceActions } from '../../data/workspaces.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

/** Ends the workspace's setup, which opens the rest of the application. Folders that were added on the way are kept. */
export function useFinishSetup() {
  const workspace = useWorkspace()
  const { finishSetup, finishingSetup } = useWorkspaceActions()
  const sources = useSourcesDraft()
  const [error, setError] = useState<string | null>(null)
  return {
    finishing: finishingSetup,
    error,
    /** Says whether it worked. Without words, what an agent wrote down of the company stands. */
    async finish(profile?: string): Promise<boolean> {
      if (!workspace || finishingSetup) return false
      setError(null)
      const { folders, ...forIntake } = sources.value ?? {}
      try {
        await finishSetup(workspace.workspaceSlug, profile, folders)
        // They are the workspace's now; the website waits for an agent that is asked later.
        if (folders) sources.write(forIntake)
        return true
      } catch (cause) {
        setError(failureMessage(cause, 'Setup could not be saved. Try again.'))
        return false
      }
    },
  }
}
