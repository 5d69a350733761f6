import type { Readable } from 'node:stream'
import { provenConnector } from '@quorvane/api-server/own-server'
import { APP_ORIGIN } from '@shared/addresses.ts'
import { Agent, EnvHttpProxyAgent, request as send, fetch as undiciFetch } from 'undici'

export type ApiFetch = (request: Request) => Promise<Response>

// No time limit on an answer's head or body: an event stream may be silent for hours. Callers that want a
// limit set their own.
const WITHOUT_LIMITS = { headersTimeout: 0, bodyTimeout: 0 }

/** The launcher names the key of the server that it started: nobody else on that port gets a single request. */
const serverKey = process.env.QUORVANE_SERVER_KEY
const dispatcher = serverKey
  ? new Agent({ ...WITHOUT_LIMITS, connect: provenConnector(serverKey) })
  : // The proxy settings of the environment apply, but never to this machine itself.
    new EnvHttpProxyAgent({
      ...WITHOUT_LIMITS,
      noProxy: [process.env.no_proxy ?? process.env.NO_PROXY, 'localhost', '127.0.0.1', '[::1]']
        .filter(Boolean)
        .join(),
    })

/** The same road for the device runner, whose clients bring their own requests. */
export const runnerFetch: typeof fetch = (input, init) =>
  undiciFetch(input as string, { ...(init as object), dispatcher }) as unknown as Promise<Response>

const READ_AHEAD = 256 * 1024
const WITHOUT_BODY = new Set([204, 205, 304])

/**
 * The one way an API call leaves the main process. It passes the window's network stack by, so that no cookie
 * is attached and the declared origin stays as it is. Not the built-in fetch: media pass through here, and that
 * spends twice the time on each piece.
 */
export const apiFetch: ApiFetch = async request => {
  const answer = await send(request.url, {
    method: request.method as 'GET',
    headers: { ...Object.fromEntries(request.headers), origin: APP_ORIGIN },
    body: request.body as AsyncIterable<Uint8Array> | null as never,
    signal: request.signal,
    dispatcher,
  })
  const { statusCode, statusText, body } = answer
  if (statusCode >= 300 && statusCode <= 399 && request.redirect !== 'manual') {
    body.destroy()
    throw new Error('The API server answered with a redirect.')
  }
  const headers = new Headers()
  for (const [name, value] of Object.entries(answer.headers)) {
    for (const one of [value ?? []].flat()) headers.append(name, one)
  }
  const hasBody = request.method !== 'HEAD' && !WITHOUT_BODY.has(statusCode)
  if (!hasBody) body.resume()
  return new Response(hasBody ? streamOf(body) : null, { status: statusCode, statusText, headers })
}

function streamOf(body: Readable): ReadableStream<Uint8Array> {
  return new ReadableStream<Uint8Array>(
    {
      start(controller) {
        body.on('data', (piece: Buffer) => {
          controller.enqueue(piece)
          if ((controller.desiredSize ?? 0) <= 0) body.pause()
        })
        body.on('end', () => controller.close())
        body.on('error', error => controller.error(error))
        body.pause()
      },
      pull() {
        body.resume()
      },
      cancel() {
        // What is on its way when the reader turns away is nobody's failure.
        body.removeAllListeners('data').removeAllListeners('end').destroy()
      },
    },
    new ByteLengthQueuingStrategy({ highWaterMark: READ_AHEAD }),
  )
}
