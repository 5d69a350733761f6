import { randomUUID } from 'node:crypto'
import type { Store, Touch } from '../store/store.ts'
import type { NotificationKind } from './records.ts'

export interface News {
  kind: NotificationKind
  title: string
  body: string
  route: string
  /** The record whose answer settles the matter. */
  waitsFor?: string
}

export function notify(
  store: Store,
  touch: Touch,
  workspaceId: string,
  { kind, title, body, route, waitsFor }: News,
) {
  const id = randomUUID()
  store.insert('notifications', {
    id,
    workspace_id: workspaceId,
    kind,
    title: title.slice(0, 200),
    body: body.slice(0, 500),
    route,
    waits_for: waitsFor,
    created_at: store.now().toISOString(),
  })
  touch({ workspaceId, entity: 'notification', id })
}

/** Whether the founder was told of this record, and has neither read that nor settled the matter. */
export const isUnread = (store: Store, workspaceId: string, waitsFor: string) =>
  store.get(
    'SELECT 1 FROM notifications WHERE workspace_id = ? AND read_at IS NULL AND waits_for = ?',
    workspaceId,
    waitsFor,
  ) !== undefined

/** What the founder has answered, or need not answer any more, is no news. */
export function settle(store: Store, touch: Touch, workspaceId: string, ...answered: string[]) {
  const changed = store.run(
    `UPDATE notifications SET read_at = ? WHERE workspace_id = ? AND read_at IS NULL
     AND waits_for IN (SELECT value FROM json_each(?))`,
    store.now().toISOString(),
    workspaceId,
    JSON.stringify(answered),
  )
  if (changed) touch({ workspaceId, entity: 'notification' })
}
