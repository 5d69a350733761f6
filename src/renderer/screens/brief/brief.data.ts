import { skipToken, useQuery } from '@tanstack/react-query'
import { loadState } from '../../data/load-state.ts'
import { useTRPC } from '../../lib/api.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

/** The latest brief without an id; null when there is no such brief. */
export function useBrief(id: string | undefined) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const input = workspaceSlug ? { workspaceSlug, ...(id && { id }) } : skipToken
  const brief = useQuery(useTRPC().getBrief.queryOptions(input, { retry: false }))
  return { brief: brief.data ?? null, ...loadState(brief) }
}

export function useBriefs() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const list = useQuery(
    useTRPC().listBriefs.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken, { retry: false }),
  )
  return { briefs: list.data ?? [], ...loadState(list) }
}
