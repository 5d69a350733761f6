import { readFile, realpath, stat } from 'node:fs/promises'
import path from 'node:path'
import { isBelow } from '../is-below.ts'

/**
 * A linked working tree keeps its history with the tree that it was made from. None for a folder that only claims so:
 * the store must name it as well, be one of git's, and not hold the folder, whose own files could then say all that.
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
    const isLinked = path.dirname(own) === path.join(store, 'worktrees') && back === mark
    return isLinked && !isBelow(store, folder) && (await isGitStore(store)) ? store : null
  } catch {
    // An ordinary repository, or none.
    return null
  }
}

/** By the marks that git itself looks for; throws where one is missing. */
async function isGitStore(store: string) {
  const folders = await Promise.all(['objects', 'refs'].map(name => stat(path.join(store, name))))
  const head = await readFile(path.join(store, 'HEAD'), 'utf8')
  return folders.every(folder => folder.isDirectory()) && /^(ref:\s*refs\/|[0-9a-f]{40})/.test(head)
}
