import { type QueryFilters, skipToken, useQueryClient } from '@tanstack/react-query'
import { useSubscription } from '@trpc/tanstack-react-query'
import { useTRPC } from '../lib/api.ts'
import { useConnection } from './connection.ts'
import { useRefresh } from './refresh.ts'
import { isNews } from './told-changes.ts'

/** The stream of one open room: each signal, and each reconnection, has its record read again. */
export function useMissionSignals(
  sessionId: string | null | undefined,
  recordOf: (sessionId: string) => QueryFilters,
): void {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const queryClient = useQueryClient()
  const reread = () => {
    if (sessionId) refresh(recordOf(sessionId))
  }
  const connection = useConnection(sessionId, reread)
  useSubscription(
    trpc.onMissionUpdate.subscriptionOptions(sessionId ? { sessionId } : skipToken, {
      onStarted: connection.onStarted,
      onData({ seq }) {
        if (sessionId && isNews(queryClient, 'room', sessionId, seq)) reread()
      },
    }),
  )
}
