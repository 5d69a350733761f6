import type { InitiativeAd } from '@quorvane/api-server'
import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { type ApiInputs, useTRPC, useTRPCClient } from '../lib/api.ts'
import { failureMessage } from '../lib/errors.ts'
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

/** What ads may spend this month, and what of it is left. */
export function useAdCeiling() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getAdCeiling.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken, { retry: false }),
  )
  return { ceiling: read.data ?? null, ...loadState(read) }
}

export function useAdActions() {
  const trpc = useTRPC()
  const api = useTRPCClient()
  const queryClient = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  /** Whatever came of it, the screen shows how it stands now. */
  async function act(work: () => Promise<unknown>) {
    setBusy(true)
    setError(null)
    try {
      await work()
    } catch (cause) {
      setError(failureMessage(cause, 'The ad changed. Reload and try again.'))
      throw cause
    } finally {
      const reads = [
        trpc.listInitiativeAds.pathFilter(),
        trpc.getAdCeiling.queryFilter({ workspaceSlug }),
        trpc.listDecisionQueue.queryFilter({ workspaceSlug }),
      ]
      await Promise.all(reads.map(read => queryClient.invalidateQueries(read)))
      setBusy(false)
    }
  }
  return {
    busy,
    error,
    setCeiling: (input: ApiInputs['setAdCeiling']['input']) =>
      act(() => api.setAdCeiling.mutate({ workspaceSlug, input })),
  }
}
