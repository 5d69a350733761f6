// The runtime's own road to the API server: the session's token in a header, the same procedures as everyone.
import type { AppRouter } from '@quorvane/api-server'
import { createTRPCClient, httpLink, httpSubscriptionLink, splitLink } from '@trpc/client'
import { ClosingEventSource } from './closing-event-source.ts'

const APP_ORIGIN = 'quorvane-app://app'

export interface ApiAccess {
  apiUrl: string
  credential: string
  appVersion?: string
  /** Sends each request; a caller may add what it adds to every call of its own. */
  fetch?: typeof fetch
  signal?: AbortSignal
}

const headersOf = ({ credential, appVersion }: ApiAccess) => ({
  authorization: `Bearer ${credential}`,
  origin: APP_ORIGIN,
  ...(appVersion && { 'x-quorvane-client': 'desktop', 'x-quorvane-client-version': appVersion }),
})

/** Reads one of the founder's files. */
export async function readMedia(access: ApiAccess, mediaId: string, signal: AbortSignal) {
  const { body } = await openMedia(access, mediaId, signal)
  return body
}

/** The server answered, but not with the file. */
export class NoFile extends Error {}

/** The same with its type. */
export async function openMedia(access: ApiAccess, mediaId: string, signal?: AbortSignal) {
  const { apiUrl, fetch: send = fetch } = access
  const response = await send(`${apiUrl}/media/${encodeURIComponent(mediaId)}`, {
    headers: headersOf(access),
    redirect: 'error',
    signal,
  })
  if (!response.ok || !response.body) throw new NoFile('A file that you attached could not be read.')
  return { body: response.body, type: response.headers.get('content-type') ?? '' }
}

/** Sends a file of this device; the answer names it for the procedure that makes it a record. */
export async function sendFile(
  access: ApiAccess,
  { workspaceSlug, file }: { workspaceSlug: string; file: Blob },
  signal: AbortSignal,
): Promise<string> {
  const { apiUrl, fetch: send = fetch } = access
  const form = new FormData()
  form.set('workspaceSlug', workspaceSlug)
  form.set('kind', 'media')
  form.set('file', file, 'film')
  // Written down here, since a road of the caller's may know no forms but its own.
  const written = new Response(form)
  const response = await send(`${apiUrl}/upload`, {
    method: 'POST',
    headers: { ...headersOf(access), 'content-type': written.headers.get('content-type')! },
    body: await written.arrayBuffer(),
    redirect: 'error',
    signal,
  })
  const answer = (await response.json()) as { key?: string; error?: string }
  if (!answer.key) throw new Error(answer.error ?? 'The server did not take the film.')
  return answer.key
}

export function createApiClient(access: ApiAccess) {
  const { apiUrl, fetch: send = fetch, signal } = access
  const url = `${apiUrl}/trpc`
  const headers = headersOf(access)
  const sendBounded: typeof fetch = (input, init) =>
    send(input, {
      ...init,
      redirect: 'error',
      signal: AbortSignal.any([init?.signal, signal].filter(known => known != null)),
    })
  return createTRPCClient<AppRouter>({
    links: [
      splitLink({
        condition: operation => operation.type === 'subscription',
        true: httpSubscriptionLink({
          url,
          EventSource: ClosingEventSource,
          eventSourceOptions: {
            fetch: (input, init) =>
              send(input, { ...init, redirect: 'error', headers: { ...init.headers, ...headers } }),
          },
        }),
        false: httpLink({ url, headers, fetch: sendBounded as never }),
      }),
    ],
  })
}

export type ApiClient = ReturnType<typeof createApiClient>
