// `npm run bench [subject…]`: every figure is a ratio measured side by side in this one run.
import { readdirSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { installAgentTools } from '../packages/native-runtime/testing/agent-tools/install.mjs'
import { prepare, root } from './prepare.mjs'

prepare()
installAgentTools()
const { buildApplication } = await import('./build.mjs')
await buildApplication()
const { bundleForNode } = await import('./bundle.mjs')

const wanted = process.argv.slice(2)
const subjects = readdirSync(path.join(root, 'bench'))
  .filter(file => file.endsWith('.bench.ts'))
  .map(file => file.replace('.bench.ts', ''))
  .filter(subject => wanted.length === 0 || wanted.includes(subject))

const outdir = path.join(root, '.cache/bench')
await bundleForNode({
  entries: Object.fromEntries(subjects.map(subject => [subject, `bench/${subject}.bench.ts`])),
  outdir,
})
for (const subject of subjects) {
  console.log(`\n${subject}`)
  const { default: measure } = await import(pathToFileURL(path.join(outdir, `${subject}.js`)).href)
  await measure(({ name, value, aim }) =>
    console.log(`  ${name.padEnd(64)} ${value}${aim ? `   (aim: ${aim})` : ''}`),
  )
}
// It complains of a deadlock when its caller goes while the studio still keeps a bundle open.
const { stop } = await import('esbuild')
await stop()
process.exit(0)
