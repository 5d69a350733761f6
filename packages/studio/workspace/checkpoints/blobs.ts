import * as fs from 'node:fs'
import { join, sep } from 'node:path'
import { codeOf, entryAt, flushFolder, writeFlushed } from '../files/durable.ts'
import { knownHash, readHashed } from '../files/hashed.ts'
import type { ProjectReads } from '../store/project-reads.ts'
import type { BlobReference, BlobReferences } from './record.ts'

/** One content about to be recorded; it is read when its turn comes, so that memory stays flat. */
export interface CheckpointFile {
  /** A working-tree path, a screen id or a page document key. */
  path: string
  bytes: number
  /** When it is known without reading. */
  sha256?: string | undefined
  read(): { bytes: Buffer; sha256: string }
}

/** The project's blob folder; no link leads out of it. */
export const blobFolder = (store: ProjectReads, setId: string): string => store.checkpointPath(setId, 'blobs')

/** The bytes behind a reference, proved by their length and hash. */
export function readBlob(folder: string, reference: BlobReference, label = 'Checkpoint blob'): Buffer {
  const path = join(folder, reference.sha256)
  const entry = entryAt(path)
  if (!entry) throw new Error(`${label} is missing`)
  if (!entry.isFile()) throw new Error(`${label} is invalid`)
  const { bytes, sha256 } = readHashed(path)
  if (bytes.length !== reference.bytes || sha256 !== reference.sha256)
    throw new Error(`${label} hash mismatch`)
  return bytes
}

export const verifyBlob = (store: ProjectReads, setId: string, reference: BlobReference): Buffer =>
  readBlob(blobFolder(store, setId), reference)

// Thousands at each commit, which `join` would look at one by one.
const blobPath = (folder: string, { sha256 }: BlobReference) => folder + sep + sha256

/** Like reading, without a second look at a blob that is unchanged since it was last proved. */
function proveBlob(folder: string, reference: BlobReference, entry = blobEntry(folder, reference)): void {
  const hash = entry && knownHash(blobPath(folder, reference), entry)
  if (hash !== reference.sha256 || entry?.size !== reference.bytes) readBlob(folder, reference)
}

/** Contents that an earlier checkpoint recorded, for another use. */
export const recordedFiles = (folder: string, references: BlobReferences): CheckpointFile[] =>
  Object.entries(references).map(([path, reference]) => ({
    path,
    ...reference,
    read: () => ({ bytes: readBlob(folder, reference), sha256: reference.sha256 }),
  }))

const blobEntry = (folder: string, reference: BlobReference) => entryAt(blobPath(folder, reference))

/**
 * Stores every content of some groups once and answers a map for each group. New blobs are flushed in the incoming
 * folder and then linked to their names, so a partial one never stands there; one that is there already is kept, and
 * fails the caller when it is damaged.
 */
export function writeBlobs(
  folder: string,
  incoming: string,
  groups: readonly (readonly CheckpointFile[])[],
): BlobReferences[] {
  const stored = new Set<string>()
  const isStored = (reference: BlobReference) => {
    if (stored.has(reference.sha256)) return true
    const entry = blobEntry(folder, reference)
    if (!entry) return false
    proveBlob(folder, reference, entry)
    stored.add(reference.sha256)
    return true
  }
  const added: BlobReference[] = []
  let references: BlobReferences[] = []
  writeFlushed(add => {
    const store = (file: CheckpointFile): BlobReference => {
      const known = file.sha256 ? { sha256: file.sha256, bytes: file.bytes } : undefined
      if (known && isStored(known)) return known
      const { bytes, sha256 } = file.read()
      const reference = { sha256, bytes: bytes.length }
      if (isStored(reference)) return reference
      stored.add(sha256)
      added.push(reference)
      const temporary = join(incoming, sha256)
      add(temporary, bytes, () => publish(temporary, join(folder, sha256)))
      return reference
    }
    references = groups.map(files => Object.fromEntries(files.map(file => [file.path, store(file)])))
  })
  flushFolder(folder)
  for (const reference of added) proveBlob(folder, reference)
  return references
}

function publish(temporary: string, path: string): void {
  try {
    fs.linkSync(temporary, path)
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') throw error
  }
  fs.unlinkSync(temporary)
}
