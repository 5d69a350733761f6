import { useQuery } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { isOffline } from './runtimes.model.ts'

const FRESH_FOR = 60_000
/** While no device is connected the founder is probably starting one. */
const OFFLINE_CHECK = 3_000

export function useNativeRuntimes() {
  const { data, isPending, isError, refetch } = useQuery(
    useTRPC().getNativeRuntimes.queryOptions(undefined, {
      staleTime: FRESH_FOR,
      refetchInterval: query => isOffline(query.state.data) && OFFLINE_CHECK,
    }),
  )
  return { data: data ?? null, loading: isPending, error: isError, refetch }
}
