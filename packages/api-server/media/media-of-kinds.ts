import type { Store } from '../store/store.ts'
import type { MediaRecord } from './records.ts'

/** The workspace's files of these kinds, the newest first. */
export const mediaOfKinds = (store: Store, workspaceId: string, kinds: ('image' | 'video' | 'audio')[]) =>
  store.all<MediaRecord>(
    `SELECT id, title, description, mime_type AS mimeType, created_at AS createdAt FROM media
     WHERE workspace_id = ? AND substr(mime_type, 1, 5) IN (SELECT value FROM json_each(?)) ORDER BY rowid DESC`,
    workspaceId,
    JSON.stringify(kinds),
  )
