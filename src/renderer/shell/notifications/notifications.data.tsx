import type { NotificationList } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { useSubscription } from '@trpc/tanstack-react-query'
import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { type StreamState, useConnection } from '../../data/connection.ts'
import { mapNotification, type NotificationItem } from '../../data/notifications.model.ts'
import { useRefresh } from '../../data/refresh.ts'
import { useWorkspaceLive } from '../../data/workspace-live.ts'
import { useTRPC } from '../../lib/api.ts'
import { apiErrorMessage } from '../../lib/errors.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

export interface Notifications {
  items: NotificationItem[]
  unreadCount: number
  streamState: StreamState
  isLoading: boolean
  error: string | null
  retry(): void
  markRead(id: string): Promise<void>
  markAllRead(): Promise<void>
}

const NO_ITEMS: NotificationItem[] = []
const forDisplay = ({ items, unreadCount }: NotificationList) => ({
  items: items.map(mapNotification),
  unreadCount,
})

export function useNotifications(workspaceId: string | null | undefined): Notifications {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const list = useQuery(
    trpc.listNotifications.queryOptions(workspaceId ? { workspaceId } : skipToken, { select: forDisplay }),
  )

  const refreshList = () => {
    if (workspaceId) refresh(trpc.listNotifications.queryFilter({ workspaceId }))
  }
  const connection = useConnection(workspaceId, refreshList)
  const { status } = useSubscription(
    trpc.onNotifications.subscriptionOptions(workspaceId ? { workspaceIds: [workspaceId] } : skipToken, {
      onStarted: connection.onStarted,
      onData() {
        refreshList()
        // A finished turn writes a notification, and has used some of the founder's plan.
        refresh(trpc.getPlanUsage.pathFilter())
      },
    }),
  )

  const { mutateAsync: mark } = useMutation(
    trpc.markNotificationRead.mutationOptions({ onSuccess: refreshList }),
  )
  const { mutateAsync: markAll } = useMutation(
    trpc.markAllNotificationsRead.mutationOptions({ onSuccess: refreshList }),
  )

  const { data, isLoading, refetch } = list
  const streamState = connection.state(status)
  const error = list.error ? apiErrorMessage(list.error) : null
  return useMemo(
    () => ({
      items: data?.items ?? NO_ITEMS,
      unreadCount: data?.unreadCount ?? 0,
      streamState,
      isLoading,
      error,
      retry: () => refetch(),
      async markRead(id) {
        await mark({ id })
      },
      async markAllRead() {
        if (workspaceId) await markAll({ workspaceId })
      },
    }),
    [data, streamState, isLoading, error, refetch, mark, markAll, workspaceId],
  )
}

const Context = createContext<Notifications | null>(null)

/** Holds the two streams of the active workspace, once for everything below: the browser allows six in all. */
export function NotificationsProvider({ children }: { children: ReactNode }) {
  const notifications = useNotifications(useWorkspace()?.workspaceId)
  const { streamState } = useWorkspaceLive()
  const value = useMemo(
    () => (streamState === 'disconnected' ? { ...notifications, streamState } : notifications),
    [notifications, streamState],
  )
  return <Context value={value}>{children}</Context>
}

export function useNotificationsContext(): Notifications {
  const value = useContext(Context)
  if (!value) throw new Error('useNotificationsContext requires a NotificationsProvider')
  return value
}
