import type { InitiativeDesignScreen } from '@quorvane/api-server'
import { skipToken, useQuery } from '@tanstack/react-query'
import { loadState } from '../../../data/load-state.ts'
import { useTRPC } from '../../../lib/api.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'

const NO_SCREENS: InitiativeDesignScreen[] = []

/** The pictures of one result. They never change, and they are large: read once, and only while looked at. */
export function useInitiativeDesignScreens(jobId: string, enabled = true) {
  const workspace = useWorkspace()
  const read = useQuery(
    useTRPC().getInitiativeDesignScreens.queryOptions(
      workspace ? { workspaceSlug: workspace.workspaceSlug, jobId } : skipToken,
      { enabled, staleTime: Number.POSITIVE_INFINITY, gcTime: 5 * 60_000, retry: false },
    ),
  )
  const { loading, ...state } = loadState(read)
  return { screens: read.data ?? NO_SCREENS, loading: enabled && loading, ...state }
}
