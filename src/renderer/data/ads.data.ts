import type { InitiativeAd } from '@quorvane/api-server'
import type { AdDraft } from '@quorvane/operating-contracts'
import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { type ApiInputs, useTRPC, useTRPCClient } from '../lib/api.ts'
import { failureMessage } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { useFailure } from './drafts/late-failure.ts'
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

const FIVE_MINUTES = 300_000

/** Every ad of the company; asks the networks themselves, so it is read only where it is shown. */
export function useAds(days: 7 | 28 | 90, enabled = true) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listAds.queryOptions(
      enabled && workspaceSlug ? { workspaceSlug, input: { days } } : skipToken,
      { retry: false, staleTime: FIVE_MINUTES },
    ),
  )
  const state = loadState(read)
  return { data: read.data, ...state, loading: enabled && state.loading }
}

/** Who can pay for the ads of a social account, and whom they can be shown to. */
export function useAdOptions(accountId: string) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listAdOptions.queryOptions(
      workspaceSlug && accountId ? { workspaceSlug, input: { accountId } } : skipToken,
      { retry: false, staleTime: FIVE_MINUTES },
    ),
  )
  const state = loadState(read)
  return { options: read.data ?? null, ...state, loading: Boolean(accountId) && state.loading }
}

export function useAdActions() {
  const trpc = useTRPC()
  const api = useTRPCClient()
  const queryClient = useQueryClient()
  const { workspaceSlug = '' } = useWorkspace() ?? {}
  const [busy, setBusy] = useState(false)
  const [error, setError] = useFailure(`ads ${workspaceSlug}`)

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
        trpc.listAds.pathFilter(),
        trpc.listInitiativeAds.pathFilter(),
        trpc.getAdCeiling.queryFilter({ workspaceSlug }),
        // Only accounts that pay in the ceiling's currency can be used.
        trpc.listAdOptions.pathFilter(),
        trpc.listDecisionQueue.queryFilter({ workspaceSlug }),
      ]
      await Promise.all(reads.map(read => queryClient.invalidateQueries(read)))
      setBusy(false)
    }
  }
  return {
    busy,
    error,
    pause: (providerAdId: string) =>
      act(() => api.pauseAd.mutate({ workspaceSlug, input: { providerAdId } })),
    propose: (draft: AdDraft, requestKey: string) =>
      act(() => api.proposeAd.mutate({ workspaceSlug, input: { draft, requestKey } })),
    setCeiling: (input: ApiInputs['setAdCeiling']['input']) =>
      act(() => api.setAdCeiling.mutate({ workspaceSlug, input })),
  }
}
