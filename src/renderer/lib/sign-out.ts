import { useState } from 'react'
import { authClient } from './auth-client.ts'
import { ipcErrorMessage } from './errors.ts'

/** Signs out where the founder asked for it, and says there why it could not be done. */
export function useSignOut() {
  const [leaving, setLeaving] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  async function signOut() {
    setLeaving(true)
    setFailure(null)
    try {
      await authClient.signOut()
    } catch (cause) {
      setFailure(ipcErrorMessage(cause, 'You could not be signed out. Try again.'))
    }
    setLeaving(false)
  }
  return { signOut, leaving, failure }
}
