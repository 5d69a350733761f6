import { join } from 'node:path'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { uploadFolder } from './uploads.ts'

export interface StoredFile {
  id: string
  title: string
  path: string
  mimeType: string
  bytes: number
}

/** Files of the library with their bytes, in the order asked. */
export function storedFiles(store: Store, workspaceId: string, mediaIds: string[]): StoredFile[] {
  return mediaIds.map(id => {
    const row = store.get<{ title: string; storage_key: string; mime_type: string; bytes: number }>(
      `SELECT m.title, m.storage_key, m.mime_type, u.bytes FROM media m JOIN uploads u ON u.key = m.storage_key
       WHERE m.id = ? AND m.workspace_id = ?`,
      id,
      workspaceId,
    )
    if (!row) throw new Refusal('BAD_REQUEST', 'A reference is no longer in the library.')
    const path = join(uploadFolder(store, workspaceId), row.storage_key)
    return { id, title: row.title, path, mimeType: row.mime_type, bytes: row.bytes }
  })
}
