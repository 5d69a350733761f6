import { useState } from 'react'
import { ipcErrorMessage } from './errors.ts'

/** Runs one call at a time and keeps the sentence of the last one that failed. */
export function useAttempt() {
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  async function attempt(work: () => Promise<unknown>, fallback: string) {
    setBusy(true)
    setFailure(null)
    try {
      await work()
    } catch (cause) {
      setFailure(ipcErrorMessage(cause, fallback))
    } finally {
      setBusy(false)
    }
  }
  return { busy, failure, attempt }
}
