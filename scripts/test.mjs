// `npm test`: types, lint, build, unit tests, and the real application in a real browser.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { prepare, root } from './prepare.mjs'

prepare()

// What tests leave behind goes with it. A short name: sockets in it may have few letters.
const temporary = mkdtempSync(path.join(os.tmpdir(), 'qv-'))
process.on('exit', () => rmSync(temporary, { recursive: true, force: true, maxRetries: 5 }))
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => process.exit(1))

function endGroup(pid) {
  try {
    process.kill(-pid, 'SIGKILL')
  } catch {
    // Nothing is left of it.
  }
}

const run = (title, command, args) =>
  new Promise(done => {
    const started = Date.now()
    const child = spawn(command, args, {
      cwd: root,
      stdio: ['ignore', 'inherit', 'inherit'],
      // A group of its own, to end whatever of it is still running.
      detached: process.platform !== 'win32',
      env: { ...process.env, CI: 'true', TMPDIR: temporary, TEMP: temporary },
    })
    const endRest = () => endGroup(child.pid)
    process.prependListener('exit', endRest)
    child.on('exit', code => {
      console.log(`${code === 0 ? '✓' : '✗'} ${title} (${((Date.now() - started) / 1000).toFixed(1)} s)`)
      endRest()
      process.off('exit', endRest)
      done(code)
    })
  })
const tool = (name, ...args) => [process.execPath, [`${root}/node_modules/${name}`, ...args]]

const checks = await Promise.all([
  run('types', ...tool('typescript/bin/tsc', '-b')),
  run('format and lint', ...tool('@biomejs/biome/bin/biome', 'check')),
  run('import directions', ...tool('dependency-cruiser/bin/dependency-cruise.mjs', 'src', 'packages')),
  run('build', process.execPath, [`${root}/scripts/build.mjs`]),
  run('agent tools', process.execPath, [`${root}/packages/native-runtime/testing/agent-tools/install.mjs`]),
])
const tests = await run('tests', ...tool('vitest/vitest.mjs', 'run'))
process.exit([...checks, tests].every(code => code === 0) ? 0 : 1)
