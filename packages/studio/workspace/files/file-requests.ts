import type { FileVersion } from './operations.ts'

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
