// Whatever an agent tool has in its environment, the commands that it runs can read and send away. So it gets a token
// for this relay instead of the founder's key, and the relay, which ends with the turn, puts the key in.
import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import type { Environment } from '../environment.ts'
import { refuse, startLoopbackServer } from './loopback-server.ts'

/** What concerns one connection only, or is put in anew. */
const OWN_HEADERS = new Set(
  (
    'host authorization expect connection keep-alive proxy-authorization proxy-connection ' +
    'te trailer transfer-encoding upgrade'
  ).split(' '),
)
const passedOn = (headers: IncomingMessage['headers']) =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !OWN_HEADERS.has(name)))

/** The provider's environment without its key, for as long as the relay is open. */
export async function withholdKey(provided: Environment) {
  const { ANTHROPIC_BASE_URL: provider, ANTHROPIC_AUTH_TOKEN: key } = provided
  if (!provider || !key) return { environment: provided, close: async () => {} }
  const { EnvHttpProxyAgent, request: send } = await import('undici')
  // An answer may take long to begin, and the tool has a time limit of its own.
  const dispatcher = new EnvHttpProxyAgent({ headersTimeout: 0, bodyTimeout: 0 })

  async function relay(request: IncomingMessage, response: ServerResponse) {
    const place = `${provider}${request.url}`
    // Dots on the way would lead to another part of the provider, with the founder's key.
    if (!URL.canParse(place) || !new URL(place).href.startsWith(`${provider}/`)) return refuse(response, 403)
    const left = new AbortController()
    response.once('close', () => left.abort())
    const answer = await send(place, {
      method: request.method as 'POST',
      headers: { ...passedOn(request.headers), authorization: `Bearer ${key}` },
      body: request.method === 'GET' || request.method === 'HEAD' ? null : request,
      signal: left.signal,
      dispatcher,
    })
    response.writeHead(answer.statusCode, passedOn(answer.headers))
    response.flushHeaders()
    await pipeline(answer.body, response)
  }

  // The tool takes a broken connection for what it is, tries again, and says so in the end.
  const server = await startLoopbackServer((request, response) => {
    relay(request, response).catch(() => response.destroy())
  })
  return {
    environment: {
      ...provided,
      ANTHROPIC_BASE_URL: server.url,
      ANTHROPIC_AUTH_TOKEN: server.token,
    },
    async close() {
      await server.close()
      await dispatcher.destroy()
    },
  }
}
