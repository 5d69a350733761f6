// The road of every call, in the order in which it passes from the screen to the server.
import type { AppRouter } from '@quorvane/api-server'
import {
  createWSClient,
  httpBatchLink,
  httpSubscriptionLink,
  splitLink,
  type TRPCLink,
  wsLink,
} from '@trpc/client'
import { observable, tap } from '@trpc/server/observable'
import { normalizeDesktopMedia } from './media.ts'
import { liveConnection, requireOwnServer } from './own-server.ts'
import { observeApiError } from './session-gate.ts'
import { retryDelay, streamRetryLink } from './stream-retry.ts'

/** Node refuses a request line and headers above 16 kB together; a larger batch goes as two. */
const LONGEST_ADDRESS = 12_000

/** Only errors that nobody below mends pass here. */
export const gateLink: TRPCLink<AppRouter> =
  () =>
  ({ op, next }) =>
    next(op).pipe(tap({ error: observeApiError }))

export const mediaLink =
  ({ apiOrigin, apiBase }: { apiOrigin: string; apiBase: string }): TRPCLink<AppRouter> =>
  () =>
  ({ op, next }) =>
    observable(observer =>
      next(op).subscribe({
        ...observer,
        next(envelope) {
          const { result } = envelope
          const carriesData = (result.type === undefined || result.type === 'data') && 'data' in result
          observer.next(
            carriesData
              ? {
                  ...envelope,
                  result: { ...result, data: normalizeDesktopMedia(result.data, apiOrigin, apiBase) },
                }
              : envelope,
          )
        },
      }),
    )

/** One connection for each subscription. */
export const eventStreams = (apiBase: string): TRPCLink<AppRouter> =>
  httpSubscriptionLink<AppRouter, typeof EventSource>({
    url: `${apiBase}/trpc`,
    eventSourceOptions: { withCredentials: true },
  })

/** One connection for all of them: a plain browser has few, and its tabs share those. */
export const sharedSocket = (apiBase: string): TRPCLink<AppRouter> =>
  wsLink<AppRouter>({
    client: createWSClient({
      async url() {
        await requireOwnServer()
        return `${apiBase.replace(/^http/, 'ws')}/trpc`
      },
      ...liveConnection,
      retryDelayMs: attempt => retryDelay(attempt + 1),
      lazy: { enabled: true, closeMs: 1_000 },
      keepAlive: { enabled: true, intervalMs: 15_000, pongTimeoutMs: 10_000 },
    }),
  })

const batches = (apiBase: string, request: typeof fetch) =>
  httpBatchLink<AppRouter>({
    url: `${apiBase}/trpc`,
    maxURLLength: LONGEST_ADDRESS,
    fetch: (address, options) => request(address, { ...options, credentials: 'include' } as RequestInit),
  })

/** The transports: a reconnecting stream for subscriptions, one batched request for calls made together. */
export const transportLink = (
  apiBase: string,
  streams: TRPCLink<AppRouter>,
  request: typeof fetch = (...args) => fetch(...args),
): TRPCLink<AppRouter> =>
  splitLink({
    condition: op => op.type === 'subscription',
    true: [streamRetryLink<AppRouter>(), streams],
    // A batch is as slow as its slowest call, so those that say `slow` travel by themselves.
    false: splitLink({
      condition: op => op.context.slow === true,
      true: batches(apiBase, request),
      false: batches(apiBase, request),
    }),
  })
