// Addresses that come from a form or from a service could lead to this machine or its network. Whoever opens such a one
// does it with `publicAgent`, also where it leads on to another.
import { lookup } from 'node:dns'
import { BlockList, isIP, type LookupFunction } from 'node:net'
import { Agent, buildConnector } from 'undici'

const PRIVATE = new BlockList()
for (const [network, prefix] of [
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
  PRIVATE.addSubnet(network, prefix, 'ipv4')
for (const [network, prefix] of [
  // The first ones hold an IPv4 address, which may be any of those above.
  ['::', 96],
  ['64:ff9b::', 32],
  ['2001::', 32],
  ['2002::', 16],
  ['fc00::', 7],
  ['fe80::', 9],
  ['ff00::', 8],
] as const)
  PRIVATE.addSubnet(network, prefix, 'ipv6')

export const isPublicAddress = (address: string) => {
  const family = isIP(address)
  return family !== 0 && !PRIVATE.check(address, family === 6 ? 'ipv6' : 'ipv4')
}

/** Finds a name's public addresses alone. */
const publicLookup: LookupFunction = (host, options, done) =>
  lookup(host, { ...options, all: true }, (error, found) => {
    const addresses = error ? [] : found.filter(one => isPublicAddress(one.address))
    if (!addresses.length) return done(error ?? new Error(`${host} is no public address.`), '', 4)
    if (options.all) (done as unknown as (error: null, found: typeof addresses) => void)(null, addresses)
    else done(null, addresses[0]!.address, addresses[0]!.family)
  })

interface Reach {
  /** The origin of a service as our settings name it, which may lie on this machine. */
  own?: string
  protocols?: readonly string[]
}

/** For `fetch`: connects to public addresses alone. */
export function publicAgent({ own, protocols = ['https:', 'http:'] }: Reach = {}): Agent {
  const open = buildConnector({ lookup: publicLookup })
  const openOwn = buildConnector({})
  return new Agent({
    connect(place, done) {
      const { protocol, host, hostname } = place
      const origin = `${protocol}//${host}`
      if (origin === own) return openOwn(place, done)
      // A number is never looked up.
      const isPrivate = isIP(hostname) > 0 && !isPublicAddress(hostname)
      if (!protocols.includes(protocol) || isPrivate)
        return done(new Error(`${origin} is no public address.`), null)
      open(place, done)
    },
  })
}
