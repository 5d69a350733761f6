/*
 * Finds the files behind media ids, joining each record with its upload to get size, length and
 * path on disk. It reads only the database, so a returned path doesn't prove that the file is
 * still there.
 */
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
  /** Of a film; null where it doesn't tell. */
  seconds: number | null
}

/** Files of the library with their bytes, in the order asked. */
export function storedFiles(store: Store, workspaceId: string, mediaIds: string[]): StoredFile[] {
  // One query per id keeps the caller's order, and an id given twice comes back twice.
  return mediaIds.map(id => {
    const row = store.get<Omit<StoredFile, 'path'> & { storageKey: string }>(
      `SELECT m.id, m.title, m.storage_key AS storageKey, m.mime_type AS mimeType, u.bytes, u.seconds FROM media m JOIN uploads u ON u.key = m.storage_key
       WHERE m.id = ? AND m.workspace_id = ?`,
      id,
      workspaceId,
    )
    // One missing id fails the whole call, so callers never get a shorter list than they asked
    // for.
    if (!row) throw new Refusal('BAD_REQUEST', 'A reference is no longer in the library.')
    const { storageKey, ...file } = row
    return { ...file, path: join(uploadFolder(store, workspaceId), storageKey) }
  })
}
