// The agent tools for tests: 700 MB that no founder needs, so they live in a folder of their own beside other caches,
// once for every clone. Run alone it prints that folder.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'

const here = import.meta.dirname
const MANIFEST = ['package.json', 'package-lock.json']

function cacheFolder() {
  if (process.platform === 'win32' && process.env.LOCALAPPDATA) return process.env.LOCALAPPDATA
  if (process.platform === 'darwin') return path.join(os.homedir(), 'Library/Caches')
  return process.env.XDG_CACHE_HOME || path.join(os.homedir(), '.cache')
}

/** The folder that holds the tools; downloads them when this machine hasn't these versions yet. */
export function installAgentTools() {
  const version = createHash('sha256')
  for (const file of MANIFEST) version.update(readFileSync(path.join(here, file)))
  const parent = path.join(cacheFolder(), 'quorvane/agent-tools')
  const folder = path.join(parent, version.digest('hex').slice(0, 16))
  if (existsSync(folder)) return folder

  console.error('Installing the agent tools for tests…')
  mkdirSync(parent, { recursive: true })
  const started = mkdtempSync(path.join(parent, 'new-'))
  try {
    for (const file of MANIFEST) copyFileSync(path.join(here, file), path.join(started, file))
    const windows = process.platform === 'win32'
    const { status } = spawnSync(windows ? 'npm.cmd' : 'npm', ['ci', '--no-audit', '--no-fund'], {
      cwd: started,
      stdio: ['ignore', 2, 2],
      shell: windows,
    })
    if (status !== 0) throw new Error('The agent tools for tests could not be installed; npm says why above.')
    // Only a complete folder gets the name; another process may have been faster.
    if (!existsSync(folder)) renameSync(started, folder)
    return folder
  } finally {
    rmSync(started, { recursive: true, force: true })
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) console.log(installAgentTools())
