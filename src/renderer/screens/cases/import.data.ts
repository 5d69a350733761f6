import { useCallback, useRef } from 'react'
import { useCxScope } from '../../data/cases.data.ts'
import { useRefresh } from '../../data/refresh.ts'
import { useTRPC, useTRPCClient } from '../../lib/api.ts'
import { authClient } from '../../lib/auth-client.ts'
import { useCxImportRunner } from './import-runner.ts'

/** Takes the sources one after another; each goes on from where it was. */
export function useCxImport(connectionIds: readonly string[]) {
  const { workspaceSlug } = useCxScope()
  const userId = authClient.useSession().data?.user.id
  const client = useTRPCClient()
  const trpc = useTRPC()
  const refresh = useRefresh()
  const sources = connectionIds.join(':')
  const done = useRef(0)
  const importPage = useCallback(async () => {
    const ids = sources.split(':')
    try {
      const page = await client.syncCxConnection.mutate({
        workspaceSlug,
        connectionId: ids[done.current % ids.length]!,
      })
      if (page.more || page.skipped) return page
      done.current++
      return { ...page, more: done.current % ids.length > 0 }
    } finally {
      refresh(trpc.getCxConnection.pathFilter(), trpc.listCases.pathFilter())
    }
  }, [client, trpc, refresh, workspaceSlug, sources])
  const key = workspaceSlug && sources && userId ? [userId, workspaceSlug, sources].join(':') : null
  return useCxImportRunner(key, importPage)
}
export type CxImport = ReturnType<typeof useCxImport>
