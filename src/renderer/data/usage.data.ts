import type { PlanUsage, SurfaceCounts } from '@quorvane/api-server'
import { skipToken, useQuery } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'

const FRESH_FOR = 60_000
const NO_READING: PlanUsage = { claude: null, codex: null }
const NO_RECORDS: SurfaceCounts = { video: 0, assets: 0, growth: 0, sales: 0 }

/** Read again on every notification signal, never polled. */
export const usePlanUsage = (): PlanUsage =>
  useQuery(useTRPC().getPlanUsage.queryOptions(undefined, { staleTime: FRESH_FOR })).data ?? NO_READING

/** How many records each optional studio holds. */
export function useSurfaceCounts(): SurfaceCounts {
  const workspace = useWorkspace()
  const counts = useTRPC().listSurfaceCounts.queryOptions(
    workspace ? { workspaceSlug: workspace.workspaceSlug } : skipToken,
    { staleTime: FRESH_FOR },
  )
  return useQuery(counts).data ?? NO_RECORDS
}
