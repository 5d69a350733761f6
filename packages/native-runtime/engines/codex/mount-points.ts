import { rmdir } from 'node:fs/promises'
import path from 'node:path'

/** Folders that Codex's sandbox keeps from being made; it hides them behind empty ones of its own. */
const KEPT_CLOSED = ['.git', '.codex', '.agents', '.aws']

/** A sandbox that was stopped leaves them behind, and an empty `.git` would make a repository of any folder. */
export async function removeMountPoints(folder: string) {
  // Only an empty folder can be removed so.
  await Promise.all(KEPT_CLOSED.map(name => rmdir(path.join(folder, name)).catch(() => {})))
}
