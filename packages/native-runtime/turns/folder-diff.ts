// What a Build has changed in its working folder and not committed, as the founder reviews it.
import path from 'node:path'
import { git } from '../repositories/git.ts'
import { gitRootsOf } from '../repositories/repositories.ts'

const LONGEST = 1_000_000
const NEW_FILES = 200
/** Each takes a process of git's. */
const AT_ONCE = 8
/** What a repository's settings could start stays off, in repositories within it too; files are shown as they are. */
const PLAIN = [
  '--no-ext-diff',
  '--no-textconv',
  '--no-color',
  '--ignore-submodules=dirty',
  '--submodule=short',
]

/** Begins as no line of git's does. Without it a founder would take it that nothing changed. */
const NO_GIT = '… Git doesn’t look after this folder, so what changed in it can’t be shown here.\n'

export async function folderDiff(folder: string): Promise<string> {
  const diffs: string[] = []
  const roots = await gitRootsOf(folder).catch(() => null)
  if (roots?.length === 0) return NO_GIT
  for (const { root, label } of roots ?? []) {
    const prefix = label ? [`--src-prefix=a/${label}/`, `--dst-prefix=b/${label}/`] : []
    // Without a first commit there is nothing to compare with but the index.
    const base = await git(root, ['rev-parse', '--verify', '--quiet', 'HEAD']).then(
      () => ['HEAD'],
      () => [],
    )
    diffs.push(await git(root, ['diff', ...PLAIN, ...prefix, ...base, '--', '.']).catch(() => ''))
    const added = await git(root, ['ls-files', '--others', '--exclude-standard', '-z']).catch(() => '')
    const files = added.split('\0').filter(Boolean)
    for (let at = 0; at < Math.min(files.length, NEW_FILES); at += AT_ONCE) {
      const some = files.slice(at, Math.min(at + AT_ONCE, NEW_FILES))
      diffs.push(...(await Promise.all(some.map(file => newFile(root, file, prefix)))))
    }
    // The others by their names alone, as git's short status has them.
    for (const file of files.slice(NEW_FILES)) diffs.push(`?? ${label ? `${label}/` : ''}${file}\n`)
  }
  const diff = diffs.filter(Boolean).join('')
  return diff.length > LONGEST ? `${diff.slice(0, LONGEST)}\n… the rest is too long to show here\n` : diff
}

/** Git ends with 1 when two files differ, which these always do. */
const newFile = (root: string, file: string, prefix: string[]) =>
  git(root, ['diff', ...PLAIN, ...prefix, '--no-index', '--', '/dev/null', path.join('.', file)]).catch(
    (error: { code?: number; stdout?: string }) => (error.code === 1 ? (error.stdout ?? '') : ''),
  )
