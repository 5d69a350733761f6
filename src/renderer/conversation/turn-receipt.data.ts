import { skipToken, useQuery } from '@tanstack/react-query'
import { loadState } from '../data/load-state.ts'
import { useTRPC } from '../lib/api.ts'

/** What a turn was given never changes, so one reading serves for good. */
export function useTurnReceipt(runId: string | null) {
  const receipt = useQuery(
    useTRPC().getTurnReceipt.queryOptions(runId ? { runId } : skipToken, {
      staleTime: Number.POSITIVE_INFINITY,
    }),
  )
  const { loading, error } = loadState(receipt)
  return { data: receipt.data ?? null, loading: runId !== null && loading, error }
}
