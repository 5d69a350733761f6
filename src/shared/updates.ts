export interface UpdateState {
  status: 'idle' | 'checking' | 'available' | 'downloaded' | 'error'
  /** ISO time of the last finished check. */
  checkedAt?: string
  nextVersion?: string
  message?: string
}

export type UpdateStatus = UpdateState & { version: string; supported: boolean }
