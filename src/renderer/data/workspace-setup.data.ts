import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'
import { useRefresh } from './refresh.ts'
import { useRequest } from './request.ts'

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
  const state = loadState(query)
  return {
    data: data && !query.error ? { ...data, discussionId: data.conversationId } : null,
    ...state,
    // That there is none may be from before it was started.
    loading: state.loading || (data === null && query.isFetching),
  }
}

type SetupBuild = Omit<ApiInputs['startWorkspaceSetupBuild'], 'workspaceSlug' | 'requestId'>

/** Starts the Builds of setup briefs, one at a time; an answer that nobody waits for any more is an error. */
export function useWorkspaceSetupActions() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const current = useRef<string | undefined>(undefined)
  useEffect(() => {
    current.current = workspaceSlug
    return () => {
      current.current = undefined
    }
  }, [workspaceSlug])
  const underWay = useRef(false)
  const start = useMutation(trpc.startWorkspaceSetupBuild.mutationOptions())
  const startOnce = useRequest(start.mutateAsync)
  return {
    busy: start.isPending,
    async startBuild(input: SetupBuild) {
      if (!workspaceSlug || underWay.current) throw new Error('Wait for the current setup action.')
      underWay.current = true
      try {
        const answer = await startOnce({ ...input, workspaceSlug })
        refresh(trpc.getWorkspaceSetup.pathFilter())
        if (current.current !== workspaceSlug) throw new Error('Workspace changed while setup was saving.')
        return answer
      } finally {
        underWay.current = false
      }
    },
  }
}
