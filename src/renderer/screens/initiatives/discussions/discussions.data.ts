import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { loadState } from '../../../data/load-state.ts'
import { useRefresh } from '../../../data/refresh.ts'
import { useRequest } from '../../../data/request.ts'
import { type ApiInputs, useTRPC } from '../../../lib/api.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'

/** One page; without a cursor the newest. */
export function useWorkspaceDiscussions({ archived, cursor }: { archived: boolean; cursor: string | null }) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const page = useQuery(
    useTRPC().listWorkspaceDiscussions.queryOptions(
      workspaceSlug ? { workspaceSlug, archived, limit: 25, ...(cursor && { cursor }) } : skipToken,
      { retry: false },
    ),
  )
  return { items: page.data?.items ?? [], nextCursor: page.data?.nextCursor ?? null, ...loadState(page) }
}

type Without<Input> = Omit<Input, 'workspaceSlug'>

export function useWorkspaceDiscussionActions() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const lists = [trpc.listWorkspaceDiscussions.pathFilter(), trpc.listMissionBoard.pathFilter()]
  const starting = useMutation(
    trpc.startWorkspaceDiscussion.mutationOptions({ onSuccess: () => refresh(...lists) }),
  )
  const startOnce = useRequest(starting.mutateAsync)
  const updating = useMutation(
    trpc.updateWorkspaceDiscussion.mutationOptions({
      onSuccess: (_, { sessionId }) => refresh(trpc.getMission.queryFilter({ sessionId }), ...lists),
    }),
  )
  const busy = starting.isPending || updating.isPending
  function requireFree(): string {
    if (!workspaceSlug || busy) throw new Error('Wait for the current discussion action.')
    return workspaceSlug
  }
  return {
    busy,
    start: async (input: Omit<ApiInputs['startWorkspaceDiscussion'], 'workspaceSlug' | 'requestId'>) =>
      startOnce({ ...input, workspaceSlug: requireFree() }),
    update: async (input: Without<ApiInputs['updateWorkspaceDiscussion']>) =>
      updating.mutateAsync({ ...input, workspaceSlug: requireFree() }),
  }
}
