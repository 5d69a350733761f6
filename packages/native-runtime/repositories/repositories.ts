// Registered folders of code, and where the git repositories in them begin.
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { exists } from '../exists.ts'
import { git } from './git.ts'

export interface RepoRow {
  id: string
  fullName: string
  localPath: string
}

export interface RepositoryContext {
  workspaceId: string
  ownerId: string
  repositories: readonly RepoRow[]
}

export const isRepoRow = (value: unknown): value is RepoRow =>
  typeof value === 'object' && value !== null && 'localPath' in value && 'fullName' in value && 'id' in value

/** As agents know them: where several have one name, each is called by its folder. */
export const namedApart = (repositories: readonly RepoRow[]) =>
  repositories.map(row => {
    const isSame = (name: string) => name.toLowerCase() === row.fullName.toLowerCase()
    const isShared = repositories.some(({ id, fullName }) => id !== row.id && isSame(fullName))
    return isShared ? { ...row, fullName: row.localPath } : row
  })

export const NONE_REGISTERED =
  'No repository is registered. The founder adds the product’s folder in the design studio, under “Theme” with “Add codebase…”.'

/** The named repository, or the only one; otherwise what to do instead. */
export function resolveRepo(
  context: Pick<RepositoryContext, 'repositories'>,
  name?: string,
): RepoRow | { error: string } {
  const repositories = namedApart(context.repositories)
  if (repositories.length === 0) return { error: NONE_REGISTERED }
  if (!name) {
    const [only] = repositories
    return only && repositories.length === 1
      ? only
      : { error: `Name a repository: ${namesOf(repositories)}.` }
  }
  const wanted = name.trim().toLowerCase()
  const found = repositories.find(({ fullName }) => fullName.toLowerCase() === wanted)
  return found ?? { error: `There is no repository "${name}". Registered: ${namesOf(repositories)}.` }
}

const namesOf = (repositories: readonly RepoRow[]) =>
  repositories.map(({ fullName }) => `"${fullName}"`).join(', ')

export interface GitRoot {
  root: string
  /** The sub-folder's name in a folder of repositories; none for one repository. */
  label: string | undefined
}

export async function gitRootsOf(localPath: string): Promise<GitRoot[]> {
  // A registered folder may also lie inside a larger repository.
  const inside = await git(localPath, ['rev-parse', '--is-inside-work-tree']).catch(() => '')
  if (inside.trim() === 'true') return [{ root: localPath, label: undefined }]
  const folders = (await readdir(localPath, { withFileTypes: true })).filter(entry => entry.isDirectory())
  const roots = folders.map(({ name }) => ({ root: path.join(localPath, name), label: name }))
  const isRoot = await Promise.all(roots.map(({ root }) => exists(path.join(root, '.git'))))
  return roots.filter((_, index) => isRoot[index]).sort((a, b) => (a.label < b.label ? -1 : 1))
}
