import { skipToken, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useTRPC } from '../../lib/api.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { buildCicOverview } from './overview.ts'

export function useCicOverview() {
  const trpc = useTRPC()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const input = workspaceSlug ? { workspaceSlug } : skipToken
  const board = useQuery(trpc.listMissionBoard.queryOptions(input))
  const queue = useQuery(trpc.listDecisionQueue.queryOptions(input))
  const documents = useQuery(trpc.listWorkspaceArtifacts.queryOptions(input))
  const overview = useMemo(() => {
    const company = documents.data && {
      hasProfile: documents.data.some(({ type }) => type === 'company_profile'),
    }
    return buildCicOverview(board.data ?? [], queue.data ?? [], company ?? null)
  }, [board.data, queue.data, documents.data])
  const reads = [board, queue, documents]
  return {
    ...overview,
    loading: reads.some(read => read.isPending),
    failed: reads.some(read => read.isError),
    retry: () => reads.forEach(read => void read.refetch()),
  }
}
