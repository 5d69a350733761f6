import { skipToken, useQuery } from '@tanstack/react-query'
import { type ApiInputs, useTRPC, useTRPCClient } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'
import { useRefresh } from './refresh.ts'

/** The workspace's connection to Linear, or null while there is none. */
export function useLinearConnection() {
  const workspaceId = useWorkspace()?.workspaceId
  const read = useQuery(
    useTRPC().listConnectedIntegrations.queryOptions(workspaceId ? { workspaceId } : skipToken),
  )
  return { connection: read.data?.find(one => one.provider === 'linear') ?? null, ...loadState(read) }
}

export function useLinearImport() {
  const trpc = useTRPC()
  const api = useTRPCClient()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  return {
    /** Asks Linear anew each time. */
    preview: (teamIds: string[], cursor?: string) =>
      api.previewLinearImport.query({ workspaceSlug, teamIds, cursor, limit: 25 }),
    async importSelected(given: Omit<ApiInputs['importLinearWork'], 'workspaceSlug'>) {
      const result = await api.importLinearWork.mutate({ workspaceSlug, ...given })
      refresh(
        trpc.listWorkItems.queryFilter({ workspaceSlug }),
        trpc.getWorkspaceSetup.queryFilter({ workspaceSlug }),
      )
      return result
    },
  }
}
