// Who may talk to a server on the founder's own machine. Any web page can reach this port, so a page of a foreign
// site must neither change anything with the founder's cookies nor read by giving our address its own name.
import type { IncomingMessage } from 'node:http'

/** The origin of the desktop application's window; its main process sends it with every call. */
const DESKTOP = 'quorvane-app://app'

const LOCAL_HOST = /^(127\.0\.0\.1|localhost|\[::1\])(:\d+)?$/

export const requestOrigin = (request: IncomingMessage) => `http://${request.headers.host}`

/** Why the request is refused, or none. */
export function blocked(request: IncomingMessage, path: string): string | null {
  const { host = '', origin, cookie, 'sec-fetch-site': site = '' } = request.headers
  if (!LOCAL_HOST.test(host)) return 'This address is not the server’s own.'
  // Reads count too: opening a stream takes agent work. To a browser every port of this machine is the same site
  // and gets the founder's cookie, so only a link to the application itself may come from elsewhere.
  const isForeign = origin
    ? origin !== DESKTOP && origin !== requestOrigin(request)
    : ['same-site', 'cross-site'].includes(String(site)) && path !== '/'
  if (isForeign) return 'Calls from other sites are refused.'
  // Browsers name the origin of every call that changes something; without one, cookies prove nothing.
  const isRead = request.method === 'GET' || request.method === 'HEAD'
  return cookie && !origin && !isRead ? 'This call does not say where it comes from.' : null
}
