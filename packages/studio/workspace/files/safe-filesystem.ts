import type { SafeFileRead, SafeFileWrite } from './file-requests.ts'
import type { FileVersion, SafeFilesystemOperations } from './operations.ts'
import { nodeSafeFilesystemOperations } from './operations.ts'
import { readBounded } from './read-bounded.ts'
import { writeAtomically } from './write-atomically.ts'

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
