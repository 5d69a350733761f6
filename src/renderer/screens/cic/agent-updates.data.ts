import { skipToken, useQuery } from '@tanstack/react-query'
import { loadState } from '../../data/load-state.ts'
import { useTRPC } from '../../lib/api.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

export function useAgentUpdates() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listAutomations.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken, { retry: false }),
  )
  return { data: read.data, ...loadState(read) }
}
