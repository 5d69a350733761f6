import { type ApiInputs, useTRPC, useTRPCClient } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { useRefresh } from './refresh.ts'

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
