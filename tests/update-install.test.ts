/*
 * Runs the install script on two tiny programs that do nothing but write their version into a
 * file. A third process plays the old version still running; the script gets its id and both
 * folders. The file shows when something was started, and which version.
 */
import { spawn } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { expect, it, vi } from 'vitest'

it('puts the new version in the place of the old one after that has ended, and starts it', async () => {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'update-install-'))
  const installed = path.join(folder, 'quorvane')
  const staging = `${installed}.update`
  const started = path.join(folder, 'started')
  for (const [place, version] of [
    [installed, 'old'],
    [path.join(staging, 'next'), 'new'],
  ] as const) {
    mkdirSync(path.join(place, 'main'), { recursive: true })
    writeFileSync(path.join(place, 'package.json'), '{"type":"module"}')
    writeFileSync(
      path.join(place, 'main/main.js'),
      `import { writeFileSync } from 'node:fs'; writeFileSync(${JSON.stringify(started)}, '${version}')`,
    )
  }
  const script = path.join(staging, 'next/install-update.mjs')
  cpSync('scripts/install-update.mjs', script)

  // It lives for as long as its input stays open, so the test decides when it ends.
  const running = spawn(process.execPath, ['-e', 'process.stdin.resume()'])
  spawn(process.execPath, [script, String(running.pid), installed, staging])

  // Time enough for a script that does not wait to show itself.
  await new Promise(done => setTimeout(done, 300))
  expect(existsSync(started)).toBe(false)
  running.stdin.end()
  // Reading throws while the file is missing, and waitFor then tries again.
  await vi.waitFor(() => expect(readFileSync(started, 'utf8')).toBe('new'), 60_000)
  await vi.waitFor(() => expect(existsSync(staging)).toBe(false), 60_000)
  rmSync(folder, { recursive: true })
})
