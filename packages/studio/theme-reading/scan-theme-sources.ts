// Collects the files that a codebase's theme is made of: what the founder chose, and what that imports from beside it.
// The first irregularity ends the scan with its reason, since half a theme would look like a whole one.
import { lstatSync, readdirSync, realpathSync } from 'node:fs'
import { isAbsolute, join, relative, resolve, sep } from 'node:path'
import { gitIgnoreTest, keepsSignIn, mayHoldSecrets } from '@quorvane/operating-contracts'
import type { ThemeSource } from '@shared/codebases.ts'
import { codebaseRootAvailability, hasSymlinkSegment } from '../codebases/availability.ts'
import { isWithin } from '../workspace/files/confinement.ts'
import { entryAt } from '../workspace/files/durable.ts'
import { safeFilesystem } from '../workspace/files/safe-filesystem.ts'
import { resolveRelativeImport } from './resolve-import.ts'
import { relativeSpecifiers } from './specifiers.ts'
import type { ThemeFile, ThemeFileKind } from './theme-file.ts'

const MAX_FILES = 500
const MAX_FILE_BYTES = 512 * 1024
const MAX_DEPTH = 8
const SKIP_DIRS = new Set([
  'node_modules',
  '.git',
  'dist',
  'build',
  'out',
  'coverage',
  '.next',
  '.turbo',
  '.expo',
  'vendor',
  'ios',
  'android',
  'Pods',
  'assets',
])

/** Tests, stories and typings state no design; they count only when somebody names them. */
export function kindFor(path: string, isNamed: boolean): ThemeFileKind | null {
  const name = path.toLowerCase()
  if (/\.s?css$/.test(name)) return 'css'
  if (name.endsWith('tokens.json')) return 'dtcg'
  const isAside = /\.(?:test|spec|stories)\./.test(name) || name.endsWith('.d.ts')
  return /\.[jt]sx?$/.test(name) && (isNamed || !isAside) ? 'js' : null
}

const refuse = (message: string): never => {
  throw new Error(message)
}

function requireRoot(repositoryRoot: string): string {
  const root = codebaseRootAvailability(repositoryRoot)
  if (root.available) return root.canonicalPath
  return refuse(
    root.reason === 'symlink' ? 'Repository root cannot be a symlink' : 'Repository root is unavailable',
  )
}

type Selections = readonly Pick<ThemeSource, 'kind' | 'relativePath'>[]

/** What git ignores stays closed too, but for stylesheets, which tools write from the tokens, and what was chosen as such. */
function closedIn(root: string, selections: Selections) {
  const isIgnored = gitIgnoreTest(rel => {
    const path = join(root, rel)
    return entryAt(path)?.isFile() ? read(root, path, rel).bytes.toString() : undefined
  })
  const chosen = selections.map(({ kind, relativePath }) => relativePath + (kind === 'directory' ? '/' : ''))
  const isChosen = (rel: string) =>
    chosen.some(one => one === rel || (one.endsWith('/') && rel.startsWith(one) && isIgnored(one)))
  return (rel: string, kind: ThemeFileKind | null) =>
    mayHoldSecrets(rel) || (kind !== 'css' && isIgnored(rel) && !isChosen(rel))
}

