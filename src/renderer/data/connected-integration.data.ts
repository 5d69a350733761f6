import type { ConnectedIntegration } from '@quorvane/api-server'
import { skipToken, useQuery } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'

type Provider = ConnectedIntegration['provider']
type Of<P extends Provider> = Extract<ConnectedIntegration, { provider: P }>

/** The workspace's connection to one service, or null while there is none. */
export function useConnectedIntegration<P extends Provider>(provider: P) {
  const workspaceId = useWorkspace()?.workspaceId
  const read = useQuery(
    useTRPC().listConnectedIntegrations.queryOptions(workspaceId ? { workspaceId } : skipToken),
  )
  const connection = read.data?.find((one): one is Of<P> => one.provider === provider) ?? null
  return { connection, ...loadState(read) }
}

/** The company's own tool server, or null while none is connected. */
export function useCompanyMcpConnection() {
  const workspaceId = useWorkspace()?.workspaceId
  const connection = useQuery(
    useTRPC().getCompanyMcpConnection.queryOptions(workspaceId ? { workspaceId } : skipToken),
  )
  return { connection: connection.data ?? null, ...loadState(connection) }
}
