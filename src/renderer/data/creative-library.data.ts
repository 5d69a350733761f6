import { skipToken, useQuery } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'

/** The images and videos of the company. */
export function useCreativeLibrary() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listCreativeLibrary.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken),
  )
  return { assets: read.data?.assets ?? [], ...loadState(read) }
}
