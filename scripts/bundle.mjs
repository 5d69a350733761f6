// How our TypeScript becomes something Node.js runs: our own rooms are bundled, installed packages stay outside.
import { readdirSync, rmSync } from 'node:fs'
import path from 'node:path'
import { build } from 'esbuild'
import { root } from './prepare.mjs'

const installedPackagesStayOutside = {
  name: 'installed-packages-stay-outside',
  setup({ onResolve }) {
    onResolve({ filter: /^[^./]/ }, ({ path: name, kind }) =>
      kind === 'entry-point' || path.isAbsolute(name) || /^@(quorvane|shared)\//.test(name)
        ? undefined
        : { path: name, external: true },
    )
  },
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
    sourcemap: true,
    metafile: true,
    logLevel: 'warning',
    tsconfig: path.join(root, 'tsconfig.node.json'),
    plugins: [installedPackagesStayOutside],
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
    logLevel: 'warning',
    tsconfig: path.join(root, 'tsconfig.renderer.json'),
  })
