import { setTimeout as wait } from 'node:timers/promises'
import { TRPCClientError } from '@trpc/client'

export const retryDelay = (attempt: number) => Math.min(1000 * 2 ** attempt, 5000)

export const sentence = (error: unknown) => (error instanceof Error && error.message) || 'The work failed.'

export const refusal = (error: unknown): { code?: string; reason?: string } =>
  (error instanceof TRPCClientError && error.data) || {}

/** How often a call is repeated that breaks the server itself. */
const FAULTS = 4

/** Nobody answered, or the server can't write now, as on a full disk: that passes, however long it takes. */
const passes = (code?: string) => !code || code === 'SERVICE_UNAVAILABLE'

/**
 * Repeats a call that is harmless to repeat until the server answers; null when the signal ends it first. What the
 * server refuses is thrown, or answered by `refused`.
 */
export async function persist<Answer>(
  call: () => Promise<Answer>,
  signal: AbortSignal,
  refused?: (error: unknown) => Answer | null,
): Promise<Answer | null> {
  let faults = 0
  for (let tries = 0; !signal.aborted; tries++) {
    try {
      return await call()
    } catch (error) {
      const { code } = refusal(error)
      if (!passes(code) && (code !== 'INTERNAL_SERVER_ERROR' || ++faults > FAULTS)) {
        if (refused) return refused(error)
        throw error
      }
      await wait(retryDelay(tries), undefined, { signal }).catch(() => {})
    }
  }
  return null
}
