// An export comes from outside: whatever its pages name, only its own regular files are read.
import { readdirSync } from 'node:fs'
import { basename, extname, join, posix, resolve } from 'node:path'
import { entryAt } from '../workspace/files/durable.ts'
import { safeFilesystem } from '../workspace/files/safe-filesystem.ts'
import { symlinkSafeContainedPath } from '../workspace/store/contained-path.ts'

export const normalizeRef = (path: string): string => path.replaceAll('\\', '/').replace(/^\.\//, '')

/** An address of another scheme or host. */
export const isRemoteRef = (path: string): boolean => /^(?:[a-z][a-z0-9+.-]*:|\/\/)/i.test(path)

/** Where an address leads that stands in a file of the export, from the export's top. */
export function placeInExport(ref: string, file = ''): string {
  const path = normalizeRef(decoded(ref))
  return path.startsWith('/') ? posix.normalize(path.slice(1)) : posix.join(posix.dirname(file), path)
}

function decoded(address: string): string {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}

/** A page's file name as part of an id. */
export const screenStem = (fileName: string): string =>
  basename(fileName, extname(fileName))
    .normalize('NFKD')
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase() || 'page'

/** A folder that was unpacked a second time carries a counter. */
export const cleanImportName = (raw: string): string =>
  raw
    .trim()
    .replace(/\(\d+\)$/, '')
    .replace(/\s+/g, ' ')
    .trim() || 'Imported design'

/** The pages of an export or of an imported project. */
export const listExportPages = (folder: string): string[] =>
  readdirSync(folder, { withFileTypes: true })
    .filter(entry => entry.isFile() && !entry.name.startsWith('.') && /\.html?$/i.test(entry.name))
    .map(entry => entry.name)
    .sort((a, b) => a.localeCompare(b))

export class ExportFolder {
  readonly root: string
  /** Its files are also found below this folder, such as "app/", where a build expects to lie on its host. */
  base = ''

  constructor(sourceDir: string) {
    this.root = resolve(sourceDir)
    if (!entryAt(this.root)?.isDirectory()) throw new Error('Import source is not a directory')
  }

  #fileAt(path: string): string {
    const isBelowBase = this.base !== '' && path.startsWith(this.base) && !entryAt(join(this.root, path))
    return isBelowBase ? path.slice(this.base.length) : path
  }

  /** A file's size; nothing unless it is a regular file inside the export that no link leads to. */
  sizeOf(path: string): number | undefined {
    try {
      const entry = entryAt(symlinkSafeContainedPath(this.root, this.root, [this.#fileAt(path)]))
      return entry?.isFile() ? entry.size : undefined
    } catch {
      return undefined
    }
  }

  read(path: string): Buffer {
    const maxBytes = Number.MAX_SAFE_INTEGER
    const file = join(this.root, this.#fileAt(path))
    return safeFilesystem.readFile({ root: this.root, path: file, maxBytes, label: path }).bytes
  }

  readText = (path: string): string | undefined =>
    this.sizeOf(path) === undefined ? undefined : this.read(path).toString('utf8')
}

/** A file's place in the tree; nothing for one that the studio never serves, or that belongs to the studio. */
export function placeInTree(path: string): string | undefined {
  const place = posix.normalize(path)
  const isHidden = place.split('/').some(segment => segment.startsWith('.'))
  return isHidden || place.startsWith('_imported/') ? undefined : place
}
