import { useMutation } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { apiErrorMessage } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { answersTo, useRefresh } from './refresh.ts'
import { staleAfter } from './stale-reads.ts'

/** Where what came of an approved action may stand. */
const PLACES = ['action', 'case', 'sales', 'social', 'inbox'] as const

/** What `Unconfirmed` needs to settle an execution whose answer got lost. */
export function useSettlement(executionId: string) {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceId = useWorkspace()?.workspaceId ?? ''
  const { mutate, isPending, error } = useMutation(
    trpc.resolveWorkspaceOperation.mutationOptions({
      onSettled() {
        const reads = PLACES.flatMap(entity => {
          const stale = staleAfter({ entity, id: null, missionId: null })
          return stale === 'everything' ? [] : stale
        })
        refresh(...reads.map(read => answersTo(trpc, read)))
      },
    }),
  )
  return {
    busy: isPending,
    error: error && apiErrorMessage(error),
    onSay: (applied: boolean) => mutate({ workspaceId, executionId, applied }),
  }
}
