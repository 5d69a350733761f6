import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { counted, DAY_MS } from '@quorvane/operating-contracts'
import { notify } from '../notifications/notify.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { asideFolder, filesFolder, incomingFolder, uploadFolder } from './uploads.ts'

/** Brings files and records in line. Only before the server listens, since files come in ahead of their record. */
export async function keepNamedFiles(store: Store) {
  await rm(incomingFolder(store), { recursive: true, force: true })
  await dropUnused(store)
  const named = new Set(store.all<{ key: string }>('SELECT key FROM uploads').map(upload => upload.key))
  // What was put aside comes back with the records that name it.
  for (const { workspaceId, name, key } of await filesIn(asideFolder(store)))
    if (named.has(key)) {
      const folder = uploadFolder(store, workspaceId)
      await mkdir(folder, { recursive: true, mode: 0o700 })
      await rename(join(asideFolder(store), workspaceId, name), join(folder, key))
    }
  const unnamed = (await filesIn(filesFolder(store))).filter(({ key }) => !named.has(key))
  for (const workspaceId of new Set(unnamed.map(file => file.workspaceId)))
    await putAside(
      store,
      workspaceId,
      unnamed.filter(file => file.workspaceId === workspaceId).map(file => file.name),
    )
}

/** Uploads that nobody made use of for a day. */
async function dropUnused(store: Store) {
  const unused = store.all<{ key: string; workspace_id: string }>(
    'SELECT key, workspace_id FROM uploads WHERE created_at < ? AND key NOT IN (SELECT storage_key FROM media)',
    fromNow(store, -DAY_MS),
  )
  for (const { key, workspace_id } of unused) {
    await rm(join(uploadFolder(store, workspace_id), key), { force: true })
    store.write(() => store.run('DELETE FROM uploads WHERE key = ?', key))
  }
}

/** Those that were uploaded: systems leave files of their own in any folder. */
async function filesIn(folder: string) {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const workspaces = entries.filter(entry => entry.isDirectory()).map(entry => entry.name)
  const files = workspaces.map(async workspaceId =>
    (await readdir(join(folder, workspaceId))).map(name => ({ workspaceId, name, key: parse(name).name })),
  )
  return (await Promise.all(files)).flat().filter(({ key }) => /^[\da-f-]{36}$/.test(key))
}

/**
 * Files that came after these records, as where an older copy of them was put back: they may be the only ones, and paid
 * for. What founders delete is gone before.
 */
async function putAside(store: Store, workspaceId: string, names: string[]) {
  const folder = join(asideFolder(store), workspaceId)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const { fileTypeFromFile } = await import('file-type')
  for (const name of names) {
    const file = join(uploadFolder(store, workspaceId), name)
    const type = await fileTypeFromFile(file).catch(() => undefined)
    await rename(file, join(folder, type ? `${name}.${type.ext}` : name))
  }
  const title = `${counted(names.length, 'file')} put aside`
  const body = `No record names ${names.length === 1 ? 'it' : 'them'}, as after an older copy of the records was put back. See ${folder}`
  console.warn(`[media] ${title}. ${body}`)
  if (store.get('SELECT 1 FROM workspaces WHERE id = ?', workspaceId))
    store.write(touch =>
      notify(store, touch, workspaceId, { kind: 'media_failed', title, body, route: '/assets' }),
    )
}
