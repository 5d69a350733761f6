// Two refusals concern the whole window, whichever screen asked: an expired session and a client that is too old.
import { TRPCClientError } from '@trpc/client'
import { sharedState } from './shared-state.ts'

export interface SessionGateState {
  /** The message of the refusal that demanded a newer client. */
  updateRequired: string | null
  sessionExpired: boolean
}

const state = sharedState<SessionGateState>({ updateRequired: null, sessionExpired: false })
const write = (change: Partial<SessionGateState>) => state.set({ ...state.get(), ...change })

export const sessionGate = {
  get: state.get,
  subscribe: state.subscribe,
  /** The gate has acted on the expiry. */
  acknowledgeExpiry: () => write({ sessionExpired: false }),
  /** For tests: the state of a window that has just opened. */
  reset: () => write({ updateRequired: null, sessionExpired: false }),
}

export const useSessionGate = state.useValue

/** Reads one failed call on its way to the screen that asked. */
export function observeApiError(error: unknown): void {
  if (!(error instanceof TRPCClientError) || !error.data) return
  if (error.data.reason === 'CLIENT_UPDATE_REQUIRED') write({ updateRequired: error.message })
  else if (error.data.code === 'UNAUTHORIZED') write({ sessionExpired: true })
}
