// Makes a bare clone ready: the packages of the lock file, and a Chromium. Costs nothing when both are there.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))

const stamp = path.join(root, 'node_modules/.quorvane-lock')

/** Where no prebuilt module can be fetched one is compiled, and needs no download when Node.js came with its headers. */
function installedHeaders() {
  const nodedir = path.dirname(path.dirname(process.execPath))
  return existsSync(path.join(nodedir, 'include/node/node.h')) ? { npm_config_nodedir: nodedir } : {}
}

function installPackages() {
  const wanted = createHash('sha256')
    .update(readFileSync(path.join(root, 'package-lock.json')))
    .update(process.version)
    .digest('hex')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  console.log('Installing packages…')
  // A clean install would take the packages away under whatever else runs from this folder.
  const way = existsSync(path.join(root, 'node_modules')) ? 'install' : 'ci'
  const { status } = spawnSync(
    process.platform === 'win32' ? 'npm.cmd' : 'npm',
    [way, '--no-audit', '--no-fund'],
    {
      cwd: root,
      stdio: 'inherit',
      shell: process.platform === 'win32',
      env: { ...process.env, ...installedHeaders() },
    },
  )
  if (status !== 0) {
    console.error('The packages could not be installed. What npm says above names the reason.')
    process.exit(1)
  }
  writeFileSync(stamp, wanted)
}

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']

/** On a bare server Debian's Chromium is installed; anywhere else the application says what it misses. */
function ensureBrowser() {
  const folders = (process.env.PATH ?? '').split(path.delimiter)
  const isOnPath = name => folders.some(folder => existsSync(path.join(folder, name)))
  if (process.env.CHROMIUM || process.getuid?.() !== 0 || BROWSERS.some(isOnPath) || !isOnPath('apt-get'))
    return
  console.log('Installing Chromium…')
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit', env })
  spawnSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-liberation'], {
    stdio: 'inherit',
    env,
  })
}

export function prepare() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`Quorvane needs Node.js 20.19 or later; this is ${process.version}.`)
    process.exit(1)
  }
  installPackages()
  ensureBrowser()
}
