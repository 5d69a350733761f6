import type { WorkItem } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { apiErrorMessage } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'
import { useRefresh } from './refresh.ts'

const NO_RECORDS: WorkItem[] = []

/** Opportunities, tasks and goals of the workspace, archived ones included. */
export function useWorkItems() {
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const { data, isPending, error, refetch } = useQuery(
    useTRPC().listWorkItems.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken, { retry: false }),
  )
  return { records: data ?? NO_RECORDS, workspaceSlug, isPending, error, refetch }
}

/** One work item; null once it is known that the workspace has no such item. */
export function useWorkItem(recordId: string | null | undefined) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getWorkItem.queryOptions(workspaceSlug && recordId ? { workspaceSlug, recordId } : skipToken, {
      retry: false,
    }),
  )
  return { record: read.data, ...loadState(read) }
}

export function useWorkActions() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const save = useMutation(
    trpc.saveWorkItem.mutationOptions({
      onSuccess: ({ id, document }) =>
        refresh(
          trpc.listWorkItems.queryFilter({ workspaceSlug }),
          trpc.getWorkItem.queryFilter({ workspaceSlug, recordId: id }),
          ...(document.missionId ? [trpc.getMission.queryFilter({ sessionId: document.missionId })] : []),
        ),
    }),
  )
  return {
    save: (input: Omit<ApiInputs['saveWorkItem'], 'workspaceSlug'>) =>
      save.mutateAsync({ ...input, workspaceSlug }),
    saving: save.isPending,
    error: save.error ? apiErrorMessage(save.error) : null,
  }
}

/** Keeps or drops the goals that agents framed. */
export function useGoalDecisions() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const decision = useMutation(
    trpc.decideConversationGoal.mutationOptions({
      onSettled: () => refresh(trpc.listWorkItems.pathFilter()),
    }),
  )
  return {
    keep: (id: string) => decision.mutateAsync({ workspaceSlug, id, decision: 'keep' }),
    drop: (id: string) => decision.mutateAsync({ workspaceSlug, id, decision: 'drop' }),
    deciding: decision.isPending,
    error: decision.error ? apiErrorMessage(decision.error) : null,
  }
}
