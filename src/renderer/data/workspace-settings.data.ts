import { skipToken, useQuery } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'

/** What the founder set for the active workspace. */
export function useWorkspaceSettings() {
  const workspace = useWorkspace()
  const settings = useQuery(
    useTRPC().getWorkspace.queryOptions(workspace ? { slug: workspace.workspaceSlug } : skipToken),
  )
  return { data: settings.data ?? null, ...loadState(settings) }
}
