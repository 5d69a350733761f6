import { dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { codeOf } from './durable.ts'
import type { FileMetadata, FileVersion, SafeFilesystemOperations } from './operations.ts'
import { sameIdentity, versionOf } from './operations.ts'

/** The one error of the safe file layer; callers tell refusals apart by the words of its message. */
export class SafeFilesystemError extends Error {
  override name = 'SafeFilesystemError'
}

export const refuse = (message: string): never => {
  throw new SafeFilesystemError(message)
}

/** Runs one platform call; its failure becomes the given sentence. */
export function attempt<T>(message: string, call: () => T): T {
  try {
    return call()
  } catch (error) {
    if (error instanceof SafeFilesystemError) throw error
    throw new SafeFilesystemError(message, { cause: error })
  }
}

/** Metadata of the path itself, or nothing when it is absent. */
function probe(
  operations: SafeFilesystemOperations,
  path: string,
  message: string,
): FileMetadata | undefined {
  try {
    return operations.lstat(path)
  } catch (error) {
    if (['ENOENT', 'ENOTDIR'].includes(codeOf(error) ?? '')) return undefined
    throw new SafeFilesystemError(message, { cause: error })
  }
}

export function assertBound(maxBytes: number): void {
  if (!Number.isSafeInteger(maxBytes) || maxBytes < 0) refuse('Filesystem byte bound is invalid')
}

/** At or below the base; a name that merely begins with two dots is inside. */
export function isWithin(base: string, path: string): boolean {
  const way = relative(base, path)
  return way === '' || (!isAbsolute(way) && way !== '..' && !way.startsWith(`..${sep}`))
}

export interface InspectedRoot {
  lexicalPath: string
  canonicalPath: string
  version: FileVersion
}

/** Links above the root are resolved; the root itself must not be one. */
export function inspectRoot(operations: SafeFilesystemOperations, root: string): InspectedRoot {
  const unavailable = 'Filesystem root is unavailable'
  const lexicalPath = resolve(root)
  const metadata = attempt(unavailable, () => operations.lstat(lexicalPath))
  if (metadata.isSymbolicLink()) refuse('Filesystem root is a symlink')
  if (!metadata.isDirectory()) refuse(unavailable)
  const canonicalPath = attempt(unavailable, () => operations.realpath(lexicalPath))
  return { lexicalPath, canonicalPath, version: versionOf(metadata) }
}

export function revalidateRoot(operations: SafeFilesystemOperations, root: InspectedRoot): void {
  const changed = 'Filesystem root changed during operation'
  const metadata = attempt(changed, () => operations.lstat(root.lexicalPath))
  const canonicalPath = attempt(changed, () => operations.realpath(root.lexicalPath))
  if (
    metadata.isSymbolicLink() ||
    !metadata.isDirectory() ||
    canonicalPath !== root.canonicalPath ||
    !sameIdentity(metadata, root.version)
  )
    refuse(changed)
}

/** The target's place below the canonical root. */
export function targetWithinRoot(root: InspectedRoot, path: string, label: string): string {
  const target = resolve(path)
  if (isWithin(root.lexicalPath, target)) return join(root.canonicalPath, relative(root.lexicalPath, target))
  if (isWithin(root.canonicalPath, target)) return target
  return refuse(`${label} escapes its filesystem root`)
}

/** Walks down to the target's folder, refusing links on the way; a write creates missing folders. */
export function assertDirectorySegments(
  operations: SafeFilesystemOperations,
  root: InspectedRoot,
  target: string,
  label: string,
  create: boolean,
): FileVersion {
  const parent = dirname(target)
  if (!isWithin(root.canonicalPath, parent)) refuse(`${label} escapes its filesystem root`)
  let current = root.canonicalPath
  for (const segment of relative(root.canonicalPath, parent).split(sep).filter(Boolean)) {
    current = join(current, segment)
    const uninspected = `${label} parent could not be inspected`
    let metadata = probe(operations, current, uninspected)
    if (!metadata && create) {
      createFolder(operations, current, uninspected)
      metadata = probe(operations, current, uninspected)
    }
    if (!metadata) return refuse(`${label} parent is unavailable`)
    if (metadata.isSymbolicLink()) refuse(`${label} parent contains a symlink`)
    if (!metadata.isDirectory()) refuse(`${label} parent is not a directory`)
    const canonical = attempt(`${label} parent could not be resolved`, () => operations.realpath(current))
    if (!isWithin(root.canonicalPath, canonical)) refuse(`${label} parent escapes its filesystem root`)
  }
  return versionOf(attempt(`${label} parent is unavailable`, () => operations.lstat(parent)))
}

// Another process may have created or removed the folder just now; the next look settles it.
function createFolder(operations: SafeFilesystemOperations, path: string, message: string): void {
  try {
    operations.mkdir(path)
  } catch (error) {
    if (!['EEXIST', 'ENOENT', 'ENOTDIR'].includes(codeOf(error) ?? ''))
      throw new SafeFilesystemError(message, { cause: error })
  }
}

export interface InspectedTarget {
  canonicalPath: string
  version: FileVersion
}

/** Nothing for an absent target; anything but a regular file inside the root is refused. */
export function inspectRegularTarget(
  operations: SafeFilesystemOperations,
  root: InspectedRoot,
  target: string,
  label: string,
): InspectedTarget | undefined {
  const metadata = probe(operations, target, `${label} could not be inspected`)
  if (!metadata) return undefined
  if (metadata.isSymbolicLink()) refuse(`${label} is a symlink`)
  if (!metadata.isFile()) refuse(`${label} is not a regular file`)
  const canonicalPath = attempt(`${label} could not be resolved`, () => operations.realpath(target))
  if (!isWithin(root.canonicalPath, canonicalPath)) refuse(`${label} escapes its filesystem root`)
  return { canonicalPath, version: versionOf(metadata) }
}

export function closeQuietly(operations: SafeFilesystemOperations, descriptor: number): void {
  try {
    operations.close(descriptor)
  } catch {
    // The outcome of the read or write is already settled.
  }
}
