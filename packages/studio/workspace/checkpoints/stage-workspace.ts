import { mkdirSync, readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { CANVAS_STATE_FILE } from '../canvases/canvas-state.ts'
import { entryAt, writeFlushed } from '../files/durable.ts'
import { knownHash, readHashed } from '../files/hashed.ts'
import { makeWritable, removeTree } from '../files/remove-tree.ts'
import type { WorkspaceSet } from '../store/records.ts'
import { readBlob } from './blobs.ts'
import type { Publication } from './publication.ts'
import { assertRelativePath, type BlobReference, type BlobReferences } from './record.ts'

/**
 * Makes a checkpoint's files the working tree when the publication is done. Most restores change a few files among
 * many, so what is right already stays where it is.
 */
export function stageWorkspace(
  publication: Publication,
  workspace: string,
  blobs: string,
  files: BlobReferences,
  origin: WorkspaceSet['origin'],
): void {
  // Through a link the restore would reach somebody else's files.
  if (!entryAt(workspace)?.isDirectory()) removeTree(workspace)
  mkdirSync(workspace, { recursive: true })
  const { unwanted, missing } = compareFolder(workspace, folderOf(files))
  // Older checkpoints of an import don't record the packages that it brought, which its pages need all the same.
  const stays = (path: string) =>
    origin === 'import' && basename(path) === 'node_modules' && !missing.some(([wanted]) => wanted === path)
  for (const path of unwanted) if (!stays(path)) publication.remove(`workspace/${path}`)
  writeFlushed(add => {
    const build = (target: string, wanted: Wanted) => {
      if (!(wanted instanceof Map)) return add(target, readBlob(blobs, wanted))
      mkdirSync(target)
      for (const [name, inner] of wanted) build(join(target, name), inner)
    }
    for (const [path, wanted] of missing) build(publication.add(`workspace/${path}`), wanted)
  })
}

/** A file's contents, or a folder with its entries by name. */
type Wanted = BlobReference | Folder
type Folder = Map<string, Wanted>

function folderOf(files: BlobReferences): Folder {
  const root: Folder = new Map()
  for (const [path, reference] of Object.entries(files)) {
    assertRelativePath(path, 'checkpoint')
    const names = path.split('/')
    const fileName = names.pop()!
    let folder = root
    for (const name of names) {
      const inner = folder.get(name) ?? new Map()
      if (!(inner instanceof Map)) throw new Error('Invalid checkpoint path')
      folder.set(name, inner)
      folder = inner
    }
    folder.set(fileName, reference)
  }
  return root
}

interface Differences {
  unwanted: string[]
  missing: [path: string, wanted: Wanted][]
  keepsSomething: boolean
}

/** A folder of which nothing can stay is replaced as one. */
function compareFolder(folder: string, wanted: Folder, prefix = ''): Differences {
  const differences: Differences = { unwanted: [], missing: [], keepsSomething: false }
  const names = new Set(wanted.keys())
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const { name } = entry
    const path = join(folder, name)
    const next = wanted.get(name)
    // A read-only folder can neither be changed nor moved.
    if (entry.isDirectory()) makeWritable(path)
    if (next instanceof Map && entry.isDirectory()) {
      const inner = compareFolder(path, next, `${prefix}${name}/`)
      if (inner.keepsSomething) {
        names.delete(name)
        differences.unwanted = differences.unwanted.concat(inner.unwanted)
        differences.missing = differences.missing.concat(inner.missing)
        differences.keepsSomething = true
        continue
      }
    } else if (entry.isFile() && (next ? holds(path, next) : prefix + name === CANVAS_STATE_FILE)) {
      // The saved arrangement of an imported canvas belongs to the project, though no checkpoint records it.
      names.delete(name)
      differences.keepsSomething = true
      continue
    }
    differences.unwanted.push(prefix + name)
  }
  for (const name of names) differences.missing.push([prefix + name, wanted.get(name)!])
  return differences
}

/** A file that has a second name elsewhere could be changed through it. */
function holds(path: string, wanted: Wanted): boolean {
  if (wanted instanceof Map) return false
  const entry = entryAt(path)
  if (!entry?.isFile() || entry.nlink > 1 || entry.size !== wanted.bytes) return false
  return (knownHash(path, entry) ?? readHashed(path).sha256) === wanted.sha256
}
