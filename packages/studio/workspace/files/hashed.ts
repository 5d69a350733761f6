import { createHash } from 'node:crypto'
import * as fs from 'node:fs'
import { quietly } from './durable.ts'
import { FileMemory } from './file-memory.ts'
import type { FileVersion } from './operations.ts'

// Hashing 40 MB again on every commit would make a one-word change as slow as the first commit.
const hashes = new FileMemory<string>(100_000)

const NO_FOLLOW = fs.constants.O_RDONLY | (fs.constants.O_NOFOLLOW ?? 0)

export const sha256 = (contents: Uint8Array | string): string =>
  createHash('sha256').update(contents).digest('hex')

/** The hash of a file that is unchanged since it was last read here. */
export const knownHash = (path: string, entry: FileVersion): string | undefined => hashes.recall(path, entry)

/** Reads a file whole, never through a link. */
export function readHashed(path: string): { bytes: Buffer; sha256: string } {
  const descriptor = fs.openSync(path, NO_FOLLOW)
  try {
    const readAt = Date.now()
    const entry = fs.fstatSync(descriptor)
    const bytes = fs.readFileSync(descriptor)
    const hash = sha256(bytes)
    hashes.keep(path, entry, readAt, hash)
    return { bytes, sha256: hash }
  } finally {
    quietly(() => fs.closeSync(descriptor))
  }
}
