import { skipToken, useQuery } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'

/** The setup of one conversation, or of the workspace's intake; read again whenever `revision` changes. */
export function useWorkspaceSetup(conversationId?: string, revision?: unknown, withSetup = false) {
  const workspace = useWorkspace()
  const query = useQuery(
    useTRPC().getWorkspaceSetup.queryOptions(
      workspace
        ? {
            workspaceSlug: workspace.workspaceSlug,
            ...(conversationId && { conversationId }),
            ...(withSetup && { withSetup }),
          }
        : skipToken,
      { retry: false, refetchOnMount: 'always' },
    ),
  )
  const { data, refetch } = query
  const readFor = useRef(revision)
  useEffect(() => {
    if (readFor.current === revision) return
    readFor.current = revision
    void refetch()
  }, [revision, refetch])
  return {
    data: data && !query.error ? { ...data, discussionId: data.conversationId } : null,
    ...loadState(query),
  }
}
