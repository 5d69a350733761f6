// The publishing service for tests and for developers without an account: it keeps state, and fails as the real one
// does. What it publishes can be looked at in `state`.
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { startAccounts } from './accounts.ts'
import { startAds } from './ads.ts'
import { type Fault, Refused, type Route } from './answers.ts'
import { startInbox } from './inbox.ts'
import { startPosts } from './posts.ts'

export const STAND_IN_KEY = 'sk_stand_in_key'

export async function startZernio({ now = () => new Date(), port = 0 } = {}) {
  const faults: Fault[] = []
  const requests: { method: string; path: string }[] = []
  const ears = { async hear(_asked: string) {} }
  let address = ''
  const at = { now, address: () => address }
  const accounts = startAccounts(at.address)
  const platformOf = (accountId: string) => accounts.find(accountId).platform
  const posts = startPosts(at)
  const inbox = startInbox(at, platformOf)
  const ads = startAds(platformOf)
  const routes: Route[] = [
    // For whoever develops against it: what should go wrong next.
    ['POST', '/faults', ({ body }) => ({ faults: faults.push(body as unknown as Fault) })],
    ...accounts.routes,
    ...posts.routes,
    ...inbox.routes,
    ...ads.routes,
  ]

  function faultOf(request: string): Fault | undefined {
    const fault = faults.find(({ on }) => request.startsWith(on))
    if (fault?.times !== undefined && --fault.times <= 0) faults.splice(faults.indexOf(fault), 1)
    return fault
  }

  function answer({ headers }: IncomingMessage, given: Buffer, method: string, url: URL) {
    if (url.pathname.startsWith('/files/')) {
      // The real one keeps files elsewhere, where our key must never arrive.
      if (headers.authorization) throw new Refused(400, 'Only one authentication is allowed.')
      posts.state.files.set(url.href, given)
      return {}
    }
    if (url.pathname.startsWith('/v1/') && headers.authorization !== `Bearer ${STAND_IN_KEY}`)
      throw new Refused(401, 'Unauthorized', { type: 'authentication_error' })
    const body = given.length ? (JSON.parse(given.toString()) as Record<string, unknown>) : {}
    for (const [verb, pattern, route] of routes) {
      const path = verb === method && matching(pattern, url.pathname)
      if (path) return route({ path, query: Object.fromEntries(url.searchParams), body, headers })
    }
    throw new Refused(404, `There is no ${method} ${url.pathname}.`)
  }

  const server = createServer(async (request, response) => {
    const { method = 'GET' } = request
    const url = new URL(request.url ?? '/', address)
    requests.push({ method, path: url.pathname })
    const given = await buffer(request)
    await ears.hear(`${method} ${url.pathname}`)
    const send = (status: number, body: unknown, headers = {}) =>
      response.writeHead(status, { 'content-type': 'application/json', ...headers }).end(JSON.stringify(body))
    const fault = faultOf(`${method} ${url.pathname}`)
    if (fault?.does === 'dropped') return request.socket.destroy()
    if (typeof fault?.does === 'number') {
      const reset = Math.ceil(Date.now() / 1000)
      return send(fault.does, { error: 'Not now', ...fault.body }, { 'x-ratelimit-reset': reset })
    }
    try {
      const found = answer(request, given, method, url)
      if (fault?.does === 'lost') request.socket.destroy()
      else send(200, found)
    } catch (cause) {
      if (cause instanceof Refused) send(cause.status, { error: cause.message, ...cause.more })
      else send(500, { error: String(cause) })
    }
  })
  await new Promise<void>(done => server.listen(port, '127.0.0.1', done))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    address,
    key: STAND_IN_KEY,
    accounts: accounts.state,
    posts: posts.state,
    hashOfFile: posts.hashOfFile,
    inbox: inbox.state,
    ads: ads.state,
    faults,
    requests,
    /** Its "hear" is told of each request before anything comes of it. */
    ears,
    async close() {
      server.closeAllConnections()
      await new Promise(done => server.close(done))
    },
  }
}
export type ZernioStandIn = Awaited<ReturnType<typeof startZernio>>

/** What stands in the place of each ":"; null when it is another path. */
function matching(pattern: string, pathname: string): string[] | null {
  const parts = pattern.split('/')
  const given = pathname.split('/')
  if (parts.length !== given.length) return null
  if (parts.some((part, at) => part !== ':' && part !== given[at])) return null
  return given.filter((_, at) => parts[at] === ':').map(decodeURIComponent)
}
