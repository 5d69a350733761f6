import { randomUUID } from 'node:crypto'
import type { Store, Touch } from '../store/store.ts'
import type { NotificationKind } from './records.ts'

export interface News {
  kind: NotificationKind
  title: string
  body: string
  route: string
}

export function notify(store: Store, touch: Touch, workspaceId: string, { kind, title, body, route }: News) {
  const id = randomUUID()
  store.insert('notifications', {
    id,
    workspace_id: workspaceId,
    kind,
    title: title.slice(0, 200),
    body: body.slice(0, 500),
    route,
    created_at: store.now().toISOString(),
  })
  touch({ workspaceId, entity: 'notification', id })
}
