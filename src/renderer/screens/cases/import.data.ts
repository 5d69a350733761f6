import { useCallback } from 'react'
import { useCxScope } from '../../data/cases.data.ts'
import { useRefresh } from '../../data/refresh.ts'
import { useTRPC, useTRPCClient } from '../../lib/api.ts'
import { authClient } from '../../lib/auth-client.ts'
import { useCxImportRunner } from './import-runner.ts'

/** Takes all sources one after another; each goes on from where it was. */
export function useCxImport(connectionIds: readonly string[]) {
  const { workspaceSlug } = useCxScope()
  const userId = authClient.useSession().data?.user.id
  const client = useTRPCClient()
  const trpc = useTRPC()
  const refresh = useRefresh()
  const sources = connectionIds.join(':')
  const begin = useCallback(() => {
    const left = sources.split(':')
    return async () => {
      try {
        const page = await client.syncCxConnection.mutate({ workspaceSlug, connectionId: left[0]! })
        if (page.more || page.skipped) return page
        left.shift()
        return { ...page, more: left.length > 0 }
      } finally {
        refresh(trpc.getCxConnection.pathFilter(), trpc.listCases.pathFilter())
      }
    }
  }, [client, trpc, refresh, workspaceSlug, sources])
  const key = workspaceSlug && sources && userId ? [userId, workspaceSlug, sources].join(':') : null
  return useCxImportRunner(key, begin)
}
export type CxImport = ReturnType<typeof useCxImport>
