import type { InsightSnapshot } from '@quorvane/api-server'
import { skipToken, useQuery } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'

/** Saved measurements, read once: they never change. */
export function useInsightSnapshot(snapshotId: string | null | undefined) {
  const workspace = useWorkspace()
  const read = useQuery(
    useTRPC().getInsightSnapshot.queryOptions(
      workspace && snapshotId ? { workspaceSlug: workspace.workspaceSlug, snapshotId } : skipToken,
      { retry: false, staleTime: Number.POSITIVE_INFINITY },
    ),
  )
  const { loading, ...state } = loadState(read)
  return { data: read.data ?? null, loading: Boolean(snapshotId) && loading, ...state }
}

/** Its days as they were in the period's own time zone. */
export function insightPeriodLabel({ start, end, timezone }: InsightSnapshot['query']['period']): string {
  const days = new Intl.DateTimeFormat('en-US', {
    month: 'short',
    day: 'numeric',
    year: 'numeric',
    timeZone: timezone,
  })
  return days.formatRange(new Date(start), new Date(new Date(end).getTime() - 1))
}
