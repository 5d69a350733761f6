// The browser's only way out. Everything it asks for comes to this proxy on 127.0.0.1, which demands a password
// that is handed over the debugging pipe (never on a command line), knows each client by it, and refuses every host
// but our own. TLS ends here and speaks HTTP/2: a secure context, storage that survives restarts, and any number of
// event streams (over HTTP/1.1 a browser stops at six a host, and everything after them hangs).
import crypto from 'node:crypto'
import http from 'node:http'
import http2 from 'node:http2'
import type { AddressInfo, Socket } from 'node:net'
import type { AddressTranslation } from './addresses.ts'
import type { Certificate } from './certificate.ts'
import { answerStream, type SchemeHandler } from './scheme-stream.ts'

const WINDOW = 8 * 1024 * 1024

/** One browser context: the application's window, or one offscreen page. */
export interface BorderClient {
  readonly username: string
  readonly password: string
  close(): void
}

export interface Border {
  readonly port: number
  admit(handler: SchemeHandler): BorderClient
  close(): void
}

export async function openBorder(addresses: AddressTranslation, certificate: Certificate): Promise<Border> {
  const clients = new Map<string, http2.Http2SecureServer>()
  const sockets = new Set<Socket>()
  const proxy = http.createServer((_, response) => response.writeHead(403).end('Blocked'))

  proxy.on('connect', (request: http.IncomingMessage, socket: Socket, head: Buffer) => {
    socket.on('error', () => {})
    const origin = clients.get(request.headers['proxy-authorization'] ?? '')
    if (!origin) {
      const ask = 'Proxy-Authenticate: Basic realm="Quorvane"\r\nContent-Length: 0\r\nConnection: close'
      return socket.end(`HTTP/1.1 407 Sign in\r\n${ask}\r\n\r\n`)
    }
    const [host = '', port] = (request.url ?? '').split(':')
    if (port !== '443' || !addresses.isPageHost(host)) return socket.end('HTTP/1.1 403 Blocked\r\n\r\n')
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
    socket.setNoDelay(true)
    socket.write('HTTP/1.1 200 OK\r\n\r\n')
    if (head.length) socket.unshift(head)
    origin.emit('connection', socket)
  })
  await new Promise<void>((done, failed) => {
    proxy.once('error', failed)
    proxy.listen(0, '127.0.0.1', done)
  })

  return {
    port: (proxy.address() as AddressInfo).port,
    admit(handler) {
      const username = crypto.randomUUID()
      const password = crypto.randomBytes(24).toString('base64url')
      const authorization = `Basic ${Buffer.from(`${username}:${password}`).toString('base64')}`
      const sessions = new Set<http2.ServerHttp2Session>()
      const origin = http2.createSecureServer({
        key: certificate.key,
        cert: certificate.cert,
        // In megabytes, for all streams together; a session over it refuses every new request.
        maxSessionMemory: 1024,
        settings: { initialWindowSize: WINDOW, maxConcurrentStreams: 1000 },
      })
      origin.on('session', session => {
        sessions.add(session)
        session.on('close', () => sessions.delete(session)).on('error', () => {})
        session.setLocalWindowSize(WINDOW)
      })
      origin.on('stream', (stream, headers) => void answerStream(stream, headers, addresses, handler))
      clients.set(authorization, origin)
      return {
        username,
        password,
        close() {
          clients.delete(authorization)
          for (const session of sessions) session.destroy()
        },
      }
    },
    close() {
      proxy.close()
      for (const socket of sockets) socket.destroy()
    },
  }
}
