// `npm test`: types, lint, build, unit tests, and the real application in a real browser.
import { spawn } from 'node:child_process'
import { prepare, root } from './prepare.mjs'

prepare()

const run = (title, command, args) =>
  new Promise(done => {
    const started = Date.now()
    const child = spawn(command, args, {
      cwd: root,
      stdio: ['ignore', 'inherit', 'inherit'],
      env: { ...process.env, CI: 'true' },
    })
    child.on('exit', code => {
      console.log(`${code === 0 ? '✓' : '✗'} ${title} (${((Date.now() - started) / 1000).toFixed(1)} s)`)
      done(code === 0)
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
process.exit([...checks, tests].every(Boolean) ? 0 : 1)
