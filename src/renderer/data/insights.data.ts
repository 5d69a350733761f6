import type { LatestReading } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { useCatchUp } from './insights-catch-up.ts'
import { loadState } from './load-state.ts'
import { useRefresh } from './refresh.ts'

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

/** The metrics source with its catalog and pins, the latest saved measurement, and the ways to change them. */
export function useInsights() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const onSuccess = () => refresh(trpc.getInsights.queryFilter({ workspaceSlug }))
  const read = useQuery(
    trpc.getInsights.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken, { retry: false }),
  )
  const save = useMutation(trpc.refreshInsights.mutationOptions({ onSuccess }))
  const pin = useMutation(trpc.pinInsight.mutationOptions({ onSuccess }))
  const caughtUp = useCatchUp(workspaceSlug, read.data)
  return {
    workspaceSlug,
    data: read.data,
    ...loadState(read),
    refreshing: save.isPending || Boolean(caughtUp?.pending),
    catchUpError: caughtUp?.error ?? null,
    pinning: pin.isPending,
    /** Reads the source, and saves what it says. */
    refresh: (query: ApiInputs['refreshInsights']['query'], group: string) =>
      save.mutateAsync({ workspaceSlug, query, group }),
    pin: (metricId: string, pinned: boolean) => pin.mutateAsync({ workspaceSlug, metricId, pinned }),
  }
}
