// A workspace's registered codebases, in one small file that is read afresh for every question.
import { randomUUID } from 'node:crypto'
import { lstatSync, mkdirSync, realpathSync } from 'node:fs'
import { basename, isAbsolute, join, relative, resolve, sep } from 'node:path'
import type { CodebaseReference, ThemeSource } from '@shared/codebases.ts'
import { isWithin } from '../workspace/files/confinement.ts'
import { entryAt, replaceFile } from '../workspace/files/durable.ts'
import { jsonText, keepUnreadable, readJson } from '../workspace/files/json.ts'
import {
  codebaseRootAvailability,
  hasSymlinkSegment,
  isThemeFile,
  type RootAvailability,
  themeSourceId,
} from './availability.ts'
import { readReferences } from './stored-references.ts'

/**
 * Turns the answer about a root into its canonical path or an error, so callers go on with a path
 * that was a real directory when it was looked at.
 */
function requireRoot(root: RootAvailability): string {
  if (root.available) return root.canonicalPath
  throw new Error(
    root.reason === 'symlink'
      ? 'Codebase reference cannot be a symlink'
      : 'Codebase reference is unavailable',
  )
}

function canonicalEntry(path: string) {
  try {
    const canonicalPath = realpathSync(path)
    return { canonicalPath, entry: lstatSync(canonicalPath) }
  } catch {
    throw new Error('Theme source is unavailable')
  }
}

/**
 * A registered folder that is gone gives undefined, which equals no canonical path, so `add`
 * passes over it instead of failing.
 */
const canonicalPathOf = (path: string): string | undefined => {
  const root = codebaseRootAvailability(path)
  return root.available ? root.canonicalPath : undefined
}

/**
 * Changes read the whole list, build a new one and write it back. The steps are synchronous, so no
 * other call in the same process comes between the read and the write.
 */
export class CodebaseStore {
  /** No folder between the storage root and the registry may be a link. */
  constructor(
    private readonly folder: string,
    private readonly storageRoot = folder,
  ) {}

  /** The registry's path, checked down from the storage root. */
  file(): string {
    // With storage root data and folder data/accounts/a/company, the walk looks at accounts, a,
    // company and codebases.json. The folder has to be absolute, since the last step is recognised
    // by comparing full paths.
    const file = join(this.folder, 'codebases.json')
    let current = resolve(this.storageRoot)
    for (const segment of relative(current, file).split(sep)) {
      current = join(current, segment)
      const entry = entryAt(current)
      if (entry?.isSymbolicLink()) throw new Error('Codebase registry cannot contain a symlink')
      // The last step must be a file and the ones before it directories. Steps that do not exist
      // yet pass, which lets the first write create them.
      if (entry && !(current === file ? entry.isFile() : entry.isDirectory()))
        throw new Error('Codebase registry has an invalid storage path')
    }
    return file
  }

  list(): CodebaseReference[] {
    // A registry that is no list reads as empty here. The file itself stays untouched until the
    // next write.
    return readReferences(readJson(this.file())) ?? []
  }

  byId(id: string): CodebaseReference | undefined {
    return this.list().find(reference => reference.id === id)
  }

  write(references: readonly CodebaseReference[]): void {
    const file = this.file()
    // Contents that cannot be read as a list are set aside first, because the replacement below
    // would destroy them.
    if (!readReferences(readJson(file))) keepUnreadable(file)
    mkdirSync(this.folder, { recursive: true, mode: 0o700 })
    replaceFile(file, jsonText(references))
  }

  /** A folder that is registered already keeps its reference, by whatever way it was reached. */
  add(folder: string): CodebaseReference {
    const path = resolve(folder)
    const canonicalPath = requireRoot(codebaseRootAvailability(path))
    const references = this.list()
    // The second comparison finds a folder registered under another spelling, such as one reached
    // through a link higher up.
    const known = references.find(
      reference => reference.path === path || canonicalPathOf(reference.path) === canonicalPath,
    )
    if (known) return known
    const added = {
      id: `cb-${randomUUID()}`,
      name: basename(path) || path,
      path,
      addedAt: new Date().toISOString(),
      themeSources: [],
    }
    this.write([...references, added])
    return added
  }

