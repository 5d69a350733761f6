import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { useTRPC } from '../lib/api.ts'
import { isOffline } from './runtimes.model.ts'
import { sessionDefaults } from './session-models.ts'

const FRESH_FOR = 60_000
/** While no device is connected the founder is probably starting one. */
const OFFLINE_CHECK = 3_000

export function useNativeRuntimes() {
  const { data, isPending, isError, refetch } = useQuery(
    useTRPC().getNativeRuntimes.queryOptions(undefined, {
      staleTime: FRESH_FOR,
      refetchInterval: query => isOffline(query.state.data) && OFFLINE_CHECK,
      // It waits for a device that is just signing on.
      trpc: { context: { slow: true } },
    }),
  )
  const lacksTool = Boolean(data) && !data?.default && !isOffline(data)
  useEffect(() => {
    if (!lacksTool) return
    // Whoever comes back to the window may have installed one meanwhile.
    const lookAgain = () => void refetch({ cancelRefetch: false })
    window.addEventListener('focus', lookAgain)
    return () => window.removeEventListener('focus', lookAgain)
  }, [lacksTool, refetch])
  return { data: data ?? null, lacksTool, loading: isPending, error: isError, refetch }
}

/** Does everyday work until the founder chooses another: a tool that they have. */
export const useEverydayAgent = () =>
  sessionDefaults(useNativeRuntimes().data?.default?.engine ?? 'claude', 'basic')
