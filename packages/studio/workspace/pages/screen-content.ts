// What a screen looked like at a checkpoint. A component's document holds its code and styles, but only names its
// pictures; an HTML page names its stylesheets and scripts, too. Both would look unchanged after a change of nothing
// else.
import { posix } from 'node:path'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { verifyBlob } from '../checkpoints/blobs.ts'
import type { BlobReference, BlobReferences, WorkspaceCheckpoint } from '../checkpoints/record.ts'
import { quietly } from '../files/durable.ts'
import { sha256 } from '../files/hashed.ts'
import { isPlainPath, LONGEST_PATH } from '../store/contained-path.ts'
import type { ProjectReads } from '../store/project-reads.ts'

/** Other pages only lie behind links. Brackets end a name, but for those of a browser's second download. */
const PART =
  /["'(=]\s*([^"'()=<>\s][^"'()=<>?#]*(?:\(\d+\)[^"'()=<>?#]*)?\.(?:css|[cm]?[jt]sx?|json|svg|png|jpe?g|gif|webp|avif|woff2?))\b/gi
const NAMES_PARTS = /\.(?:html?|css|[cm]?[jt]sx?)$/i
const PICTURE = /\.(?:svg|png|jpe?g|gif|webp|avif)$/i

/** Components name each other without what the file's name ends with. */
const MODULE = /\b(?:from|import)[\s(]*['"](\.\.?\/[^'"?#]+)['"]/g
const MODULE_ENDINGS = ['.tsx', '.ts', '.jsx', '.js', '/index.tsx', '/index.ts', '/index.jsx', '/index.js']

// Neighbouring checkpoints share the references of files that are the same.
const named = new WeakMap<BlobReference, string[]>()

const pictures = new WeakMap<WorkspaceCheckpoint, string>()

/** Tells whether two checkpoints hold the same pictures; empty without any. */
function picturesIn(checkpoint: WorkspaceCheckpoint): string {
  const known = pictures.get(checkpoint)
  if (known !== undefined) return known
  const found = Object.entries(checkpoint.files).filter(([path]) => PICTURE.test(path))
  const all = found.length ? sha256(found.map(([path, file]) => `${path} ${file.sha256}`).join('\0')) : ''
  pictures.set(checkpoint, all)
  return all
}

export class ScreenContents {
  private readonly components = new Map<string, string>()

  constructor(
    private readonly store: ProjectReads,
    private readonly setId: string,
  ) {}

  hashOf(
    checkpoint: WorkspaceCheckpoint,
    { id, sourcePath }: Pick<WorkspaceScreen, 'id' | 'sourcePath'>,
  ): string | undefined {
    const document = checkpoint.projections[id]?.sha256
    if (!document) return undefined
    if (/\.html?$/i.test(sourcePath)) return this.withParts(document, checkpoint, sourcePath)
    const pictures = picturesIn(checkpoint)
    if (!pictures) return document
    // The same document names the same pictures, and most versions share both.
    const key = [sourcePath, document, pictures].join('\0')
    const known = this.components.get(key) ?? this.withParts(document, checkpoint, sourcePath, PICTURE)
    this.components.set(key, known)
    return known
  }

  private withParts(
    document: string,
    checkpoint: WorkspaceCheckpoint,
    sourcePath: string,
    counts = /./,
  ): string {
    const { files } = checkpoint
    const parts = this.partsOf(checkpoint, sourcePath)
      .filter(path => Object.hasOwn(files, path) && counts.test(path))
      .map(path => files[path]!.sha256)
    return parts.length ? sha256([document, ...parts].join('\0')) : document
  }

  /** What a screen's source names, and what that names in turn; also files that aren't there. */
  partsOf({ files }: WorkspaceCheckpoint, sourcePath: string): string[] {
    const found = new Set([sourcePath])
    for (const path of found) {
      if (!NAMES_PARTS.test(path) || !Object.hasOwn(files, path)) continue
      // A script names pictures from the page that runs it.
      const from = new Set([path, sourcePath].map(file => posix.dirname(file)))
      for (const name of this.namesIn(files[path]!))
        for (const part of name.startsWith('/')
          ? [name.slice(1)]
          : [...from].map(folder => posix.join(folder, name)))
          if (isPlainPath(part)) found.add(moduleAt(files, part))
    }
    found.delete(sourcePath)
    return [...found]
  }

  private namesIn(file: BlobReference): string[] {
    const known = named.get(file)
    if (known) return known
    const names: string[] = []
    // A damaged file has a message of its own where it is needed.
    quietly(() => {
      const text = verifyBlob(this.store, this.setId, file).toString('utf8')
      for (const [, name] of [...text.matchAll(PART), ...text.matchAll(MODULE)])
        if (name!.length <= LONGEST_PATH) names.push(decoded(name!))
    })
    named.set(file, names)
    return names
  }
}

const moduleAt = (files: BlobReferences, path: string): string =>
  [path, ...MODULE_ENDINGS.map(ending => path + ending)].find(file => Object.hasOwn(files, file)) ?? path

function decoded(address: string): string {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}
