/*
 * Reads one handoff of the current workspace by its id. Until both the workspace and the id are
 * there, `skipToken` keeps the request from being sent.
 */
import { skipToken, useQuery } from '@tanstack/react-query'
import { loadState } from '../../../data/load-state.ts'
import { useTRPC } from '../../../lib/api.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'

/** The brief that a discussion handed over. */
export function useDiscussionHandoff(id: string | null) {
  const workspace = useWorkspace()
  const read = useQuery(
    useTRPC().getDiscussionHandoff.queryOptions(
      workspace && id ? { workspaceSlug: workspace.workspaceSlug, handoffArtifactId: id } : skipToken,
      { retry: false },
    ),
  )
  const { loading, ...state } = loadState(read)
  // Without an id there is nothing to wait for, so loading stays false.
  return { data: read.data ?? null, loading: Boolean(id) && loading, ...state }
}
