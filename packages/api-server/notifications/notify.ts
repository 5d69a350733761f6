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

/** What the founder has answered is no news any more. */
export function settle(store: Store, touch: Touch, workspaceId: string, answered: string) {
  const changed = store.run(
    'UPDATE notifications SET read_at = ? WHERE workspace_id = ? AND waits_for = ? AND read_at IS NULL',
    store.now().toISOString(),
    workspaceId,
    answered,
  )
  if (changed) touch({ workspaceId, entity: 'notification' })
}
