import type { RequestListener, Server } from 'node:http'
import type { AddressInfo } from 'node:net'

/** Answers with `take` from now on. No page that is just loading notices: the server may listen already. */
export async function listenOn(server: Server, port: number, take: RequestListener): Promise<string> {
  server.removeAllListeners('request').on('request', take)
  if (!server.listening)
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject).listen(port, '127.0.0.1', resolve)
    })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}
