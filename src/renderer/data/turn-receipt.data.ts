import { type QueryFunction, skipToken, useQuery } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { loadState } from './load-state.ts'

/** One source that a turn was given. */
export interface TurnReceiptEntry {
  kind: string
  ref: string
  includedWhy: string
  /** "stale" marks a source that has changed since. */
  state: string
  names?: string[]
}

export interface TurnReceipt {
  entries: TurnReceiptEntry[]
}

interface ReceiptProcedure {
  getTurnReceipt: {
    queryOptions(
      input: { runId: string } | typeof skipToken,
      options: { staleTime: number },
    ): { queryKey: readonly unknown[]; queryFn: QueryFunction<TurnReceipt> }
  }
}

/** What a turn was given never changes, so one reading serves for good. */
export function useTurnReceipt(runId: string | null) {
  const trpc = useTRPC() as unknown as ReceiptProcedure
  const receipt = useQuery(
    trpc.getTurnReceipt.queryOptions(runId ? { runId } : skipToken, { staleTime: Number.POSITIVE_INFINITY }),
  )
  const { loading, error } = loadState(receipt)
  return { data: receipt.data ?? null, loading: runId !== null && loading, error }
}
