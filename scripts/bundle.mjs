// How our TypeScript becomes something Node.js runs: our own rooms are bundled, installed packages stay outside.
import { readdirSync, rmSync } from 'node:fs'
import path from 'node:path'
import { build } from 'esbuild'
import { root } from './prepare.mjs'

/** What every start needs: read from one file, it is there in a third of the time. Pure JavaScript only. */
const PACKAGES_INSIDE = [
  '@trpc/client',
  '@trpc/server',
  'busboy',
  'chokidar',
  'croner',
  'eventsource',
  'parse5',
  'send',
  'undici',
  'ws',
  'zod',
]
const isInside = name => PACKAGES_INSIDE.some(inside => name === inside || name.startsWith(`${inside}/`))
const isOurs = name => /^@(quorvane|shared)\//.test(name)

const installedPackagesStayOutside = {
  name: 'installed-packages-stay-outside',
  setup({ onResolve }) {
    onResolve({ filter: /^[^./]/ }, ({ path: name, kind, importer }) =>
      kind === 'entry-point' ||
      path.isAbsolute(name) ||
      isOurs(name) ||
      isInside(name) ||
      /[/\\]node_modules[/\\]/.test(importer)
        ? undefined
        : { path: name, external: true },
    )
  },
}

/** Words for faults in sixty languages: a third of what a start reads, and Quorvane speaks English. */
const inEnglish = {
  name: 'in-english',
  setup({ onLoad }) {
    onLoad({ filter: /[/\\]zod[/\\]v4[/\\]locales[/\\]index[.]js$/ }, () => ({
      contents: `export { default as en } from './en.js'`,
    }))
  },
}

/** The API server, and what it runs on a thread of its own. */
export const API_SERVER = {
  server: 'packages/api-server/server.ts',
  migrate: 'packages/api-server/store/migrate.ts',
}

/** @param {{ entries: Record<string, string>, outdir: string, define?: Record<string, string> }} options */
export async function bundleForNode({ entries, outdir, define }) {
  const built = await build({
    absWorkingDir: root,
    entryPoints: entries,
    outdir,
    define,
    bundle: true,
    platform: 'node',
    format: 'esm',
    // What is imported late is also loaded late.
    splitting: true,
    target: 'node20',
    // Older packages ask for Node.js' own modules in the old way.
    banner: {
      js: "import { createRequire as requireFrom } from 'node:module'\nconst require = requireFrom(import.meta.url)",
    },
    sourcemap: true,
    metafile: true,
    logLevel: 'warning',
    tsconfig: path.join(root, 'tsconfig.node.json'),
    plugins: [installedPackagesStayOutside, inEnglish],
  })
  // Shared parts are named by their content: those of older builds would stay for ever.
  const folder = path.resolve(root, outdir)
  const written = new Set(Object.keys(built.metafile.outputs).map(file => path.resolve(root, file)))
  for (const name of readdirSync(folder)) {
    const file = path.join(folder, name)
    if (!written.has(file)) rmSync(file, { recursive: true })
  }
  return built
}

/** A classic script that stands alone, for a page. */
export const bundleForPage = ({ entries, outdir, define }) =>
  build({
    absWorkingDir: root,
    entryPoints: entries,
    outdir,
    define,
    bundle: true,
    platform: 'browser',
    format: 'iife',
    target: 'chrome120',
    metafile: true,
    logLevel: 'warning',
    tsconfig: path.join(root, 'tsconfig.renderer.json'),
  })
