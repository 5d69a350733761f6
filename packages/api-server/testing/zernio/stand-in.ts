// The publishing service for tests and for developers without an account: it keeps state, and fails as the real one
// does. What it publishes can be looked at in `state`.
import { type Fault, startService } from '../outside-service.ts'
import { startAccounts } from './accounts.ts'
import { startAds } from './ads.ts'
import { Refused, type Route } from './answers.ts'
import { startInbox } from './inbox.ts'
import { startPosts } from './posts.ts'

export const STAND_IN_KEY = 'sk_stand_in_key'
/** A customer who sees nothing of the first one: what is there for one key was "not found" for the other. */
export const STRANGERS_KEY = 'sk_strangers_key'

function startCustomer(at: { now(): Date; address(): string }, mark?: string) {
  const accounts = startAccounts(at.address, mark)
  const platformOf = (accountId: string) => accounts.find(accountId).platform
  const posts = startPosts(at)
  const inbox = startInbox(at, platformOf)
  const ads = startAds(platformOf)
  const routes: Route[] = [...accounts.routes, ...posts.routes, ...inbox.routes, ...ads.routes]
  return { accounts, posts, inbox, ads, routes }
}

export async function startZernio({ now = () => new Date(), port = 0 } = {}) {
  const at = { now, address: () => service.address }
  const own = startCustomer(at)
  const customers = new Map([
    [STAND_IN_KEY, own],
    [STRANGERS_KEY, startCustomer(at, 'strangers-')],
  ])
  const faultRoute: Route = [
    'POST',
    '/faults',
    // For whoever develops against it: what should go wrong next.
    ({ body }) => ({ faults: service.faults.push(body as unknown as Fault) }),
  ]

  function answer(request: Request, given: Buffer): unknown {
    const url = new URL(request.url)
    const headers = Object.fromEntries(request.headers)
    if (url.pathname.startsWith('/files/')) {
      // The real one keeps files elsewhere, where our key must never arrive.
      if (headers.authorization) throw new Refused(400, 'Only one authentication is allowed.')
      own.posts.state.files.set(url.href, given)
      return {}
    }
    const customer = customers.get(headers.authorization?.replace('Bearer ', '') ?? '')
    if (url.pathname.startsWith('/v1/') && !customer)
      throw new Refused(401, 'Unauthorized', { type: 'authentication_error' })
    const body = given.length ? (JSON.parse(given.toString()) as Record<string, unknown>) : {}
    for (const [verb, pattern, route] of [faultRoute, ...(customer ?? own).routes]) {
      const path = verb === request.method && matching(pattern, url.pathname)
      if (path) return route({ path, query: Object.fromEntries(url.searchParams), body, headers })
    }
    throw new Refused(404, `There is no ${request.method} ${url.pathname}.`)
  }

  const refusal = (error: string) => ({ error })
  const service = await startService({
    port,
    refusal,
    async answer(request) {
      const given = Buffer.from(await request.arrayBuffer())
      try {
        return Response.json(answer(request, given))
      } catch (cause) {
        if (!(cause instanceof Refused)) throw cause
        return Response.json({ ...refusal(cause.message), ...cause.more }, { status: cause.status })
      }
    },
  })
  return {
    ...service,
    key: STAND_IN_KEY,
    accounts: own.accounts.state,
    posts: own.posts.state,
    hashOfFile: own.posts.hashOfFile,
    inbox: own.inbox.state,
    ads: own.ads.state,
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
