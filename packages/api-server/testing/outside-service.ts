// What all stand-ins for outside services have in common: where they listen, and the ways in which the way to them, a
// proxy, or they themselves fail. A test that needs a worse service pushes a fault; no stand-in has a copy of its own.
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'

export interface Fault {
  /** As in "POST /v1/posts"; a beginning is enough. */
  on: string
  does: /** It doesn't happen, and the connection drops. */
    | 'dropped'
    /** It happens, and the connection drops. */
    | 'lost'
    /** It happens, and its answer breaks off in the middle. */
    | 'cut off'
    /** It happens, and then the service fails, with status 500. */
    | 'failed after'
    /** It doesn't happen: somebody's page answers, with status 200. */
    | 'page'
    /** Every list says that there is more. */
    | 'endless'
    /** Answers lack these fields, wherever they stand. */
    | { without: string[] }
    /** It doesn't happen, and is answered with this status. */
    | number
  /** How often; for good when left out. */
  times?: number
  body?: Record<string, unknown>
}

interface Service {
  answer(request: Request): Promise<Response>
  /** A refusal in the service's own form. */
  refusal(sentence: string): object
  port?: number | undefined
}

export async function startService({ answer, refusal, port = 0 }: Service) {
  const faults: Fault[] = []
  const requests: { method: string; path: string; isAuthorized: boolean }[] = []
  const limits = { perMinute: Number.POSITIVE_INFINITY }
  /** Told of each request before anything comes of it. */
  const ears = { async hear(_asked: string) {} }
  let recent: number[] = []

  function faultOn(asked: string): Fault | undefined {
    const fault = faults.find(({ on }) => asked.startsWith(on))
    if (fault?.times !== undefined && --fault.times <= 0) faults.splice(faults.indexOf(fault), 1)
    return fault
  }
  const refused = (status: number, sentence: string, more = {}) =>
    Response.json({ ...refusal(sentence), ...more }, { status, headers: untilNextMinute() })

  const server = createServer(async (incoming, response) => {
    const { method = 'GET', headers } = incoming
    const url = new URL(incoming.url ?? '/', `http://${headers.host}`)
    const asked = `${method} ${url.pathname}`
    requests.push({ method, path: url.pathname, isAuthorized: headers.authorization !== undefined })
    const body = await buffer(incoming)
    await ears.hear(asked)
    const fault = faultOn(asked)
    const does = fault?.does
    if (does === 'dropped') return incoming.socket.destroy()
    if (does === 'page')
      return send(response, new Response(PAGE, { headers: { 'content-type': 'text/html' } }))
    if (typeof does === 'number') return send(response, refused(does, 'Not now', fault?.body))
    recent = [...recent.filter(at => at > Date.now() - 60_000), Date.now()]
    if (recent.length > limits.perMinute) return send(response, refused(429, 'Too many requests'))
    const request = new Request(url, {
      method,
      headers: Object.entries(headers).map(([name, value]): [string, string] => [name, String(value)]),
      ...(body.length && { body: new Uint8Array(body) }),
    })
    // Only a success is kept under its key.
    if (does === 'failed after') request.headers.delete('idempotency-key')
    const answered = await answer(request).catch(cause => refused(500, String(cause)))
    if (does === 'lost') return incoming.socket.destroy()
    if (does === 'failed after') return send(response, refused(500, 'Internal error'))
    await send(response, answered, does)
  })
  await new Promise<void>(done => server.listen(port, '127.0.0.1', done))
  return {
    faults,
    requests,
    limits,
    ears,
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      server.closeAllConnections()
      await new Promise(done => server.close(done))
    },
  }
}

const PAGE = '<!doctype html><title>Sign in to this network</title>'

const untilNextMinute = () => ({ 'x-ratelimit-reset': String(Math.ceil(Date.now() / 1000)) })

async function send(response: ServerResponse, answer: Response, does?: Fault['does']) {
  const whole = Buffer.from(await answer.arrayBuffer())
  const isJson = answer.headers.get('content-type')?.includes('json')
  const bytes = does && isJson ? Buffer.from(JSON.stringify(changed(String(whole), does))) : whole
  response.writeHead(answer.status, { ...Object.fromEntries(answer.headers), 'content-length': bytes.length })
  if (does !== 'cut off') return void response.end(bytes)
  response.write(bytes.subarray(0, bytes.length / 2), () => response.destroy())
}

/** Under the names of all services. */
const ENDLESS: Record<string, () => unknown> = {
  hasMore: () => true,
  hasNextPage: () => true,
  pages: () => 1e9,
  nextCursor: () => crypto.randomUUID(),
  endCursor: () => crypto.randomUUID(),
}

const changed = (text: string, does: Fault['does']): unknown =>
  JSON.parse(text, (name, value) => {
    if (typeof does === 'object' && does.without.includes(name)) return undefined
    return does === 'endless' && name in ENDLESS ? ENDLESS[name]!() : value
  })
