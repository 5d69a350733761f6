// What a Build has changed in its working folder and not committed, as the founder reviews it.
import { stat } from 'node:fs/promises'
import path from 'node:path'
import { exists } from '../exists.ts'
import { ifInstalled } from '../repositories/filters.ts'
import { git } from '../repositories/git.ts'
import { gitRootsOf } from '../repositories/repositories.ts'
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
  // Set up for all repositories and not installed, it would keep git from showing any change.
  ...['-c', `filter.lfs.process=${ifInstalled('git-lfs filter-process')}`, '-c', 'filter.lfs.required=false'],
]
/** What a repository's settings could start stays off, in repositories within it too; files are shown as they are. */
const PLAIN = [
  '--no-ext-diff',
  '--no-textconv',
  '--no-color',
  // Also where the folder is a part of a larger repository.
  '--relative',
  '--ignore-submodules=dirty',
  '--submodule=short',
]

/** Begins as no line of git's does. Without it a founder would take it that nothing changed. */
const NO_GIT = '… Git doesn’t look after this folder, so what changed in it can’t be shown here.\n'

interface Repository {
  root: string
  /** Goes before its files' names: none, or a folder and "/". */
  inside: string
}

export async function folderDiff(folder: string): Promise<string> {
  const roots = await gitRootsOf(folder).catch(() => null)
  if (roots?.length === 0) return NO_GIT
  const diffs: string[] = []
  for (const { root, label } of roots ?? [])
    diffs.push(...(await changesIn({ root, inside: label ? `${label}/` : '' })))
  return fittingDiff(diffs.join(''))
}

async function changesIn(repository: Repository): Promise<string[]> {
  const diffs = [...(await changedFiles(repository)), ...(await newFiles(repository))]
  // Of a repository within this one git only tells what is committed there.
  for (const entry of await list(repository, '--stage')) {
    const within = /^160000 \S+ \d\t(.+)$/s.exec(entry)?.[1]
    const root = within && path.join(repository.root, within)
    if (root && (await exists(path.join(root, '.git'))))
      diffs.push(...(await changesIn({ root, inside: `${repository.inside}${within}/` })))
  }
  return diffs
}

async function changedFiles(repository: Repository) {
  const { root, inside } = repository
  // Before the first commit there was nothing, and all is new that was added for it.
  const commit = await git(root, ['rev-parse', '--verify', '--quiet', 'HEAD']).catch(() =>
    git(root, ['hash-object', '-t', 'tree', '/dev/null']),
  )
  const base = commit.trim()
  const named = await compare(repository, '--name-only', '-z', base, '--', '.').catch(() => '')
  const names = named.split('\0').filter(Boolean)
  const areLarge = await Promise.all(names.map(name => isLarge(path.join(root, name))))
  const large = names.filter((_, index) => areLarge[index])
  const without = large.map(name => `:(exclude,literal)${name}`)
  const diff = await compare(repository, base, '--', '.', ...without).catch(answered)
  // It ends where git has answered as much as it may.
  const shown = diff.match(/^diff --git /gm)?.length ?? 0
  const others = [...large, ...names.filter((_, index) => !areLarge[index]).slice(shown)]
  return [
    diff.replace(/[^\n]$/, '$&\n'),
    ...others.map(name => `diff --git a/${inside}${name} b/${inside}${name}\n${CUT}`),
  ]
}

async function newFiles(repository: Repository) {
  const names = await list(repository, '--others', '--exclude-standard')
  // By its name alone, as git's short status has it.
  const named = (name: string) => `?? ${repository.inside}${name}\n`
  const diffs: string[] = []
  for (let at = 0; at < Math.min(names.length, NEW_FILES); at += AT_ONCE) {
    const some = names.slice(at, Math.min(at + AT_ONCE, NEW_FILES)).map(name =>
      // Git ends with 1 when two files differ, which these always do. "-" would be what we tell it, and it would wait.
      compare(repository, '--no-index', '--', '/dev/null', name === '-' ? './-' : name).catch(
        error => answered(error) || named(name),
      ),
    )
    diffs.push(...(await Promise.all(some)))
  }
  return [...diffs, ...names.slice(NEW_FILES).map(named)]
}

const compare = ({ root, inside }: Repository, ...args: string[]) =>
  git(root, [...SETTINGS, 'diff', ...PLAIN, `--src-prefix=a/${inside}`, `--dst-prefix=b/${inside}`, ...args])

const list = async ({ root }: Repository, ...args: string[]) =>
  (await git(root, ['ls-files', '-z', ...args]).catch(() => '')).split('\0').filter(Boolean)

const answered = (error: { stdout?: string }) => error.stdout ?? ''

const isLarge = (file: string) =>
  stat(file).then(
    ({ size }) => size > LARGE,
    () => false,
  )
