// Forwards the renderer's calls to the API server with the session token, which the renderer never sees. No
// byte fetched with one token reaches the renderer once the token has changed.
import type { SchemeRequest } from '@quorvane/desktop-platform'
import { APP_ORIGIN } from '@shared/addresses.ts'
import type { ApiFetch } from './api-fetch.ts'
import { apiPathAllowed } from './api-paths.ts'
import { clientHeaders } from './client-request.ts'
import { blocked, refuse } from './refusals.ts'
import { type SessionCall, SessionCalls } from './session-calls.ts'

export interface ApiForwardingSettings {
  apiOrigin: string
  appVersion: string
  developmentOrigin: string | null
  getToken(): string | null
  fetch: ApiFetch
  /** Hears of every forwarded POST that the server answered. */
  onMutation(): void
}

const PASSED_TO_SERVER = ['accept', 'content-type', 'range', 'if-range', 'last-event-id']
const PASSED_TO_PAGE = [
  'content-type',
  'content-range',
  'accept-ranges',
  'content-disposition',
  'etag',
  'last-modified',
]
// Whatever the server stores must never act as a page of the application.
const ANSWER_POLICY = {
  'cache-control': 'no-store',
  'x-content-type-options': 'nosniff',
  'content-security-policy': "sandbox; default-src 'none'; frame-ancestors 'none'",
}

export function createApiForwarding(config: ApiForwardingSettings) {
  const calls = new SessionCalls()

  const crossOrigin = (initiator: string | null): Record<string, string> =>
    initiator === APP_ORIGIN || initiator === null
      ? {}
      : {
          'access-control-allow-origin': initiator,
          'access-control-allow-credentials': 'true',
          'access-control-allow-methods': 'GET, HEAD, POST',
          'access-control-allow-headers': 'content-type, last-event-id, range, trpc-accept',
        }

  async function forward(request: SchemeRequest, url: URL): Promise<Response> {
    const known = request.initiator === APP_ORIGIN || request.initiator === config.developmentOrigin
    if (request.initiator === null || !known) return blocked()
    const cors = crossOrigin(request.initiator)
    if (request.method === 'OPTIONS') return new Response(null, { status: 204, headers: cors })
    const path = url.pathname.slice('/api'.length)
    if (!apiPathAllowed(path, request.method)) return blocked()
    const token = config.getToken()
    if (!token) return refuse(401, 'Sign in required')

    const call = calls.open()
    const sessionChanged = () => call.aborted || config.getToken() !== token
    const give = (status: number, sentence: string) => {
      calls.end(call)
      return refuse(status, sentence, cors)
    }

    let answer: Response
    try {
      answer = await config.fetch(
        new Request(`${config.apiOrigin}${path}${url.search}`, {
          method: request.method,
          headers: {
            ...copied(request.headers, PASSED_TO_SERVER),
            ...clientHeaders(token, config.appVersion),
          },
          body: request.method === 'GET' || request.method === 'HEAD' ? null : request.body,
          redirect: 'manual',
          signal: AbortSignal.any([request.signal, call.signal]),
          duplex: 'half',
        } as RequestInit),
      )
    } catch {
      return sessionChanged() ? give(401, 'Session changed') : give(503, 'Connection unavailable')
    }
    const discard = () => answer.body?.cancel().catch(() => {})

    if (sessionChanged()) {
      void discard()
      return give(401, 'Session changed')
    }
    if (request.method === 'POST') config.onMutation()
    if (answer.status >= 300 && answer.status <= 399) {
      void discard()
      return give(502, 'Redirect blocked')
    }

    const head = {
      status: answer.status,
      statusText: answer.statusText,
      headers: { ...copied(answer.headers, PASSED_TO_PAGE), ...cors, ...ANSWER_POLICY },
    }
    if (answer.body) return new Response(restream(answer.body, call, sessionChanged), head)
    calls.end(call)
    return new Response(null, head)
  }

  /** Passes the body on piece by piece, as fast as the renderer reads it. */
  function restream(body: ReadableStream<Uint8Array>, call: SessionCall, sessionChanged: () => boolean) {
    const reader = call.readFrom(body)
    const stop = () => {
      calls.end(call)
      call.abort()
    }
    return new ReadableStream<Uint8Array>(
      {
        async pull(controller) {
          const piece = await reader.read().catch(() => null)
          // Asked first: the end of an aborted body must not pass for the end of the answer.
          if (sessionChanged()) {
            stop()
            controller.error(new Error('Session changed.'))
          } else if (!piece) {
            stop()
            controller.error(new Error('Connection interrupted.'))
          } else if (piece.done) {
            calls.end(call)
            controller.close()
          } else {
            controller.enqueue(piece.value)
          }
        },
        cancel: stop,
      },
      { highWaterMark: 0 },
    )
  }

  return { forward, abortSessionRequests: () => calls.abortAll() }
}

function copied(headers: Headers, names: string[]): Record<string, string> {
  const entries = names.map(name => [name, headers.get(name)] as const)
  return Object.fromEntries(entries.filter((entry): entry is [string, string] => Boolean(entry[1])))
}
