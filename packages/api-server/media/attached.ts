import { notFound } from '../refusal.ts'
import type { Store } from '../store/store.ts'

/** Files named by a message must lie in its workspace. */
export function requireMedia(store: Store, workspaceId: string, mediaIds: string[] = []) {
  for (const id of mediaIds)
    if (!store.get('SELECT 1 FROM media WHERE id = ? AND workspace_id = ?', id, workspaceId))
      throw notFound('file')
}
