import { TRPCClientError } from '@trpc/client'

export const NO_CONNECTION = 'Quorvane could not reach its server. Check your connection and try again.'

/** The sentence a screen shows for a failed API call. */
export function apiErrorMessage(error: unknown): string {
  if (error instanceof TRPCClientError) return (error.data && error.message) || NO_CONNECTION
  return (error instanceof Error && error.message) || 'Something went wrong.'
}

/** Nobody answered: the same question may have an answer later. */
export const isUnanswered = (error: unknown): boolean => error instanceof TRPCClientError && !error.data

/** The server holds no such record, or none that this account may see. */
export const isNotFound = (error: unknown): boolean =>
  error instanceof TRPCClientError && error.data?.code === 'NOT_FOUND'

/** The route where something older must be settled before this can be done. */
export const placeToSettle = (error: unknown): string | null =>
  (error instanceof TRPCClientError && error.data?.place) || null

/** Something must be set up first; trying again alone doesn't help. */
export const isPrecondition = (error: unknown): boolean =>
  error instanceof TRPCClientError && error.data?.code === 'PRECONDITION_FAILED'

/** The same for anything that may have failed on the way to the server; the fallback is for a wordless failure. */
export const failureMessage = (cause: unknown, fallback: string): string =>
  cause instanceof Error && cause.message ? apiErrorMessage(cause) : fallback

/** The sentence a screen shows for a failed bridge call: the handler's own, without the bridge's wrapper. */
export function ipcErrorMessage(cause: unknown, fallback: string): string {
  const text = cause instanceof Error ? cause.message : String(cause ?? '')
  return (
    text
      .replace(/^Error invoking remote method '[^']*':\s*/, '')
      .replace(/^[A-Za-z]*Error:\s*/, '')
      .trim() || fallback
  )
}

export const unwrapIpcError = (cause: unknown, fallback: string) =>
  new Error(ipcErrorMessage(cause, fallback), { cause })
