// Who may talk to a server on the founder's own machine. Any web page can reach this port, so a page of a foreign
// site must neither change anything with the founder's cookies nor read by giving our address its own name.
import type { IncomingMessage } from 'node:http'

/** The origin of the desktop application's window; its main process sends it with every call. */
const DESKTOP = 'quorvane-app://app'

const LOCAL_HOST = /^(127\.0\.0\.1|localhost|\[::1\])(:\d+)?$/

export const requestOrigin = (request: IncomingMessage) => `http://${request.headers.host}`

/** Why the request is refused, or none. */
export function blocked(request: IncomingMessage): string | null {
  const { host = '', origin, cookie } = request.headers
  if (!LOCAL_HOST.test(host)) return 'This address is not the server’s own.'
  if (request.method === 'GET' || request.method === 'HEAD') return null
  if (origin)
    return origin === DESKTOP || origin === requestOrigin(request)
      ? null
      : 'Calls from other sites are refused.'
  // Browsers name the origin of every such call; without one, cookies prove nothing.
  return cookie ? 'This call does not say where it comes from.' : null
}
