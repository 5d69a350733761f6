import type { PlanUsage, SurfaceCounts } from '@quorvane/api-server'
import { skipToken, useQuery } from '@tanstack/react-query'
import { useEffect, useMemo } from 'react'
import { useTRPC } from '../lib/api.ts'
import { readStored, writeStored } from '../lib/stored.ts'
import { useWorkspace } from '../lib/workspace.tsx'

const FRESH_FOR = 60_000
const NO_READING: PlanUsage = { claude: null, codex: null }
const NO_RECORDS: SurfaceCounts = { video: 0, assets: 0, growth: 0, sales: 0 }

/** Read again on every notification signal and when a plan's window begins anew, never polled. */
export const usePlanUsage = (): PlanUsage =>
  useQuery(
    useTRPC().getPlanUsage.queryOptions(undefined, {
      staleTime: FRESH_FOR,
      refetchInterval: ({ state }) => untilReset(state.data),
      refetchIntervalInBackground: true,
    }),
  ).data ?? NO_READING

const DAY = 24 * 60 * 60_000

function untilReset(usage: PlanUsage | undefined): number | false {
  const windows = [...(usage?.claude?.windows ?? []), ...(usage?.codex?.windows ?? [])]
  const resets = windows.flatMap(({ resetsAt }) => (resetsAt ? Date.parse(resetsAt) : []))
  // No timer holds more than 24 days, and the server's clock may be a little behind.
  return resets.length > 0 && Math.min(Math.max(Math.min(...resets) - Date.now(), 1000), DAY)
}

const keyOf = (workspaceId: string) => `qv:surface-counts:${workspaceId}`

function lastCounts(workspaceId: string): SurfaceCounts {
  try {
    return { ...NO_RECORDS, ...JSON.parse(readStored(keyOf(workspaceId)) ?? '{}') }
  } catch {
    return NO_RECORDS
  }
}

/** How many records each optional studio holds; until that is read, how many it held when last seen here. */
export function useSurfaceCounts(): SurfaceCounts {
  const workspace = useWorkspace()
  const workspaceId = workspace?.workspaceId
  const { data } = useQuery(
    useTRPC().listSurfaceCounts.queryOptions(
      workspace ? { workspaceSlug: workspace.workspaceSlug } : skipToken,
      { staleTime: FRESH_FOR },
    ),
  )
  // Without it the rail's entries would move at every start.
  const last = useMemo(() => (workspaceId ? lastCounts(workspaceId) : NO_RECORDS), [workspaceId])
  useEffect(() => {
    if (workspaceId && data) writeStored(keyOf(workspaceId), JSON.stringify(data))
  }, [workspaceId, data])
  return data ?? last
}
