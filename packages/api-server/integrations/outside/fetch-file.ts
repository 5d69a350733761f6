// Files that a service made lie wherever it says. Such an address could also name something in the founder's own network,
// so that only public ones are opened, also where one leads on to another.
import { createWriteStream } from 'node:fs'
import { isIP } from 'node:net'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { Agent, buildConnector, fetch } from 'undici'
import { isPublicAddress, publicLookup } from '../../public-address.ts'

/** `own` is where the service itself is reached by the settings, which may be on this machine. */
function publicOnly(own: string): Agent {
  const open = buildConnector({ lookup: publicLookup })
  const openOwn = buildConnector({})
  return new Agent({
    connect(place, done) {
      const { protocol, host, hostname } = place
      const origin = `${protocol}//${host}`
      if (origin === own) return openOwn(place, done)
      // A number is never looked up.
      const isPrivate = isIP(hostname) > 0 && !isPublicAddress(hostname)
      if (protocol !== 'https:' || isPrivate) return done(new Error(`${origin} is no public address.`), null)
      open(place, done)
    },
  })
}

const FETCH_MS = 30 * 60_000
const LARGEST = 1024 ** 3

async function* withinReason(parts: AsyncIterable<Uint8Array>) {
  let bytes = 0
  for await (const part of parts) {
    bytes += part.length
    if (bytes > LARGEST) throw new Error('A file is larger than any that is kept.')
    yield part
  }
}

/** Saves a file without our key: whoever serves it needs none. False when it is no longer there. */
export async function fetchFile(address: string, path: string, own: string): Promise<boolean> {
  const dispatcher = publicOnly(own)
  try {
    const response = await fetch(address, { dispatcher, signal: AbortSignal.timeout(FETCH_MS) })
    if (response.status === 404 || response.status === 410) return false
    if (!response.ok || !response.body) throw new Error(`A file was answered with ${response.status}.`)
    const file = createWriteStream(path, { mode: 0o600, flush: true })
    await pipeline(Readable.fromWeb(response.body), withinReason, file)
    return true
  } finally {
    await dispatcher.destroy()
  }
}
