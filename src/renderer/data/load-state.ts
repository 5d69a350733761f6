import type { UseQueryResult } from '@tanstack/react-query'
import { apiErrorMessage } from '../lib/errors.ts'

export interface LoadState {
  /** Until the first answer. */
  loading: boolean
  /** Of the latest read; what an earlier one gave stays. */
  error: string | null
  /** Answers once it was read. */
  retry(): unknown
}

export const loadState = ({ isPending, error, refetch }: UseQueryResult<unknown, unknown>): LoadState => ({
  loading: isPending,
  error: error ? apiErrorMessage(error) : null,
  retry: () => refetch(),
})
