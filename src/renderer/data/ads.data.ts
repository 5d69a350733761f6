import type { InitiativeAd } from '@quorvane/api-server'
import { skipToken, useQuery } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'

const NO_ADS: InitiativeAd[] = []

/** The ads that run for an initiative; none while they are read or when that failed. */
export function useInitiativeAds(missionId: string | null | undefined) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listInitiativeAds.queryOptions(
      workspaceSlug && missionId ? { workspaceSlug, missionId } : skipToken,
      { retry: false },
    ),
  )
  return { ads: read.data ?? NO_ADS, error: loadState(read).error }
}
