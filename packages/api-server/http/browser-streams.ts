// The live streams of a plain browser. A browser holds only six connections to one server, over all of its tabs, and
// every event stream would take one for good. All streams of a tab share one web socket instead, which has no such limit.
import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'
import { applyWSSHandler } from '@trpc/server/adapters/ws'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Context } from '../context.ts'
import { appRouter } from '../router.ts'
import { enterByDoor } from './door.ts'
import { blocked } from './origin-rule.ts'

const LARGEST_MESSAGE = 1024 ** 2

export function serveBrowserStreams(
  server: Server,
  {
    sessionOf,
    contextOf,
  }: { sessionOf(request: IncomingMessage): string | null; contextOf(request: IncomingMessage): Context },
) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_MESSAGE })
  const sessions = new WeakMap<WebSocket, string | null>()
  applyWSSHandler({
    wss: sockets,
    router: appRouter,
    createContext: ({ req }) => contextOf(req),
    keepAlive: { enabled: true, pingMs: 15_000, pongWaitMs: 30_000 },
  })
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    // Node.js lets go of the socket here: an error that nobody hears would end the server.
    socket.on('error', () => {})
    enterByDoor(request)
    const [path = ''] = (request.url ?? '').split('?')
    // A page always says where it comes from when it opens a socket; nobody else has use for one.
    if (path !== '/trpc' || !request.headers.origin || blocked(request, path))
      // A caller that never hangs up would keep the server from closing.
      return socket.end('HTTP/1.1 403 Forbidden\r\ncontent-length: 0\r\nconnection: close\r\n\r\n', () =>
        socket.destroy(),
      )
    sockets.handleUpgrade(request, socket, head, opened => {
      sessions.set(opened, sessionOf(request))
      sockets.emit('connection', opened, request)
    })
  })
  return {
    end(ends: (sessionId: string | null) => boolean) {
      for (const socket of sockets.clients) if (ends(sessions.get(socket) ?? null)) socket.terminate()
    },
  }
}
