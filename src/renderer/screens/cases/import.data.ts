import { useCallback } from 'react'
import { useCxScope } from '../../data/cases.data.ts'
import { useRefresh } from '../../data/refresh.ts'
import { useTRPC, useTRPCClient } from '../../lib/api.ts'
import { authClient } from '../../lib/auth-client.ts'
import { useCxImportRunner } from './import-runner.ts'

export function useCxImport(connectionId: string | undefined) {
  const { workspaceSlug } = useCxScope()
  const userId = authClient.useSession().data?.user.id
  const client = useTRPCClient()
  const trpc = useTRPC()
  const refresh = useRefresh()
  const importPage = useCallback(async () => {
    try {
      return await client.syncCxConnection.mutate({ workspaceSlug, connectionId: connectionId! })
    } finally {
      refresh(trpc.getCxConnection.pathFilter(), trpc.listCases.pathFilter())
    }
  }, [client, trpc, refresh, workspaceSlug, connectionId])
  const key = workspaceSlug && connectionId && userId ? [userId, workspaceSlug, connectionId].join(':') : null
  return useCxImportRunner(key, importPage)
}
export type CxImport = ReturnType<typeof useCxImport>
