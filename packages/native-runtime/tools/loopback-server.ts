// Serves one agent tool on this machine. Any program or web page here can reach a local port, so every request must
// bring the token, and must name this very address.
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface LoopbackServer {
  url: string
  token: string
  close(): Promise<void>
}

export async function startLoopbackServer(
  answer: (request: IncomingMessage, response: ServerResponse) => void,
): Promise<LoopbackServer> {
  const token = randomBytes(32).toString('base64url')
  const mayAsk = bearerCheck(token)
  let host = ''
  const http = createServer((request, response) => {
    if (request.headers.host !== host) return refuse(response, 403)
    if (!mayAsk(request.headers.authorization)) return refuse(response, 401)
    answer(request, response)
  })
  // A tool may wait for the founder for as long as it takes.
  http.requestTimeout = 0
  // Models think between two calls, and one that came while its line was being closed was lost.
  http.keepAliveTimeout = 0
  await new Promise<void>((ready, fail) => {
    http.once('error', fail)
    http.listen(0, '127.0.0.1', ready)
  })
  host = `127.0.0.1:${(http.address() as AddressInfo).port}`
  return {
    url: `http://${host}`,
    token,
    close: () =>
      new Promise(closed => {
        http.close(() => closed())
        http.closeAllConnections()
      }),
  }
}

function bearerCheck(token: string) {
  const digest = (text: string) => createHash('sha256').update(text).digest()
  const expected = digest(`Bearer ${token}`)
  return (header = '') => timingSafeEqual(digest(header), expected)
}

export function refuse(response: ServerResponse, status: number) {
  response.writeHead(status, { connection: 'close' }).end()
}
