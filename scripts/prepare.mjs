// Makes a bare clone ready: the packages of the lock file, and a Chromium. Costs nothing when both are there.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))

const stamp = path.join(root, 'node_modules/.quorvane-lock')

export function giveUp(why) {
  console.error(why)
  process.exit(1)
}

/** Where no prebuilt module can be fetched one is compiled, and needs no download when Node.js came with its headers. */
function installedHeaders() {
  const nodedir = path.dirname(path.dirname(process.execPath))
  if (!existsSync(path.join(nodedir, 'include/node/node.h'))) return {}
  // Until 11.6, npm knows only the first name, and later ones warn of it.
  const isOld = /^npm\/(10|11\.[0-6])\./.test(process.env.npm_config_user_agent)
  return { [isOld ? 'npm_config_nodedir' : 'npm_package_config_node_gyp_nodedir']: nodedir }
}

function npm(...args) {
  const windows = process.platform === 'win32'
  const { status } = spawnSync(windows ? 'npm.cmd' : 'npm', [...args, '--no-audit', '--no-fund'], {
    cwd: root,
    stdio: 'inherit',
    shell: windows,
    env: { ...process.env, ...installedHeaders() },
  })
  if (status !== 0)
    failInstalling('The packages could not be installed. What npm says above names the reason.')
}

/** The database is compiled for one major version of Node.js, and npm doesn't notice when another has come. */
const databaseOpens = () =>
  spawnSync(process.execPath, ['-e', "require('better-sqlite3')(':memory:')"], { cwd: root }).status === 0

const installer = path.join(root, '.cache/installer')

const LONGEST_INSTALLATION_MS = 600_000

/** Nobody waits for this one any more. */
function failInstalling(why) {
  rmSync(installer, { force: true })
  giveUp(why)
}

/** Two at once take each other's files away. Nothing that could lock is installed yet: the other is known by its process. */
function isOtherInstalling() {
  try {
    const id = Number(readFileSync(installer, 'utf8'))
    // One that was broken off is outlived by its number: containers give each start the same, others reuse it.
    const isOver = id === process.pid || Date.now() - statSync(installer).mtimeMs > LONGEST_INSTALLATION_MS
    return id > 0 && !isOver && process.kill(id, 0)
  } catch {
    return false
  }
}

function waitForOtherInstallation() {
  if (!isOtherInstalling()) return
  console.log('Packages are being installed already. Waiting for them…')
  while (isOtherInstalling()) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500)
}

function installPackages() {
  const wanted = createHash('sha256')
    .update(readFileSync(path.join(root, 'package-lock.json')))
    .update(process.version)
    .digest('hex')
  const isInstalled = () => existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted
  if (isInstalled()) return
  waitForOtherInstallation()
  if (isInstalled()) return
  mkdirSync(path.dirname(installer), { recursive: true })
  writeFileSync(installer, `${process.pid}`)
  // What is left of an installation that fails suits the earlier Node.js no more either.
  rmSync(stamp, { force: true })
  console.log('Installing packages…')
  // A clean install would take the packages away under whatever else runs from this folder.
  // Without "--no-save" it writes the lock file anew, and what was built from the old one counts as outdated.
  npm(...(existsSync(path.join(root, 'node_modules')) ? ['install', '--no-save'] : ['ci']))
  if (!databaseOpens()) {
    console.log(`Preparing the database for Node.js ${process.version}…`)
    npm('rebuild', 'better-sqlite3')
    if (!databaseOpens())
      failInstalling(
        `The database doesn’t load in Node.js ${process.version}. Remove node_modules and start again.`,
      )
  }
  writeFileSync(stamp, wanted)
  rmSync(installer, { force: true })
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
  // What the bundler needs, as in `engines`.
  if (!(major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)))
    giveUp(`Quorvane needs Node.js 22.12 or later, or 20.19 or a later 20; this is ${process.version}.`)
  installPackages()
  ensureBrowser()
}
