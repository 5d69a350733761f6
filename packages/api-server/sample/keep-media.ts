import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { incomingFolder, keepFile } from '../media/uploads.ts'
import type { Store } from '../store/store.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import type { WorkspaceScene } from './scene.ts'

/** Takes bytes in as if they had been sent to /upload. */
export async function keepSampleFile(store: Store, workspaceId: string, bytes: Uint8Array) {
  const folder = incomingFolder(store)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const file = join(folder, randomUUID())
  await writeFile(file, bytes)
  return keepFile(store, workspaceId, file, '')
}

/** Puts a file into the library, as if the founder had uploaded it. */
export async function keepMedia(
  { services: { store }, accountId, founder, workspaceSlug }: WorkspaceScene,
  { title, bytes }: { title: string; bytes: Uint8Array },
): Promise<string> {
  const workspace = findWorkspace(store, accountId, workspaceSlug)
  const { key, mimeType } = await keepSampleFile(store, workspace.id, bytes)
  return (await founder.uploadMedia({ workspaceSlug, title, storageKey: key, mimeType })).id
}
