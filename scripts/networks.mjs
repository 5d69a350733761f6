// Social networks to develop against, without an account or a key of theirs: node scripts/networks.mjs [port]
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { bundleForNode } from './bundle.mjs'
import { root } from './prepare.mjs'

const outdir = path.join(root, '.cache/networks')
const entries = {
  'stand-in': 'packages/api-server/testing/zernio/stand-in.ts',
  'fill-networks': 'packages/api-server/testing/zernio/fill-networks.ts',
}
// Must finish before load, which imports the files written here. Bundled in one call, the two
// entries share the modules they have in common.
await bundleForNode({ entries, outdir })
const load = name => import(pathToFileURL(path.join(outdir, `${name}.js`)).href)
const { startZernio } = await load('stand-in')
const { fillNetworks } = await load('fill-networks')
/**
 * Without an argument the port is 3290. The address and the key printed below come from this
 * object, so they fit the server that was really started.
 */
const networks = await startZernio({ port: Number(process.argv[2] ?? 3290) })
fillNetworks(networks)
console.log(
  `Networks of our own listen at ${networks.address}. Start Quorvane with QUORVANE_ZERNIO_URL=${networks.address}`,
)
console.log(`and connect Zernio with the key ${networks.key}`)
console.log(
  `Let something go wrong: curl ${networks.address}/faults -d '{"on":"POST /v1/posts","does":"lost","times":1}'`,
)
