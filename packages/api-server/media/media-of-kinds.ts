import type { Store } from '../store/store.ts'
import type { MediaRecord } from './records.ts'

/** The workspace's files of two kinds, the newest first. */
export const mediaOfKinds = (
  store: Store,
  workspaceId: string,
  [one, other]: ['image', 'video'] | ['video', 'audio'],
) =>
  store.all<MediaRecord>(
    `SELECT id, title, description, mime_type AS mimeType, created_at AS createdAt FROM media
     WHERE workspace_id = ? AND (mime_type LIKE ? OR mime_type LIKE ?) ORDER BY rowid DESC`,
    workspaceId,
    `${one}/%`,
    `${other}/%`,
  )
