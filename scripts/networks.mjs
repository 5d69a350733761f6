// Social networks to develop against, without an account or a key of theirs: node scripts/networks.mjs [port]
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { bundleForNode } from './bundle.mjs'
import { root } from './prepare.mjs'

const outdir = path.join(root, '.cache/networks')
await bundleForNode({ entries: { networks: 'packages/api-server/testing/zernio/stand-in.ts' }, outdir })
const { fillNetworks, startZernio } = await import(pathToFileURL(path.join(outdir, 'networks.js')).href)
const networks = await startZernio({ port: Number(process.argv[2] ?? 3290) })
fillNetworks(networks)
console.log(
  `Networks of our own listen at ${networks.address}. Start Quorvane with QUORVANE_ZERNIO_URL=${networks.address}`,
)
console.log(`and connect Zernio with the key ${networks.key}`)
console.log(
  `Let something go wrong: curl ${networks.address}/faults -d '{"on":"POST /v1/posts","does":"lost","times":1}'`,
)
