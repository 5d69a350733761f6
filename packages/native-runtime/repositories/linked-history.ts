import { readFile, realpath } from 'node:fs/promises'
import path from 'node:path'

/**
 * A linked working tree keeps its history with the tree that it was made from. None for a folder that only claims so:
 * the store must name it as well.
 */
export async function linkedHistory(folder: string): Promise<string | null> {
  const read = (...way: string[]) => readFile(path.join(...way), 'utf8')
  try {
    const mark = path.join(folder, '.git')
    const named = /^gitdir: (.+)$/m.exec(await read(mark))?.[1]
    if (!named) return null
    const own = await realpath(path.resolve(folder, named))
    const store = await realpath(path.resolve(own, (await read(own, 'commondir')).trim()))
    const back = await realpath(path.resolve(own, (await read(own, 'gitdir')).trim()))
    return path.dirname(own) === path.join(store, 'worktrees') && back === mark ? store : null
  } catch {
    // An ordinary repository, or none.
    return null
  }
}
