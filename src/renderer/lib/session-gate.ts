// Two refusals concern the whole window, whichever screen asked: an expired session and a client that is too old.
import { TRPCClientError } from '@trpc/client'
import { useSyncExternalStore } from 'react'

export interface SessionGateState {
  /** The message of the refusal that demanded a newer client. */
  updateRequired: string | null
  sessionExpired: boolean
}

let state: SessionGateState = { updateRequired: null, sessionExpired: false }
const listeners = new Set<() => void>()

function write(change: Partial<SessionGateState>) {
  state = { ...state, ...change }
  for (const listener of listeners) listener()
}

export const sessionGate = {
  get: () => state,
  subscribe(listener: () => void) {
    listeners.add(listener)
    return () => {
      listeners.delete(listener)
    }
  },
  /** The gate has acted on the expiry. */
  acknowledgeExpiry: () => write({ sessionExpired: false }),
  /** For tests: the state of a window that has just opened. */
  reset: () => write({ updateRequired: null, sessionExpired: false }),
}

export const useSessionGate = () => useSyncExternalStore(sessionGate.subscribe, sessionGate.get)

/** Reads one failed call on its way to the screen that asked. */
export function observeApiError(error: unknown): void {
  if (!(error instanceof TRPCClientError) || !error.data) return
  if (error.data.reason === 'CLIENT_UPDATE_REQUIRED') write({ updateRequired: error.message })
  else if (error.data.code === 'UNAUTHORIZED') write({ sessionExpired: true })
}
