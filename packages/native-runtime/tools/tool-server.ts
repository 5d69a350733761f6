// Serves Quorvane's own tools to one agent tool on this machine. Any program or web page here can reach a local
// port, so every request must bring the token, and must name this very address.
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { HostTool } from '../engines/engine.ts'

export interface ToolServer {
  url: string
  token: string
  close(): Promise<void>
}

export async function createNativePlannerMcpServer(tools: readonly HostTool[]): Promise<ToolServer> {
  const token = randomBytes(32).toString('base64url')
  const mayAsk = bearerCheck(token)
  let host = ''
  // The protocol's library is large: an application that starts no agent doesn't load it.
  const { serveTools } = await import('./serve-tools.ts')

  const http = createServer((request, response) => {
    if (request.headers.host !== host) return refuse(response, 403)
    if (!mayAsk(request.headers.authorization)) return refuse(response, 401)
    // Every request stands alone, so there is nothing to listen to or to end.
    if (request.method !== 'POST') return refuse(response, 405)
    serveTools(tools, request, response).catch(error => {
      console.warn('A request of an agent tool failed:', error)
      if (response.headersSent) response.destroy()
      else refuse(response, 500)
    })
  })
  // A tool may wait for the founder for as long as it takes.
  http.requestTimeout = 0
  await new Promise<void>((ready, fail) => {
    http.once('error', fail)
    http.listen(0, '127.0.0.1', ready)
  })
  host = `127.0.0.1:${(http.address() as AddressInfo).port}`

  return {
    url: `http://${host}/mcp`,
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

function refuse(response: ServerResponse, status: number) {
  response.writeHead(status, { connection: 'close' }).end()
}
