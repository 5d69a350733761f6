import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { DAY_MS } from '@quorvane/operating-contracts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { filesFolder, incomingFolder } from './uploads.ts'

/**
 * Removes what no record will ever name: halves of uploads, uploads that nobody made use of for a day, and what a
 * crash left of deleted workspaces. Only before the server listens, since files come in ahead of their record.
 */
export async function dropOrphanedFiles(store: Store) {
  await rm(incomingFolder(store), { recursive: true, force: true })
  const yesterday = fromNow(store, -DAY_MS)
  store.write(() =>
    store.run(
      'DELETE FROM uploads WHERE created_at < ? AND key NOT IN (SELECT storage_key FROM media)',
      yesterday,
    ),
  )
  const kept = new Set(store.all<{ key: string }>('SELECT key FROM uploads').map(upload => upload.key))
  const entries = await readdir(filesFolder(store), { withFileTypes: true }).catch(() => [])
  // Systems leave files of their own in any folder.
  for (const { name: workspaceId } of entries.filter(entry => entry.isDirectory())) {
    const folder = join(filesFolder(store), workspaceId)
    for (const name of await readdir(folder))
      if (!kept.has(name)) await rm(join(folder, name), { recursive: true, force: true })
  }
}