export function scanThemeSources(input: { repositoryRoot: string; selections: Selections }): ThemeFile[] {
  if (!input.selections.length) refuse('Choose theme sources first')
  const root = requireRoot(input.repositoryRoot)
  const files = new Map<string, ThemeFile>()
  /** The shortest way by which a file was reached: its imports are followed from there. */
  const depths = new Map<ThemeFile, number>()
  const queue: { file: ThemeFile; depth: number }[] = []
  const isClosed = closedIn(root, input.selections)

  function schedule(file: ThemeFile | null, depth: number) {
    if (!file || (depths.get(file) ?? Number.POSITIVE_INFINITY) <= depth) return
    if (depth > MAX_DEPTH) refuse(`${file.rel} exceeds the depth limit`)
    depths.set(file, depth)
    queue.push({ file, depth })
  }

  function load(path: string, rel: string, isNamed: boolean): ThemeFile | null {
    if (!isWithin(root, path)) refuse(`${rel} escapes the repository`)
    const entry = inspect(path, `${rel} could not be inspected`)
    if (entry.isSymbolicLink() || hasSymlinkSegment(root, path)) refuse(`${rel} is a symlink`)
    if (!entry.isFile()) refuse(`${rel} is not a file`)
    const kind = kindFor(rel, isNamed)
    if (isClosed(rel, kind)) return null
    if (!kind) return isNamed ? refuse(`${rel} has an unsupported theme source type`) : null
    if (entry.size > MAX_FILE_BYTES) refuse(`${rel} exceeds 512 KiB`)
    const known = files.get(realpathSync(path))
    if (known) return known
    const { bytes, canonicalPath } = read(root, path, rel)
    if (files.size >= MAX_FILES) refuse(`Theme source graph exceeds ${MAX_FILES} files`)
    const file: ThemeFile = { rel, content: bytes.toString('utf8'), kind }
    if (keepsSignIn(rel, () => file.content)) return null
    files.set(canonicalPath, file)
    return file
  }

  function walk(folder: string, rel: string, depth: number) {
    if (depth > MAX_DEPTH) refuse(`${rel} exceeds the depth limit`)
    for (const name of namesIn(folder, rel)) {
      const path = join(folder, name)
      const child = rel ? `${rel}/${name}` : name
      const entry = inspect(path, `${child} could not be inspected`)
      if (entry.isSymbolicLink()) refuse(`${child} is a symlink`)
      if (!entry.isDirectory()) schedule(load(path, child, false), 0)
      else if (!SKIP_DIRS.has(name) && !name.startsWith('.')) walk(path, child, depth + 1)
    }
  }

  for (const { kind, relativePath } of input.selections) {
    const path = resolve(root, relativePath)
    if (isAbsolute(relativePath) || !isWithin(root, path)) refuse(`${relativePath} escapes the repository`)
    const rel = relative(root, path).split(sep).join('/')
    const entry = entryAt(path) ?? refuse(`${rel} is missing`)
    if (entry.isSymbolicLink() || hasSymlinkSegment(root, path)) refuse(`${rel} is a symlink`)
    if (kind === 'directory') {
      if (!entry.isDirectory()) refuse(`${rel} is not a directory`)
      walk(path, rel, 0)
    } else {
      if (!entry.isFile()) refuse(`${rel} is not a file`)
      schedule(load(path, rel, true) ?? refuse(`${rel} may hold secrets and stays closed`), 0)
    }
  }

  // The queue grows while it is read.
  for (const { file, depth } of queue) {
    if (depths.get(file) !== depth) continue
    for (const specifier of relativeSpecifiers(file)) {
      const found = resolveRelativeImport(root, file.rel, specifier)
      schedule(load(found.absolutePath, found.relativePath, true), depth + 1)
    }
  }
  return [...files.values()].sort((a, b) => a.rel.localeCompare(b.rel))
}

function inspect(path: string, message: string) {
  try {
    return lstatSync(path)
  } catch {
    return refuse(message)
  }
}

function namesIn(folder: string, rel: string): string[] {
  try {
    return readdirSync(folder).sort((a, b) => a.localeCompare(b))
  } catch {
    return refuse(`${rel} could not be read`)
  }
}

function read(root: string, path: string, rel: string) {
  try {
    return safeFilesystem.readFile({ root, path, maxBytes: MAX_FILE_BYTES, label: rel })
  } catch (cause) {
    const { message } = cause as Error
    if (message.endsWith('exceeds its byte limit')) return refuse(`${rel} exceeds 512 KiB`)
    if (message.endsWith('could not be read safely')) return refuse(`${rel} could not be read`)
    throw cause
  }
}
