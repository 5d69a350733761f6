import type { OperationArguments } from '@quorvane/operating-contracts'
import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useLayoutEffect, useRef, useState } from 'react'
import { loadState } from '../../../data/load-state.ts'
import { type ApiInputs, useTRPC, useTRPCClient } from '../../../lib/api.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'

export type OperationRegistration = ApiInputs['registerWorkspaceOperation']['registration']

export function useWorkspaceOperations() {
  const workspaceId = useWorkspace()?.workspaceId
  const operations = useQuery(
    useTRPC().listWorkspaceOperations.queryOptions(workspaceId ? { workspaceId } : skipToken, {
      retry: false,
    }),
  )
  return { workspaceId, items: operations.data ?? [], ...loadState(operations) }
}

/** What the tool server offers now. */
export function useOperationCandidates(connectionId: string) {
  const workspaceId = useWorkspace()?.workspaceId
  const catalog = useQuery(
    useTRPC().listWorkspaceOperationCandidates.queryOptions(
      workspaceId && connectionId ? { workspaceId, connectionId } : skipToken,
      { retry: false },
    ),
  )
  return { catalog: catalog.data, ...loadState(catalog) }
}

export function useOperationProposals() {
  const workspaceId = useWorkspace()?.workspaceId
  const proposals = useQuery(
    useTRPC().listWorkspaceOperationActions.queryOptions(workspaceId ? { workspaceId } : skipToken, {
      retry: false,
    }),
  )
  return {
    items: proposals.data?.items ?? [],
    executionEnabled: proposals.data?.executionEnabled ?? false,
    error: loadState(proposals).error,
  }
}

const MOVED = 'Workspace changed. Open this operation in its original workspace.'
const WAIT = 'Wait for the current request to finish.'

/**
 * One request at a time, and only for the workspace in which the caller got the operation: an answer that comes
 * after the founder went elsewhere must not look like one of the place they are in now.
 */
export function useOperatingActions() {
  const trpc = useTRPC()
  const api = useTRPCClient()
  const queryClient = useQueryClient()
  const workspaceId = useWorkspace()?.workspaceId
  const [busy, setBusy] = useState(false)
  const isSending = useRef(false)
  const shownFor = useRef<string | null | undefined>(null)
  useLayoutEffect(() => {
    shownFor.current = workspaceId
    return () => {
      shownFor.current = null
    }
  }, [workspaceId])

  async function guarded<Answer>(send: (workspaceId: string) => Promise<Answer>): Promise<Answer> {
    if (shownFor.current !== workspaceId) throw new Error(MOVED)
    if (!workspaceId || isSending.current) throw new Error(WAIT)
    isSending.current = true
    setBusy(true)
    try {
      const answer = await send(workspaceId)
      // A read that fails now is no failed request: it shows where the read stands.
      await Promise.all(
        [
          trpc.listWorkspaceOperations,
          trpc.listWorkspaceOperationActions,
          trpc.listDecisionQueue,
          trpc.getMission,
        ].map(read => queryClient.invalidateQueries(read.pathFilter())),
      )
      if (shownFor.current !== workspaceId) throw new Error(MOVED)
      return answer
    } finally {
      isSending.current = false
      setBusy(false)
    }
  }

  return {
    busy,
    register: (registration: OperationRegistration) =>
      guarded(workspace => api.registerWorkspaceOperation.mutate({ workspaceId: workspace, registration })),
    disable: (operation: { operationId: string; expectedVersionId: string }) =>
      guarded(workspace => api.disableWorkspaceOperation.mutate({ workspaceId: workspace, ...operation })),
    prepare: (operation: { operationId: string; versionId: string; arguments: OperationArguments }) =>
      guarded(workspace => api.prepareWorkspaceOperation.mutate({ workspaceId: workspace, ...operation })),
    propose: (prepared: { preparationId: string; discussionId?: string }) =>
      guarded(workspace => api.proposeWorkspaceOperation.mutate({ workspaceId: workspace, ...prepared })),
    renew: (actionId: string) =>
      guarded(workspace => api.renewOperationProposal.mutate({ workspaceId: workspace, actionId })),
    reject: (actionId: string) => guarded(() => api.decideAction.mutate({ actionId, decision: 'reject' })),
    approve: (actionId: string, expectedActionHash: string) =>
      guarded(() => api.decideAction.mutate({ actionId, decision: 'approve', expectedActionHash })),
    resolve: (executionId: string, applied: boolean) =>
      guarded(workspace =>
        api.resolveWorkspaceOperation.mutate({ workspaceId: workspace, executionId, applied }),
      ),
  }
}
