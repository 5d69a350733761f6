// Files that a service made lie wherever it says. Such an address could also name something in the founder's own network,
// so that only public ones are opened, also where one leads on to another.
import { lookup } from 'node:dns'
import { createWriteStream } from 'node:fs'
import { BlockList, isIP, type LookupFunction } from 'node:net'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { Agent, buildConnector, fetch } from 'undici'

const OURS = new BlockList()
for (const [net, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
] as const)
  OURS.addSubnet(net, bits)
for (const [net, bits] of [
  ['::', 127],
  ['64:ff9b::', 96],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
] as const)
  OURS.addSubnet(net, bits, 'ipv6')

export const isPublic = (address: string) => !OURS.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4')

const lookupPublic: LookupFunction = (host, options, done) =>
  lookup(host, options, (cause, found, family) => {
    const addresses = typeof found === 'string' ? [found] : (found ?? []).map(({ address }) => address)
    done(addresses.every(isPublic) ? cause : notSafe(host), found, family)
  })

const notSafe = (place: string) => new Error(`${place} is no address that a file is fetched from.`)

/** `own` is where the service itself is reached by the settings, which may be on this machine. */
function publicOnly(own: string): Agent {
  const open = buildConnector({ lookup: lookupPublic })
  const openOwn = buildConnector({})
  return new Agent({
    connect(place, done) {
      const { protocol, host, hostname } = place
      const origin = `${protocol}//${host}`
      if (origin === own) return openOwn(place, done)
      // A number is never looked up.
      const isPrivate = isIP(hostname) > 0 && !isPublic(hostname)
      if (protocol !== 'https:' || isPrivate) return done(notSafe(origin), null)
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
