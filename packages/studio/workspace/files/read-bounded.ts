import { constants } from 'node:fs'
import {
  assertBound,
  assertDirectorySegments,
  attempt,
  closeQuietly,
  inspectRegularTarget,
  inspectRoot,
  refuse,
  revalidateRoot,
  targetWithinRoot,
} from './confinement.ts'
import type { SafeFileRead } from './file-requests.ts'
import type { FileVersion, SafeFilesystemOperations } from './operations.ts'
import { sameVersion, versionOf } from './operations.ts'

const PIECE = 64 * 1024
const READ_ONLY = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0)

export function readBounded(
  operations: SafeFilesystemOperations,
  { root: rootPath, path, maxBytes, label }: SafeFileRead,
): { bytes: Buffer; canonicalPath: string; version: FileVersion } {
  assertBound(maxBytes)
  const root = inspectRoot(operations, rootPath)
  const target = targetWithinRoot(root, path, label)
  assertDirectorySegments(operations, root, target, label, false)
  const before = inspectRegularTarget(operations, root, target, label)
  if (!before) return refuse(`${label} is unavailable`)
  if (before.version.size > maxBytes) refuse(`${label} exceeds its byte limit`)

  return attempt(`${label} could not be read safely`, () => {
    const descriptor = operations.open(target, READ_ONLY)
    try {
      const opened = operations.fstat(descriptor)
      if (!opened.isFile()) refuse(`${label} is not a regular file`)
      if (!sameVersion(opened, before.version)) refuse(`${label} changed during read`)
      if (opened.size > maxBytes) refuse(`${label} exceeds its byte limit`)

      const bytes = readPieces(operations, descriptor, maxBytes)
      if (bytes.length > maxBytes) refuse(`${label} exceeds its byte limit`)

      const read = operations.fstat(descriptor)
      const after = inspectRegularTarget(operations, root, target, label)
      if (
        after?.canonicalPath !== before.canonicalPath ||
        !sameVersion(read, opened) ||
        !sameVersion(after.version, opened)
      )
        refuse(`${label} changed during read`)
      revalidateRoot(operations, root)
      return { bytes, canonicalPath: before.canonicalPath, version: versionOf(opened) }
    } finally {
      closeQuietly(operations, descriptor)
    }
  })
}

/** Reads at most one byte more than the bound, which proves that the file grew past it. */
function readPieces(operations: SafeFilesystemOperations, descriptor: number, maxBytes: number): Buffer {
  const pieces: Buffer[] = []
  let total = 0
  while (total <= maxBytes) {
    const piece = Buffer.allocUnsafe(Math.min(PIECE, maxBytes + 1 - total))
    const count = operations.read(descriptor, piece, 0, piece.length)
    if (count === 0) break
    pieces.push(piece.subarray(0, count))
    total += count
  }
  return Buffer.concat(pieces, total)
}
