import { rmdir } from 'node:fs/promises'
import path from 'node:path'
import type { PreparedTurn } from '../engine-run.ts'

/** The folders on the way from the working folder down to what the agent may not touch. */
export function foldersAbove({ folder, untouchable }: Pick<PreparedTurn, 'folder' | 'untouchable'>) {
  const found = new Set<string>()
  for (const place of untouchable)
    for (let above = path.dirname(place); above !== folder; above = path.dirname(above)) found.add(above)
  return [...found]
}

/** Folders that Codex's sandbox keeps from being made; it hides them behind empty ones of its own. */
const KEPT_CLOSED = ['.git', '.codex', '.agents', '.aws']

/** How many turns work in a folder: what one's sandbox stands on must not vanish with the end of another. */
const atWork = new Map<string, number>()

/** A sandbox that was stopped leaves them behind, and an empty `.git` would make a repository of any folder. */
async function removeMountPoints(folders: string[]) {
  const places = folders.flatMap(folder => KEPT_CLOSED.map(name => path.join(folder, name)))
  // Only an empty folder can be removed so.
  await Promise.all(places.map(place => rmdir(place).catch(() => {})))
}

/** Clears the folder for a turn, and answers what clears it after the last one there. */
export async function enterFolder(turn: Parameters<typeof foldersAbove>[0]) {
  const { folder } = turn
  const mounted = [folder, ...foldersAbove(turn)]
  const others = atWork.get(folder) ?? 0
  atWork.set(folder, others + 1)
  if (!others) await removeMountPoints(mounted)
  return async () => {
    const left = atWork.get(folder)! - 1
    if (left) return void atWork.set(folder, left)
    atWork.delete(folder)
    await removeMountPoints(mounted)
  }
}
