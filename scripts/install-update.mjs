// Shipped inside each package: the newer package puts itself in the place of the one that has just quit.
import { spawn } from 'node:child_process'
import { renameSync, rmSync } from 'node:fs'
import path from 'node:path'

const [pid, installed, staging] = process.argv.slice(2)
const previous = path.join(staging, 'previous')

const isRunning = () => {
  try {
    process.kill(Number(pid), 0)
    return true
  } catch {
    return false
  }
}
for (let waited = 0; isRunning() && waited < 60_000; waited += 100) {
  await new Promise(done => setTimeout(done, 100))
}
if (isRunning()) process.exit(1)

try {
  renameSync(installed, previous)
  try {
    renameSync(path.join(staging, 'next'), installed)
  } catch (error) {
    renameSync(previous, installed)
    throw error
  }
} finally {
  // Whichever version stands there now: the founder asked for a restart.
  spawn(process.execPath, [path.join(installed, 'main/main.js')], {
    detached: true,
    stdio: 'ignore',
    cwd: installed,
    env: { ...process.env, NODE_ENV: 'production' },
  }).unref()
}
rmSync(staging, { recursive: true, force: true })
