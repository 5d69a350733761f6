import { type ReactNode, useEffect } from 'react'
import { authClient } from '../lib/auth-client.ts'
import { sessionGate, useSessionGate } from '../lib/session-gate.ts'
import { UpdateRequired } from './UpdateRequired.tsx'

export function SessionGate({ children }: { children: ReactNode }) {
  const { sessionExpired, updateRequired } = useSessionGate()
  useEffect(() => {
    if (!sessionExpired) return
    sessionGate.acknowledgeExpiry()
    authClient.signOut().catch(() => {})
  }, [sessionExpired])
  return updateRequired === null ? children : <UpdateRequired message={updateRequired} />
}
