// dist/main, dist/preload, dist/renderer and dist/api-server, built only when a source is newer.
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { builtinModules } from 'node:module'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { requireUnusedParts, waitForOtherBuilds } from './locks.mjs'
import { root } from './prepare.mjs'

/**
 * What each room becomes; the package is built from the same list. Gives the packages that main imports, and the
 * source files that went into all of it.
 */
export async function buildRooms({ outdir, packaged }) {
  const { version } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'))
  // The values are pasted in as code: the version needs its quotes, so 1.2.0 becomes "1.2.0",
  // while packaged becomes a bare true or false.
  const define = { __QUORVANE_VERSION__: JSON.stringify(version), __QUORVANE_PACKAGED__: String(packaged) }
  // The third import is there for its effect alone. It has to finish before the bundling below
  // reads those texts.
  const [{ API_SERVER, bundleForNode, bundleForPage }, vite] = await Promise.all([
    import('./bundle.mjs'),
    import('vite'),
    // Brings the texts up to date that the studio is bundled with.
    import('../packages/studio/page-scripts/build.mjs'),
  ])
  // Only the first four results are named; the copy and the API server are just waited for. When
  // packaged is true, that value takes the place of the API server's bundle, which isn't built.
  const [main, bridge, pages, renderer] = await Promise.all([
    bundleForNode({ entries: { main: 'src/main/main.ts' }, outdir: path.join(outdir, 'main'), define }),
    bundleForPage({ entries: { bridge: 'src/preload/bridge.ts' }, outdir: path.join(outdir, 'preload') }),
    bundleForPage({
      entries: { video: 'packages/video-cut/page/page.ts' },
      outdir: path.join(outdir, 'pages'),
    }),
    vite.build({
      configFile: path.join(root, 'vite.config.ts'),
      logLevel: 'warn',
      build: { outDir: path.join(outdir, 'renderer') },
    }),
    cp(path.join(root, 'resources'), path.join(outdir, 'resources'), { recursive: true }),
    packaged ||
      bundleForNode({
        entries: {
          ...API_SERVER,
          'own-server': 'packages/api-server/own-server/index.ts',
        },
        outdir: path.join(outdir, 'api-server'),
        define,
      }),
  ])
  const bundles = [main, bridge, pages].flatMap(({ metafile }) => Object.values(metafile.outputs))
  return {
    imported: importedPackages(main),
    sources: [
      ...bundles.flatMap(({ inputs }) => Object.keys(inputs)),
      ...renderer.output.flatMap(
        // Fonts and the like are named from the renderer's folder.
        part => part.moduleIds ?? part.originalFileNames.map(file => path.join(root, 'src/renderer', file)),
      ),
    ],
  }
}

const importedPackages = ({ metafile }) => [
  ...new Set(
    Object.values(metafile.outputs)
      .flatMap(output => output.imports)
      .filter(({ external, path: name }) => external && !builtinModules.includes(name.replace(/^node:/, '')))
      .map(({ path: name }) => name.split('/', name.startsWith('@') ? 2 : 1).join('/')),
  ),
]

/**
 * The lock file stands for the installed packages, since newest passes over node_modules.
 */
const SOURCES = [
  'src',
  'packages',
  'resources',
  'scripts',
  'package-lock.json',
  'tsconfig.base.json',
  'vite.config.ts',
]
const stamp = path.join(root, 'dist/.built')

/**
 * The latest change in a file or folder tree, 0 if it doesn't exist. A folder's own time counts
 * too, which is how a deleted file is noticed.
 */
function newest(place) {
  const info = statSync(place, { throwIfNoEntry: false })
  if (!info?.isDirectory()) return info?.mtimeMs ?? 0
  return readdirSync(place).reduce(
    (latest, name) => (name === 'node_modules' ? latest : Math.max(latest, newest(`${place}/${name}`))),
    info.mtimeMs,
  )
}

const latestSource = () => String(Math.max(...SOURCES.map(place => newest(path.join(root, place)))))

/**
 * Compares for equality, so a newest time that went back also calls for a build.
 */
export const isBuilt = () => existsSync(stamp) && readFileSync(stamp, 'utf8') === latestSource()

export async function buildApplication({ force = false } = {}) {
  if (!force && isBuilt()) return
  const locks = [await waitForOtherBuilds()]
  try {
    // Asked again, because the build we waited for may have done the work.
    if (!force && isBuilt()) return
    locks.push(await requireUnusedParts())
    // Read before building: a source saved meanwhile gets a later time than the stamp, and the
    // next call builds again.
    const latest = latestSource()
    await buildRooms({ outdir: path.join(root, 'dist'), packaged: false })
    // Comes last, so a build that fails leaves no new stamp.
    writeFileSync(stamp, latest)
  } finally {
    for (const lock of locks) lock.close()
  }
}

// Only when started as a script; an import builds nothing by itself.
if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await buildApplication({ force: process.argv.includes('--force') })
}
