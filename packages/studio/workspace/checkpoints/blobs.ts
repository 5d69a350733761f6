import * as fs from 'node:fs'
import { join } from 'node:path'
import { codeOf, entryAt, flushFolder, writeFlushed } from '../files/durable.ts'
import { knownHash, readHashed } from '../files/hashed.ts'
import type { WorkspaceStore } from '../store/workspace-store.ts'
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
export const blobFolder = (store: WorkspaceStore, setId: string): string =>
  store.checkpointPath(setId, 'blobs')

/** The bytes behind a reference, proved by their length and hash. */
export function readBlob(folder: string, reference: BlobReference): Buffer {
  const path = join(folder, reference.sha256)
  const entry = entryAt(path)
  if (!entry) throw new Error('Checkpoint blob is missing')
  if (!entry.isFile()) throw new Error('Checkpoint blob is invalid')
  const { bytes, sha256 } = readHashed(path)
  if (bytes.length !== reference.bytes || sha256 !== reference.sha256)
    throw new Error('Checkpoint blob hash mismatch')
  return bytes
}

export const verifyBlob = (store: WorkspaceStore, setId: string, reference: BlobReference): Buffer =>
  readBlob(blobFolder(store, setId), reference)

/** Like reading, without a second look at a blob that is unchanged since it was last proved. */
export function proveBlob(
  folder: string,
  reference: BlobReference,
  entry = blobEntry(folder, reference),
): void {
  const hash = entry && knownHash(join(folder, reference.sha256), entry)
  if (hash !== reference.sha256 || entry?.size !== reference.bytes) readBlob(folder, reference)
}

const blobEntry = (folder: string, { sha256 }: BlobReference) => entryAt(join(folder, sha256))

/**
 * Stores every content once. New blobs are flushed in the incoming folder and then linked to their names, so a
 * partial one never stands there; one that is there already is kept, and fails the caller when it is damaged.
 */
export function writeBlobs(
  folder: string,
  incoming: string,
  files: readonly CheckpointFile[],
): BlobReference[] {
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
  fs.mkdirSync(incoming)
  const references = files.map(({ sha256, bytes }) => (sha256 ? { sha256, bytes } : undefined))
  writeFlushed(add => {
    for (const [index, file] of files.entries()) {
      const known = references[index]
      if (known && isStored(known)) continue
      const { bytes, sha256 } = file.read()
      const reference = { sha256, bytes: bytes.length }
      references[index] = reference
      if (isStored(reference)) continue
      stored.add(sha256)
      added.push(reference)
      const temporary = join(incoming, sha256)
      add(temporary, bytes, () => publish(temporary, join(folder, sha256)))
    }
  })
  flushFolder(folder)
  for (const reference of added) proveBlob(folder, reference)
  return references as BlobReference[]
}

function publish(temporary: string, path: string): void {
  try {
    fs.linkSync(temporary, path)
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') throw error
  }
  fs.unlinkSync(temporary)
}

export const referenceMap = (
  files: readonly CheckpointFile[],
  references: readonly BlobReference[],
): BlobReferences => Object.fromEntries(files.map((file, index) => [file.path, references[index]!]))
