import { APP_ORIGIN } from '@shared/addresses.ts'
import { EnvHttpProxyAgent, fetch } from 'undici'

export type ApiFetch = (request: Request) => Promise<Response>

// No time limit on an answer's head or body: an event stream may be silent for hours. Callers that want a
// limit set their own. The proxy settings of the environment apply, but never to this machine itself.
const agent = new EnvHttpProxyAgent({
  headersTimeout: 0,
  bodyTimeout: 0,
  noProxy: [process.env.no_proxy ?? process.env.NO_PROXY, 'localhost', '127.0.0.1', '[::1]']
    .filter(Boolean)
    .join(),
})

/**
 * The one way an API call leaves the main process. It passes the window's network stack by, so that no cookie
 * is attached and the declared origin stays as it is.
 */
export const apiFetch: ApiFetch = async request => {
  const headers = new Headers(request.headers)
  headers.set('origin', APP_ORIGIN)
  const answer = await fetch(request.url, {
    method: request.method,
    headers: [...headers],
    body: request.body as never,
    duplex: 'half',
    redirect: request.redirect,
    signal: request.signal,
    dispatcher: agent,
  })
  return answer as unknown as Response
}