  remove(id: string): boolean {
    const references = this.list()
    const remaining = references.filter(reference => reference.id !== id)
    // Equal length means that no reference had this id, so the file is left alone.
    if (remaining.length === references.length) return false
    this.write(remaining)
    return true
  }

  /** All or none of the chosen paths. */
  addThemeSources(
    codebaseId: string,
    kind: ThemeSource['kind'],
    absolutePaths: readonly string[],
  ): CodebaseReference {
    return this.#change(codebaseId, reference => {
      // Every path is validated before the list is built. The first refusal throws out of
      // `#change` before its write, and so nothing of the choice is kept.
      const chosen = absolutePaths.map(path => this.validateThemeSource(reference, kind, path))
      // A Map keeps the last value of a key. The stored sources come after the chosen ones, so a
      // source chosen again keeps its first time.
      const byId = new Map([...chosen, ...reference.themeSources].map(source => [source.id, source]))
      return [...byId.values()].sort(inTreeOrder)
    })
  }

  removeThemeSource(codebaseId: string, sourceId: string): CodebaseReference {
    return this.#change(codebaseId, ({ themeSources }) => {
      const remaining = themeSources.filter(source => source.id !== sourceId)
      // Handing back the very same array tells `#change` that there is nothing to write.
      return remaining.length === themeSources.length ? themeSources : remaining
    })
  }

  validateThemeSource(
    { path }: Pick<CodebaseReference, 'path'>,
    kind: ThemeSource['kind'],
    chosen: string,
  ): ThemeSource {
    // Resolving first removes any climbing parts, so shop/../secret.css is judged as the path it
    // really names.
    if (!isAbsolute(chosen) || !isWithin(path, resolve(chosen)))
      throw new Error('Theme source is outside the codebase')
    const root = requireRoot(codebaseRootAvailability(path))
    // This has to come before the canonical path is taken, which follows links and would hide
    // them.
    if (hasSymlinkSegment(path, chosen)) throw new Error('Theme source contains a symlink')
    const { canonicalPath, entry } = canonicalEntry(chosen)
    // Both ends are canonical, so a link above the codebase does not distort the result. Slashes
    // on every platform keep the id the same for the same place.
    const relativePath = relative(root, canonicalPath).split(sep).join('/')
    if (kind === 'directory' && !entry.isDirectory()) throw new Error('Theme source must be a directory')
    if (kind === 'file' && !entry.isFile()) throw new Error('Theme source must be a file')
    if (kind === 'file' && !isThemeFile(relativePath))
      throw new Error('Theme source has an unsupported file type')
    // An empty path means the codebase itself. For the kind file the root has already been refused
    // as a directory, so this message is for directories.
    if (!relativePath) throw new Error('Choose a folder inside the codebase, not the codebase itself')
    return { id: themeSourceId(kind, relativePath), kind, relativePath, addedAt: new Date().toISOString() }
  }

  /** Writes only when the answer is another list. */
  #change(codebaseId: string, change: (reference: CodebaseReference) => ThemeSource[]): CodebaseReference {
    const references = this.list()
    const reference = references.find(({ id }) => id === codebaseId)
    if (!reference) throw new Error('Unknown codebase reference')
    const changed = { ...reference, themeSources: change(reference) }
    // Lists are compared by identity, so a callback that builds a new array causes a write even
    // when its contents are equal.
    if (changed.themeSources !== reference.themeSources)
      this.write(references.map(other => (other === reference ? changed : other)))
    return changed
  }
}

/** What lies in a folder before the folder, a folder before a file of the same path. */
function inTreeOrder(a: ThemeSource, b: ThemeSource): number {
  if (a.relativePath === b.relativePath) return a.kind === 'directory' ? -1 : 1
  // For src/theme and src the longer path begins with the shorter and goes first. Paths like lib
  // and src, where neither begins with the other, are left to localeCompare.
  if (a.relativePath.startsWith(b.relativePath)) return -1
  if (b.relativePath.startsWith(a.relativePath)) return 1
  return a.relativePath.localeCompare(b.relativePath)
}
