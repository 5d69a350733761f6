import type { RequestListener, Server } from 'node:http'
import { type AddressInfo, createServer, type Server as Listener } from 'node:net'

/** Answers with `take` from now on. No page that is just loading notices: the server may listen already. */
export async function listenOn(server: Server, port: number, take: RequestListener): Promise<string> {
  server.removeAllListeners('request').on('request', take)
  if (!server.listening) await listen(server, port)
  return `http://127.0.0.1:${portOf(server)}`
}

const portOf = (server: Server) => (server.address() as AddressInfo).port

/**
 * On both addresses that `localhost` stands for: a browser takes either, and would hand the founder's session to another
 * program on the one that is free.
 */
async function listen(server: Server, port: number) {
  await bind(server, port, '127.0.0.1')
  const other = createServer({ allowHalfOpen: true, noDelay: true }, socket =>
    server.emit('connection', socket),
  )
  try {
    await bind(other, portOf(server), '::1')
    server.once('close', () => other.close())
  } catch (cause) {
    // A machine without IPv6.
    if (['EADDRNOTAVAIL', 'EAFNOSUPPORT'].includes((cause as NodeJS.ErrnoException).code!)) return
    await new Promise(resolve => server.close(resolve))
    throw cause
  }
}

const bind = (server: Listener, port: number, host: string) =>
  new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(port, host, resolve)
  })
