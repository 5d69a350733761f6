import type { Dirent } from 'node:fs'
import { readdir, realpath } from 'node:fs/promises'
import path from 'node:path'

export interface RepositoryWithin {
  /** The arguments by which git finds it. */
  args: string[]
  /** What decides which programs git starts in it. */
  closed: string[]
}

interface Within {
  repositories: RepositoryWithin[]
  /** Where links lead. */
  linked: string[]
}

/** Every repository in a folder, however deep and whatever its name; links aren't followed. */
export async function repositoriesWithin(folder: string): Promise<Within> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((): Dirent[] => [])
  const names = new Set(entries.map(({ name }) => name))
  const at = (...wanted: string[]) =>
    wanted.filter(name => names.has(name)).map(name => path.join(folder, name))
  const here: RepositoryWithin[] = []
  if (names.has('.git')) here.push({ args: ['-C', folder], closed: at('.git') })
  // One without a working tree, or the store of one that lies elsewhere.
  if (at('HEAD', 'objects', 'refs').length === 3)
    here.push({ args: ['--git-dir', folder], closed: at('config', 'config.worktree', 'hooks') })
  const folders = entries.filter(entry => entry.isDirectory() && entry.name !== '.git')
  const links = entries.filter(entry => entry.isSymbolicLink())
  const [within, linked] = await Promise.all([
    Promise.all(folders.map(({ name }) => repositoriesWithin(path.join(folder, name)))),
    Promise.all(links.map(({ name }) => realpath(path.join(folder, name)).catch(() => []))),
  ])
  return {
    repositories: [...here, ...within.flatMap(({ repositories }) => repositories)],
    linked: [...linked.flat(), ...within.flatMap(({ linked }) => linked)],
  }
}
