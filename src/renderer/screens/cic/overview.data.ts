import { skipToken, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useBuildSessions } from '../../data/builds.data.ts'
import { usePutOff } from '../../data/put-off.ts'
import { useTRPC } from '../../lib/api.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { newsSinceYesterday } from './news.ts'
import { buildCicOverview } from './overview.ts'

export function useCicOverview() {
  const trpc = useTRPC()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const input = workspaceSlug ? { workspaceSlug } : skipToken
  const board = useQuery(trpc.listMissionBoard.queryOptions(input))
  const queue = useQuery(trpc.listDecisionQueue.queryOptions(input))
  const documents = useQuery(trpc.getCompanyContext.queryOptions(input))
  const builds = useBuildSessions()
  const troubles = useQuery(trpc.listTroubles.queryOptions(input))
  const customers = useQuery(
    trpc.listCases.queryOptions(workspaceSlug ? { workspaceSlug, filter: 'needs_me', limit: 1 } : skipToken),
  )
  const workspaceId = useWorkspace()?.workspaceId
  const news = useQuery(
    trpc.listNotifications.queryOptions(workspaceId ? { workspaceId } : skipToken, {
      select: ({ items }) => newsSinceYesterday(items),
    }),
  )
  const overview = useMemo(() => {
    const company = documents.data && {
      hasProfile: documents.data.artifacts.some(({ type }) => type === 'company_profile'),
    }
    return buildCicOverview(board.data ?? [], queue.data ?? [], company ?? null, builds, troubles.data)
  }, [board.data, queue.data, documents.data, builds, troubles.data])
  const later = usePutOff()
  const decisions = queue.data ?? []
  const putOff = decisions.filter(row => row.kind === 'action' && later.includes(row.id)).length
  // The queue has what is decided in a customer's case as well.
  const others = overview.attention.filter(({ kind }) => kind !== 'cx').length
  const reads = [board, queue, documents]
  return {
    ...overview,
    waiting: decisions.length - putOff + others,
    putOff,
    customers: customers.data?.total ?? 0,
    /** None until they are known. */
    news: news.data ?? null,
    loading: [...reads, customers].some(read => read.isPending),
    // What was read before stays when a later read fails.
    failed: reads.some(read => read.isLoadingError),
    retry: () => Promise.all(reads.map(read => read.refetch())),
  }
}
