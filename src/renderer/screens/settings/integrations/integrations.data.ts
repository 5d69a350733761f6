import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { loadState } from '../../../data/load-state.ts'
import { type ApiInputs, useTRPC, useTRPCClient } from '../../../lib/api.ts'
import { apiErrorMessage } from '../../../lib/errors.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'

export function usePostgresConnections() {
  const workspaceId = useWorkspace()?.workspaceId
  const connections = useQuery(
    useTRPC().listPostgresConnections.queryOptions(workspaceId ? { workspaceId } : skipToken),
  )
  return { workspaceId, items: connections.data ?? [], ...loadState(connections) }
}

type Given<Name extends keyof ApiInputs> = Omit<ApiInputs[Name], 'workspaceId'>

/** Each resolves once the screens show the change, and fails with a sentence for the founder. */
export function useConnectionChanges() {
  const trpc = useTRPC()
  const api = useTRPCClient()
  const queryClient = useQueryClient()
  const workspaceId = useWorkspace()?.workspaceId ?? ''

  async function done(request: Promise<unknown>) {
    try {
      await request
    } catch (cause) {
      throw new Error(apiErrorMessage(cause), { cause })
    }
    // Whatever reads through a connection.
    await Promise.all(
      [
        trpc.getCompanyMcpConnection,
        trpc.listPostgresConnections,
        trpc.listConnectedIntegrations,
        trpc.listWorkspaceOperations,
        trpc.listWorkspaceOperationCandidates,
        trpc.listCreativeLibrary,
        trpc.listSocialAccounts,
        trpc.getInsights,
        trpc.getCxConnection,
        trpc.getCase,
        trpc.listSalesRecords,
        trpc.getSalesRecord,
      ].map(read => queryClient.invalidateQueries(read.pathFilter())),
    )
  }
  return {
    saveToolServer: (given: Given<'saveCompanyMcpConnection'>) =>
      done(api.saveCompanyMcpConnection.mutate({ workspaceId, ...given })),
    checkToolServer: () => done(api.checkCompanyMcpConnection.mutate({ workspaceId })),
    removeToolServer: () => done(api.removeCompanyMcpConnection.mutate({ workspaceId })),
    saveLinear: (key: string) => done(api.saveLinearConnection.mutate({ workspaceId, key })),
    checkLinear: () => done(api.checkLinearConnection.mutate({ workspaceId })),
    removeLinear: () => done(api.removeLinearConnection.mutate({ workspaceId })),
    saveFal: (key: string) => done(api.saveFalConnection.mutate({ workspaceId, key })),
    checkFal: () => done(api.checkFalConnection.mutate({ workspaceId })),
    removeFal: () => done(api.removeFalConnection.mutate({ workspaceId })),
    savePosthog: (given: Given<'savePosthogConnection'>) =>
      done(api.savePosthogConnection.mutate({ workspaceId, ...given })),
    checkPosthog: () => done(api.checkPosthogConnection.mutate({ workspaceId })),
    removePosthog: () => done(api.removePosthogConnection.mutate({ workspaceId })),
    saveGmail: (given: Given<'saveGmailConnection'>) =>
      done(api.saveGmailConnection.mutate({ workspaceId, ...given })),
    checkGmail: () => done(api.checkGmailConnection.mutate({ workspaceId })),
    removeGmail: () => done(api.removeGmailConnection.mutate({ workspaceId })),
    saveZernio: (key: string) => done(api.saveZernioConnection.mutate({ workspaceId, key })),
    checkZernio: () => done(api.checkZernioConnection.mutate({ workspaceId })),
    removeZernio: () => done(api.removeZernioConnection.mutate({ workspaceId })),
    saveDatabase: (given: Given<'savePostgresConnection'>) =>
      done(api.savePostgresConnection.mutate({ workspaceId, ...given })),
    checkDatabase: (connectionId: string) =>
      done(api.checkPostgresConnection.mutate({ workspaceId, connectionId })),
    removeDatabase: (connectionId: string) =>
      done(api.removePostgresConnection.mutate({ workspaceId, connectionId })),
  }
}
