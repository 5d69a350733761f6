import { skipToken, useQuery } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'

/** The network accounts of the company, and those to which it publishes. */
export function useSocialAccounts() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listSocialAccounts.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken),
  )
  return { state: read.data, ...loadState(read) }
}

export function useSocialPost(postId: string | null) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getSocialPost.queryOptions(workspaceSlug && postId ? { workspaceSlug, postId } : skipToken, {
      retry: false,
    }),
  )
  return { post: read.data, ...loadState(read) }
}
