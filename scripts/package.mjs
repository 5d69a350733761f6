// `npm run package`: a folder, and an archive of it, that runs with a Chromium and this major version of Node.js.
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { chmodSync, cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { prepare, root } from './prepare.mjs'

prepare()
const { buildRooms } = await import('./build.mjs')
const { licencesOf } = await import('./licences.mjs')

const manifest = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'))
const name = `quorvane-${manifest.version}`
const shelf = path.join(root, 'dist/package')
const folder = path.join(shelf, name)
rmSync(folder, { recursive: true, force: true })
mkdirSync(folder, { recursive: true })

const { imported, sources } = await buildRooms({ outdir: folder, packaged: true })

// What the main process imports by name, and what generated screens are built with.
const shipped = [...imported, 'react', 'react-dom', 'scheduler', 'lucide-react', 'typescript', 'esbuild']

/** Installed packages reached from the given ones; nested copies travel inside their owner's folder. */
function withDependencies(names, found = new Set()) {
  for (const dependency of names) {
    const place = path.join(root, 'node_modules', dependency)
    if (found.has(dependency) || !existsSync(place)) continue
    found.add(dependency)
    const {
      dependencies = {},
      optionalDependencies = {},
      peerDependencies = {},
    } = JSON.parse(readFileSync(path.join(place, 'package.json'), 'utf8'))
    withDependencies(Object.keys({ ...dependencies, ...optionalDependencies, ...peerDependencies }), found)
  }
  return found
}
// The C sources and objects of the database: two thirds of its folder.
const isBuildLeftover =
  /[/\\]better-sqlite3[/\\](deps|src|build[/\\]Release[/\\](obj|test_extension|sqlite3[.]a))/
for (const dependency of withDependencies(shipped)) {
  const target = path.join(folder, 'node_modules', dependency)
  cpSync(path.join(root, 'node_modules', dependency), target, {
    recursive: true,
    dereference: true,
    filter: source =>
      !isBuildLeftover.test(source) &&
      (!/[.](map|d[.][cm]?ts)$/.test(source) || /[/\\]typescript[/\\]lib[/\\]/.test(source)),
  })
}

writeFileSync(path.join(folder, 'licences.txt'), licencesOf(sources))
writeFileSync(
  path.join(folder, 'package.json'),
  `${JSON.stringify({ name: 'quorvane', version: manifest.version, type: 'module', private: true }, null, 2)}\n`,
)
cpSync(path.join(root, 'scripts/install-update.mjs'), path.join(folder, 'install-update.mjs'))
writeFileSync(
  path.join(folder, 'quorvane'),
  '#!/bin/sh\nexec node "$(dirname "$(readlink -f "$0")")/main/main.js" "$@"\n',
)
writeFileSync(path.join(folder, 'quorvane.cmd'), '@node "%~dp0main\\main.js" %*\r\n')
chmodSync(path.join(folder, 'quorvane'), 0o755)

// Only a release may update itself; a package made by hand has no feed behind it.
if (process.argv.includes('--release')) {
  writeFileSync(path.join(folder, 'resources/app-update.yml'), 'provider: generic\n')
}

if (!process.argv.includes('--folder-only')) {
  const archive = `${name}-${process.platform}-${process.arch}.tar.gz`
  execFileSync('tar', ['-czf', archive, name], { cwd: shelf })
  const bytes = readFileSync(path.join(shelf, archive))
  const entry = {
    file: archive,
    sha256: createHash('sha256').update(bytes).digest('hex'),
    size: bytes.length,
  }
  const feed = { version: manifest.version, archives: { [`${process.platform}-${process.arch}`]: entry } }
  writeFileSync(path.join(shelf, 'latest.json'), `${JSON.stringify(feed, null, 2)}\n`)
  console.log(path.join(shelf, archive))
}
console.log(folder)
