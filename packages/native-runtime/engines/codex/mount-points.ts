import { rmdir } from 'node:fs/promises'
import path from 'node:path'

/** Folders that Codex's sandbox keeps from being made; it hides them behind empty ones of its own. */
const KEPT_CLOSED = ['.git', '.codex', '.agents', '.aws']

/** How many turns work in a folder: what one's sandbox stands on must not vanish with the end of another. */
const atWork = new Map<string, number>()

/** A sandbox that was stopped leaves them behind, and an empty `.git` would make a repository of any folder. */
async function removeMountPoints(folder: string) {
  // Only an empty folder can be removed so.
  await Promise.all(KEPT_CLOSED.map(name => rmdir(path.join(folder, name)).catch(() => {})))
}

/** Clears the folder for a turn, and answers what clears it after the last one there. */
export async function enterFolder(folder: string) {
  const others = atWork.get(folder) ?? 0
  atWork.set(folder, others + 1)
  if (!others) await removeMountPoints(folder)
  return async () => {
    const left = atWork.get(folder)! - 1
    if (left) return void atWork.set(folder, left)
    atWork.delete(folder)
    await removeMountPoints(folder)
  }
}
