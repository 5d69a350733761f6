// The application for a plain browser, at the server's own address.
import type { IncomingMessage, ServerResponse } from 'node:http'
import send from 'send'

const POLICY = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self' data:",
  "img-src 'self' data: blob:",
  "media-src 'self' blob:",
  "connect-src 'self'",
  "frame-src 'self'",
  "object-src 'none'",
  "base-uri 'self'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ')

export function serveRenderer(
  folder: string | null,
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const notFound = (text: string) => {
    response.writeHead(404, { 'content-type': 'text/plain; charset=utf-8' })
    response.end(text)
  }
  if (request.method !== 'GET' && request.method !== 'HEAD') return notFound('Not found')
  response.setHeader('content-security-policy', POLICY)
  response.setHeader('x-content-type-options', 'nosniff')
  response.setHeader('referrer-policy', 'no-referrer')
  if (!folder) return notFound('The API server runs. The application’s pages are not built.')
  // Built assets carry a hash in their name and never change; the page itself is asked for every time.
  const immutable = path.startsWith('/assets/')
  send(request, path, { root: folder, immutable, maxAge: immutable ? '1y' : 0 })
    .on('error', () => notFound('Not found'))
    .on('directory', () => notFound('Not found'))
    .pipe(response)
}
