import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { dirname, join } from 'node:path'
import {
  assertBound,
  assertDirectorySegments,
  attempt,
  closeQuietly,
  type InspectedTarget,
  inspectRegularTarget,
  inspectRoot,
  refuse,
  revalidateRoot,
  targetWithinRoot,
} from './confinement.ts'
import type { SafeFileWrite } from './file-requests.ts'
import type { FileVersion, SafeFilesystemOperations } from './operations.ts'
import { sameIdentity, sameVersion } from './operations.ts'

const CREATE_ONLY = constants.O_WRONLY | constants.O_CREAT | constants.O_EXCL | (constants.O_NOFOLLOW ?? 0)

export function writeAtomically(
  operations: SafeFilesystemOperations,
  { root: rootPath, path, bytes, maxBytes, label, expectedVersion }: SafeFileWrite,
): FileVersion {
  assertBound(maxBytes)
  if (bytes.length > maxBytes) refuse(`${label} exceeds its byte limit`)
  const root = inspectRoot(operations, rootPath)
  const target = targetWithinRoot(root, path, label)
  const folder = dirname(target)
  const folderVersion = assertDirectorySegments(operations, root, target, label, true)
  const inspect = () => inspectRegularTarget(operations, root, target, label)
  const before = inspect()
  if (expectedVersion !== undefined && !matches(before, expectedVersion ?? undefined))
    refuse(`${label} changed before write`)

  return attempt(`${label} could not be written safely`, () => {
    const temporary = join(folder, `.${randomUUID()}.tmp`)
    let renamed = false
    try {
      const written = writeTemporary(operations, temporary, bytes, label)
      assertSameFolder(operations, folder, folderVersion, label)
      revalidateRoot(operations, root)
      if (!matches(inspect(), before?.version)) refuse(`${label} changed before write`)
      operations.rename(temporary, target)
      renamed = true
      const after = inspect()
      if (!after || !sameIdentity(after.version, written) || after.version.size !== bytes.length)
        return refuse(`${label} changed while committing write`)
      revalidateRoot(operations, root)
      return after.version
    } finally {
      if (!renamed) removeQuietly(operations, temporary)
    }
  })
}

const matches = (target: InspectedTarget | undefined, version: FileVersion | undefined): boolean =>
  target && version ? sameVersion(target.version, version) : !target && !version

/** Flushed before it gets its name, so that a power cut can't leave an empty target. */
function writeTemporary(
  operations: SafeFilesystemOperations,
  path: string,
  bytes: Uint8Array,
  label: string,
): FileVersion {
  const descriptor = operations.open(path, CREATE_ONLY, 0o600)
  try {
    const created = operations.fstat(descriptor)
    if (!created.isFile()) refuse(`${label} temporary is not a regular file`)
    for (let offset = 0; offset < bytes.length; ) {
      const count = operations.write(descriptor, bytes, offset, bytes.length - offset)
      if (count <= 0) refuse(`${label} temporary write stalled`)
      offset += count
    }
    operations.fsync(descriptor)
    const written = operations.fstat(descriptor)
    if (!sameIdentity(written, created) || written.size !== bytes.length)
      refuse(`${label} temporary changed during write`)
    return written
  } finally {
    closeQuietly(operations, descriptor)
  }
}

function assertSameFolder(
  operations: SafeFilesystemOperations,
  folder: string,
  version: FileVersion,
  label: string,
): void {
  const now = operations.lstat(folder)
  if (
    now.isSymbolicLink() ||
    !now.isDirectory() ||
    !sameIdentity(now, version) ||
    operations.realpath(folder) !== folder
  )
    refuse(`${label} parent changed during write`)
}

function removeQuietly(operations: SafeFilesystemOperations, path: string): void {
  try {
    operations.remove(path)
  } catch {
    // The failure that led here says more.
  }
}
