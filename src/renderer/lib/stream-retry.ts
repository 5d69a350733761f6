// Keeps a subscription alive. The library's own retry link never forgets its failures, so that after a bad
// hour every short interruption would wait the longest delay; and it takes a server's orderly end for ours.
import type { Operation, TRPCLink } from '@trpc/client'
import { TRPCClientError } from '@trpc/client'
import type { AnyRouter } from '@trpc/server'
import { observable, type Unsubscribable } from '@trpc/server/observable'

/** Asking again would get the same answer. */
const REFUSED = new Set(['UNAUTHORIZED', 'FORBIDDEN', 'NOT_FOUND', 'BAD_REQUEST'])
const LONGEST_WAIT = 5_000

/** Milliseconds before the n-th retry in a row. */
export const retryDelay = (retry: number) => Math.min(1_000 * 2 ** (retry - 1), LONGEST_WAIT)

const isRefusal = (error: TRPCClientError<AnyRouter>) => REFUSED.has(error.data?.code ?? '')

const resume = (op: Operation, lastEventId: string | undefined): Operation =>
  lastEventId === undefined ? op : { ...op, input: { ...(op.input as object), lastEventId } }

export function streamRetryLink<Router extends AnyRouter>(): TRPCLink<Router> {
  return () =>
    ({ op, next }) =>
      observable(observer => {
        let connection: Unsubscribable | undefined
        let timer: ReturnType<typeof setTimeout> | undefined
        let stopped = false
        let failures = 0
        let lastEventId: string | undefined
        let connectedAt: number | null = null

        const connect = () => {
          let over = false
          const lost = (error: TRPCClientError<Router>) => {
            if (stopped || over) return
            over = true
            connection?.unsubscribe()
            // A server that greets and then fails at once has not been a good connection.
            if (connectedAt !== null && Date.now() - connectedAt >= LONGEST_WAIT) failures = 0
            connectedAt = null
            failures += 1
            observer.next({ result: { type: 'state', state: 'connecting', error } })
            timer = setTimeout(connect, retryDelay(failures))
          }
          connection = next(resume(op, lastEventId)).subscribe({
            next(envelope) {
              const { result } = envelope
              if (result.type === 'stopped' || (result.type === 'state' && result.state === 'idle')) return
              // The browser would reconnect by itself, at its own pace and without end.
              if (result.type === 'state' && result.state === 'connecting' && result.error)
                return lost(result.error)
              if (result.type === 'started') connectedAt = Date.now()
              if (result.type === undefined || result.type === 'data') {
                failures = 0
                if ('id' in result && result.id) lastEventId = String(result.id)
              }
              observer.next(envelope)
            },
            error(error) {
              if (isRefusal(error)) observer.error(error)
              else lost(error)
            },
            complete: () => lost(new TRPCClientError('The server ended the stream.')),
          })
        }
        connect()
        return () => {
          stopped = true
          clearTimeout(timer)
          connection?.unsubscribe()
        }
      })
}
