import type { LatestReading } from '@quorvane/api-server'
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

const NO_READINGS: LatestReading[] = []

/** The newest value on record of each metric. */
export function useLatestReadings() {
  const workspace = useWorkspace()
  const read = useQuery(
    useTRPC().listLatestReadings.queryOptions(
      workspace ? { workspaceSlug: workspace.workspaceSlug } : skipToken,
      { retry: false },
    ),
  )
  const { loading, ...state } = loadState(read)
  return { readings: read.data ?? NO_READINGS, loading: Boolean(workspace) && loading, ...state }
}
