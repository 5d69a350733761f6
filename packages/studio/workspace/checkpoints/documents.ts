import { sha256 } from '../files/hashed.ts'
import { SCREEN_ID } from '../store/identifiers.ts'
import { byName } from '../tree/scan.ts'
import type { CheckpointFile } from './blobs.ts'
import { assertRelativePath, byteLimit, MAX_FILE_BYTES, PAGE_DOCUMENT_KEY } from './record.ts'

function heldFile(path: string, contents: Uint8Array | string): CheckpointFile {
  const bytes =
    typeof contents === 'string'
      ? Buffer.from(contents)
      : Buffer.from(contents.buffer, contents.byteOffset, contents.byteLength)
  const hash = sha256(bytes)
  return { path, bytes: bytes.length, sha256: hash, read: () => ({ bytes, sha256: hash }) }
}

/** Documents come as a map or as a plain record. */
export type Documents<T> = ReadonlyMap<string, T> | Readonly<Record<string, T>>
const entriesOf = <T>(documents: Documents<T>): [string, T][] =>
  documents instanceof Map ? [...documents] : Object.entries(documents)

/** The exact files of a checkpoint whose committer doesn't want the working tree scanned. */
export const checkpointFilesFromDocuments = (documents: Documents<Uint8Array>): CheckpointFile[] =>
  entriesOf(documents)
    .sort(([a], [b]) => byName(a, b))
    .map(([path, contents]) => {
      assertRelativePath(path, 'checkpoint source')
      if (!(contents instanceof Uint8Array)) throw new Error('Checkpoint source document must be a buffer')
      if (contents.length > byteLimit(path)) throw new Error('Checkpoint source file exceeds its size limit')
      return heldFile(path, contents)
    })

/** One document for each screen, in the screens' order. */
export function validateProjectionDocuments(
  screens: readonly { id: string }[],
  documents: Documents<string>,
): CheckpointFile[] {
  const ids = screens.map(screen => screen.id)
  if (!ids.every(id => SCREEN_ID.test(id)) || new Set(ids).size !== ids.length)
    throw new Error('Invalid or duplicate workspace screen id')
  const byId = new Map(entriesOf(documents))
  if (byId.size !== ids.length || !ids.every(id => typeof byId.get(id) === 'string'))
    throw new Error('Projection documents must exactly match screens')
  return ids.map(id => {
    const file = heldFile(id, byId.get(id)!)
    if (file.bytes > MAX_FILE_BYTES) throw new Error('Checkpoint file exceeds 10 MiB')
    return file
  })
}

export const validatePageDocuments = (documents: Documents<string>): CheckpointFile[] =>
  entriesOf(documents).map(([key, document]) => {
    if (!PAGE_DOCUMENT_KEY.test(key)) throw new Error('Invalid page document key')
    return heldFile(key, document)
  })

/** Page documents can be built again, so their size never fails a commit; smallest first keeps the most. */
export function fitPageDocuments(files: readonly CheckpointFile[], budget: number): CheckpointFile[] {
  let left = budget
  return files
    .filter(file => file.bytes <= MAX_FILE_BYTES)
    .sort((a, b) => a.bytes - b.bytes)
    .filter(file => {
      const fits = file.bytes <= left
      if (fits) left -= file.bytes
      return fits
    })
}
