import type { FileVersion, SafeFilesystemOperations } from './operations.ts'
import { nodeSafeFilesystemOperations } from './operations.ts'
import { readBounded } from './read-bounded.ts'
import { writeAtomically } from './write-atomically.ts'

export interface SafeFileRead {
  root: string
  path: string
  maxBytes: number
  /** Begins every message about this target, unchanged. */
  label: string
}

export interface SafeFileWrite extends SafeFileRead {
  bytes: Uint8Array
  /** null: the target must not exist yet; a version: it must still be exactly that one. */
  expectedVersion?: FileVersion | null
}

/** Reads and writes single files below a root, refusing links and files that change meanwhile. */
export interface SafeFilesystem {
  readFile(input: SafeFileRead): { bytes: Buffer; canonicalPath: string; version: FileVersion }
  atomicWrite(input: SafeFileWrite): FileVersion
}

export const createSafeFilesystem = (operations: SafeFilesystemOperations): SafeFilesystem => ({
  readFile: input => readBounded(operations, input),
  atomicWrite: input => writeAtomically(operations, input),
})

export const safeFilesystem = createSafeFilesystem(nodeSafeFilesystemOperations)
