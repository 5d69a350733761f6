import { type QueryClient, skipToken, useQueryClient } from '@tanstack/react-query'
import { useSubscription } from '@trpc/tanstack-react-query'
import { useState } from 'react'
import { useTRPC } from '../lib/api.ts'
import { isUnanswered } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { type StreamState, useConnection } from './connection.ts'
import { answersTo, useRefresh } from './refresh.ts'
import { staleAfter } from './stale-reads.ts'
import { isNews } from './told-changes.ts'

/**
 * Up to which change of each workspace a cache is told. The stream closes while another workspace is shown;
 * opened again after this id, it brings what was missed.
 */
const appliedOf = new WeakMap<QueryClient, Map<string, string>>()

function appliedChanges(queryClient: QueryClient) {
  const applied = appliedOf.get(queryClient) ?? new Map<string, string>()
  appliedOf.set(queryClient, applied)
  return applied
}

/** The one change stream of the active workspace: it carries no data, it marks reads stale. */
export function useWorkspaceLive(): { streamState: StreamState } {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const queryClient = useQueryClient()
  const applied = appliedChanges(queryClient)
  const workspaceSlug = useWorkspace()?.workspaceSlug

  const connection = useConnection(workspaceSlug)
  const onStarted = () => {
    connection.onStarted()
    // The stream tells what changed while the server was away, but not what could not be read.
    refresh({ predicate: ({ state }) => isUnanswered(state.error) })
  }

  // Read once: the open stream itself remembers where it is, and a new input would open another.
  const [resume] = useState(() => new Map(applied))
  const lastEventId = workspaceSlug ? resume.get(workspaceSlug) : null

  const { status } = useSubscription(
    trpc.onWorkspaceUpdate.subscriptionOptions(
      workspaceSlug ? { workspaceSlug, ...(lastEventId && { lastEventId }) } : skipToken,
      {
        onStarted,
        onData({ id, data }) {
          if (workspaceSlug) applied.set(workspaceSlug, id)
          const stale = staleAfter(data)
          if (stale === 'everything') return refresh({})
          const isTold =
            data.id !== null && !isNews(queryClient, 'workspace', data.id, Number.parseInt(id, 10))
          const unread = stale.filter(read => !isTold || read.input?.sessionId !== data.id)
          refresh(...unread.map(read => answersTo(trpc, read)))
        },
      },
    ),
  )
  return { streamState: connection.state(status) }
}
