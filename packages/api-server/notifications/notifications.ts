import { z } from 'zod'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspaceById, signedIn } from '../trpc.ts'
import type { NotificationList, NotificationRecord } from './records.ts'

/** The page shows every item of the answer, so the answer is bounded; the count is not. */
const LISTED = 300

export const listNotifications = inWorkspaceById.query(
  ({ ctx: { store, workspace } }): NotificationList => ({
    items: store.all<NotificationRecord>(
      `SELECT id, kind, title, body, route, created_at AS createdAt, read_at AS readAt FROM notifications
       WHERE workspace_id = ? ORDER BY rowid DESC LIMIT ${LISTED}`,
      workspace.id,
    ),
    unreadCount: store.get<{ unread: number }>(
      'SELECT count(*) AS unread FROM notifications WHERE workspace_id = ? AND read_at IS NULL',
      workspace.id,
    )!.unread,
  }),
)

export const markNotificationRead = signedIn
  .input(z.object({ id: idOf('notifications') }))
  .mutation(({ ctx: { store, account }, input }): void =>
    store.write(touch => {
      const { workspace_id } = owned<{ workspace_id: string }>(store, account.id, 'notifications', input.id)
      const changed = store.run(
        'UPDATE notifications SET read_at = ? WHERE id = ? AND read_at IS NULL',
        store.now().toISOString(),
        input.id,
      )
      if (changed) touch({ workspaceId: workspace_id, entity: 'notification', id: input.id })
    }),
  )

export const markAllNotificationsRead = inWorkspaceById.mutation(({ ctx: { store, workspace } }): void =>
  store.write(touch => {
    const changed = store.run(
      'UPDATE notifications SET read_at = ? WHERE workspace_id = ? AND read_at IS NULL',
      store.now().toISOString(),
      workspace.id,
    )
    if (changed) touch({ workspaceId: workspace.id, entity: 'notification' })
  }),
)
