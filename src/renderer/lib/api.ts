import type { AppRouter } from '@quorvane/api-server'
import { notifyManager, QueryClient } from '@tanstack/react-query'
import { createTRPCClient } from '@trpc/client'
import type { inferRouterInputs } from '@trpc/server'
import { createTRPCContext } from '@trpc/tanstack-react-query'
import { desktopBridge } from './desktop.ts'
import { isNotFound } from './errors.ts'
import { eventStreams, gateLink, mediaLink, sharedSocket, transportLink } from './links.ts'
import { fetchOwn } from './own-server.ts'
import { API_URL } from './server-address.ts'

export const { TRPCProvider, useTRPC, useTRPCClient } = createTRPCContext<AppRouter>()

export type ApiInputs = inferRouterInputs<AppRouter>

const desktop = desktopBridge()

export const apiClient = createTRPCClient<AppRouter>({
  links: [
    gateLink,
    ...(desktop ? [mediaLink({ apiOrigin: desktop.apiOrigin, apiBase: API_URL })] : []),
    transportLink(API_URL, desktop ? eventStreams(API_URL) : sharedSocket(API_URL), fetchOwn),
  ],
})

// A pressed button is at work before the next press is heard: by default that is told one task too late.
notifyManager.setScheduler(queueMicrotask)

/** Freshness comes from the live streams and from what each change invalidates. */
export const createQueryClient = () =>
  new QueryClient({
    defaultOptions: {
      queries: {
        // Once; what isn't there needs no second look, and its screen says so at once.
        retry: (failures, error) => failures < 1 && !isNotFound(error),
        refetchOnWindowFocus: false,
        // The parts of a screen that mount one after the other share one read.
        staleTime: 10_000,
        // A screen visited in the last hour stands at once; the streams have marked what is stale in it.
        gcTime: 60 * 60_000,
        // The server may run on this machine, whatever the network says.
        networkMode: 'always',
      },
      mutations: { retry: false, networkMode: 'always' },
    },
  })

export const queryClient = createQueryClient()
