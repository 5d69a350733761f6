import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { incomingFolder, keepFile } from '../media/uploads.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import type { WorkspaceScene } from './scene.ts'

/** Puts a file into the library, as if the founder had uploaded it. */
export async function keepMedia(
  { services: { store }, accountId, founder, workspaceSlug }: WorkspaceScene,
  { title, bytes }: { title: string; bytes: Uint8Array },
): Promise<string> {
  const folder = incomingFolder(store)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const file = join(folder, randomUUID())
  await writeFile(file, bytes)
  const workspace = findWorkspace(store, accountId, workspaceSlug)
  const { key, mimeType } = await keepFile(store, workspace.id, file, '')
  return (await founder.uploadMedia({ workspaceSlug, title, storageKey: key, mimeType })).id
}
