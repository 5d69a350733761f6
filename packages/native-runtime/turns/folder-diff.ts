// What a Build has changed in its working folder and not committed, as the founder reviews it.
import { stat } from 'node:fs/promises'
import path from 'node:path'
import { exists } from '../exists.ts'
import { git } from '../repositories/git.ts'
import { type GitRoot, gitRootsOf } from '../repositories/repositories.ts'
import { CUT, fittingDiff } from './fitting-diff.ts'

const NEW_FILES = 200
/** Each takes a process of git's. */
const AT_ONCE = 8
/** Larger files are only named: a single one could be more than git may answer. */
const LARGE = 8_000_000
const SETTINGS = [
  // Names stand as they are, in any script.
  ...['-c', 'core.quotePath=false'],
  // It holds for new files only.
  ...['-c', `core.bigFileThreshold=${LARGE}`],
]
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
  const roots = await gitRootsOf(folder).catch(() => null)
  if (roots?.length === 0) return NO_GIT
  const diffs: string[] = []
  for (const root of roots ?? []) diffs.push(...(await changesIn(root)))
  return fittingDiff(diffs.join(''))
}

async function changesIn({ root, label }: GitRoot): Promise<string[]> {
  const inside = label ? `${label}/` : ''
  const look = (...args: string[]) =>
    git(root, [
      ...[...SETTINGS, 'diff', ...PLAIN, `--src-prefix=a/${inside}`, `--dst-prefix=b/${inside}`],
      ...args,
    ])
  const list = async (...args: string[]) =>
    (await git(root, ['ls-files', '-z', ...args]).catch(() => '')).split('\0').filter(Boolean)
  // Without a first commit there is nothing to compare with but the index.
  const base = await git(root, ['rev-parse', '--verify', '--quiet', 'HEAD']).then(
    () => ['HEAD'],
    () => [],
  )
  const changed = (await look('--name-only', '-z', ...base, '--', '.').catch(() => ''))
    .split('\0')
    .slice(0, -1)
  const areLarge = await Promise.all(changed.map(file => isLarge(path.join(root, file))))
  const large = changed.filter((_, index) => areLarge[index])
  const without = large.map(file => `:(exclude,top,literal)${file}`)
  const diff = await look(...base, '--', '.', ...without).catch(answered)
  // It ends where git has answered as much as it may.
  const told = diff.match(/^diff --git /gm)?.length ?? 0
  const untold = [...large, ...changed.filter((_, index) => !areLarge[index]).slice(told)]
  const heads = untold.map(file => `diff --git a/${inside}${file} b/${inside}${file}\n${CUT}`)
  const diffs = [diff.replace(/[^\n]$/, '$&\n'), ...heads]
  const added = await list('--others', '--exclude-standard')
  // By its name alone, as git's short status has it.
  const name = (file: string) => `?? ${inside}${file}\n`
  for (let at = 0; at < Math.min(added.length, NEW_FILES); at += AT_ONCE) {
    const some = added.slice(at, Math.min(at + AT_ONCE, NEW_FILES))
    const shown = some.map(file =>
      // Git ends with 1 when two files differ, which these always do.
      look('--no-index', '--', '/dev/null', path.join('.', file)).catch(
        error => answered(error) || name(file),
      ),
    )
    diffs.push(...(await Promise.all(shown)))
  }
  diffs.push(...added.slice(NEW_FILES).map(name))
  // Of a repository within this one git only tells what is committed there.
  for (const entry of await list('--stage')) {
    const within = /^160000 \S+ \d\t(.+)$/s.exec(entry)?.[1]
    if (within && (await exists(path.join(root, within, '.git'))))
      diffs.push(...(await changesIn({ root: path.join(root, within), label: inside + within })))
  }
  return diffs
}

const answered = (error: { stdout?: string }) => error.stdout ?? ''

const isLarge = (file: string) =>
  stat(file).then(
    ({ size }) => size > LARGE,
    () => false,
  )
