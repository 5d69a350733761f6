// One request of a page as a web request for the main process, and its web response back: bodies stream both ways,
// at the speed of the slower side, and either side can give up.
import type { IncomingHttpHeaders, OutgoingHttpHeaders, ServerHttp2Stream } from 'node:http2'
import type { SchemeRequest } from '../platform.ts'
import { type AddressTranslation, type ByteTranslation, isTranslated } from './addresses.ts'

export type SchemeHandler = (request: SchemeRequest) => Promise<Response>

const UPLOAD_AHEAD = 256 * 1024
const PIECE = 256 * 1024
/** Waiting after each piece would leave the line idle in between. */
const ANSWER_AHEAD = 1024 * 1024

export async function answerStream(
  stream: ServerHttp2Stream,
  incoming: IncomingHttpHeaders,
  addresses: AddressTranslation,
  handler: SchemeHandler,
): Promise<void> {
  const abort = new AbortController()
  stream.on('close', () => abort.abort())
  stream.on('error', () => {})
  try {
    const response = await handler(requestOf(stream, incoming, addresses, abort.signal))
    if (stream.destroyed) return void response.body?.cancel().catch(() => {})
    const translated = isTranslated(response.headers.get('content-type')) && response.status !== 206
    stream.respond(headersToPage(response, addresses, translated))
    if (incoming[':method'] === 'HEAD' || !response.body) {
      response.body?.cancel().catch(() => {})
      stream.end()
    } else await send(response.body, stream, translated ? addresses.streamToPage() : undefined)
  } catch (error) {
    if (stream.destroyed) return
    // Closing it would first end it properly, and the page would take half an answer for a whole one.
    if (stream.headersSent) return void stream.destroy(error as Error)
    console.error('[desktop] A page request failed.', error)
    stream.respond({ ':status': 500 })
    stream.end()
  }
}

function requestOf(
  stream: ServerHttp2Stream,
  incoming: IncomingHttpHeaders,
  addresses: AddressTranslation,
  signal: AbortSignal,
): SchemeRequest {
  const headers = new Headers()
  for (const [name, value] of Object.entries(incoming)) {
    if (name.startsWith(':') || value === undefined) continue
    headers.set(name, addresses.fromPage(Array.isArray(value) ? value.join(', ') : value))
  }
  const own = `https://${incoming[':authority']}`
  const method = incoming[':method'] ?? 'GET'
  const translated = isTranslated(headers.get('content-type'))
  if (translated) headers.delete('content-length')
  return {
    url: addresses.addressFromPage(own + incoming[':path']),
    method,
    headers,
    body:
      method === 'GET' || method === 'HEAD'
        ? null
        : receive(stream, translated ? addresses.streamFromPage() : undefined),
    signal,
    initiator: initiatorOf(headers, addresses.fromPage(own)),
  }
}

/** The browser writes these headers itself; no page can forge them. */
function initiatorOf(headers: Headers, own: string): string | null {
  const site = headers.get('sec-fetch-site')
  if (site === 'same-origin') return own
  if (site === 'none') return null
  const origin = headers.get('origin')
  if (origin) return origin
  const referrer = headers.get('referer')
  return /^[a-z-]+:\/\/[^/]+/.exec(referrer ?? '')?.[0] ?? 'null'
}

/** The page's pieces are small, and each costs the same on its way: what has arrived goes on as one. */
function receive(stream: ServerHttp2Stream, translation?: ByteTranslation): ReadableStream<Uint8Array> {
  let reader!: ReadableStreamDefaultController<Uint8Array>
  let isAwaited = false
  let isOver = false
  let arrived: Uint8Array[] = []
  let size = 0

  const keep = (bytes?: Uint8Array) => {
    if (!bytes?.length) return
    arrived.push(bytes)
    size += bytes.length
  }
  const pass = () => {
    if (isOver || !size) return
    isAwaited = false
    reader.enqueue(arrived.length === 1 ? arrived[0]! : Buffer.concat(arrived, size))
    arrived = []
    size = 0
    stream.resume()
  }
  const finish = (end: () => void) => {
    if (!isOver) end()
    isOver = true
  }
  return new ReadableStream<Uint8Array>(
    {
      start(controller) {
        reader = controller
        stream.on('data', (chunk: Buffer) => {
          if (isOver) return
          // Only once all that came with it is here.
          if (!size) setImmediate(() => isAwaited && pass())
          keep(translation ? translation.push(chunk) : chunk)
          if (size >= UPLOAD_AHEAD) stream.pause()
        })
        stream.on('end', () =>
          finish(() => {
            keep(translation?.end())
            pass()
            reader.close()
          }),
        )
        stream.on('close', () => finish(() => reader.error(new Error('The page gave up the request.'))))
        // Once the answer is complete nobody reads on; the rest must still be taken off the line.
        stream.on('finish', () => {
          const why = stream.aborted ? 'The page gave up the request.' : 'The request was answered.'
          finish(() => reader.error(new Error(why)))
          stream.resume()
        })
      },
      pull() {
        isAwaited = true
        pass()
      },
      cancel() {
        isOver = true
        stream.resume()
      },
    },
    { highWaterMark: 0 },
  )
}

async function send(
  body: ReadableStream<Uint8Array>,
  stream: ServerHttp2Stream,
  translation?: ByteTranslation,
): Promise<void> {
  const reader = body.getReader()
  let wake = () => {}
  stream.on('drain', () => wake())
  stream.on('close', () => {
    reader.cancel().catch(() => {})
    wake()
  })
  const write = async (bytes: Uint8Array) => {
    // A whole file in one chunk would take the memory that the session keeps for all its streams.
    for (let start = 0; start < bytes.length && !stream.destroyed; start += PIECE) {
      const hasRoom = stream.write(bytes.subarray(start, start + PIECE))
      if (hasRoom || stream.writableLength < ANSWER_AHEAD) continue
      await new Promise<void>(resume => {
        wake = resume
        if (stream.destroyed) resume()
      })
    }
  }
  for (;;) {
    const { done, value } = await reader.read()
    const bytes = done ? translation?.end() : translation ? translation.push(value) : value
    if (bytes) await write(bytes)
    if (stream.destroyed) return
    if (done) return void stream.end()
  }
}

/** Names that HTTP/2 forbids, and those that hold only for the untranslated or unstreamed answer. */
const DROPPED = new Set(['connection', 'keep-alive', 'transfer-encoding', 'upgrade', 'proxy-connection'])

function headersToPage(response: Response, addresses: AddressTranslation, translated: boolean) {
  const headers: OutgoingHttpHeaders = { ':status': response.status }
  response.headers.forEach((value, name) => {
    if (DROPPED.has(name) || (translated && (name === 'content-length' || name === 'accept-ranges'))) return
    headers[name] =
      name === 'content-security-policy' ? addresses.policyToPage(value) : addresses.toPage(value)
  })
  return headers
}
