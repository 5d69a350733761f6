// What both commands do first, on a clone that has nothing but this script and an npm that tells what it is asked.
import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/**
 * As the real one: an installation leaves a database alone that is there, whichever Node.js it was made for, and writes
 * the lock file anew unless it is told not to. It wants no settings that it doesn’t know.
 */
const NPM = `#!/bin/sh
echo "npm $1"
[ -n "$npm_config_nodedir" ] && exit 1
touch began
sleep "\${TAKES:-0}"
database=node_modules/better-sqlite3.js
[ "$1 $2" = "install --no-save" ] && exit
[ "$1" = install ] && echo '{ }' > package-lock.json && exit
mkdir -p node_modules && echo 'throw 1' > $database
[ -n "$NO_COMPILER" ] && exit 1
echo "module.exports = () => { if (process.version !== '$VERSION') throw 1 }" > $database
`
const AS_VERSION = `
Object.defineProperty(process, 'version', { value: process.env.VERSION })
Object.defineProperty(process.versions, 'node', { value: process.env.VERSION.slice(1) })
`

function clone() {
  const root = mkdtempSync(path.join(tmpdir(), 'clone-'))
  onTestFinished(() => rmSync(root, { recursive: true, force: true }))
  mkdirSync(path.join(root, 'bin'))
  writeFileSync(path.join(root, 'bin/npm'), NPM, { mode: 0o755 })
  writeFileSync(path.join(root, 'as-version.cjs'), AS_VERSION)
  writeFileSync(path.join(root, 'package-lock.json'), '{}')
  cpSync('scripts/prepare.mjs', path.join(root, 'scripts/prepare.mjs'))
  writeFileSync(path.join(root, 'prepare.mjs'), "import { prepare } from './scripts/prepare.mjs'; prepare()")

  return function prepareWith(version: string, environment = {}, command = '$PREPARE') {
    const { status, stdout, stderr } = spawnSync('sh', ['-c', command], {
      cwd: root,
      encoding: 'utf8',
      timeout: 60_000,
      env: {
        PATH: `${root}/bin:${process.env.PATH}`,
        CHROMIUM: 'chromium',
        npm_config_user_agent: 'npm/11.7.0',
        npm_config_nodedir: '',
        PREPARE: `${process.execPath} prepare.mjs`,
        NODE_OPTIONS: '--require ./as-version.cjs',
        VERSION: `v${version}`,
        ...environment,
      },
    })
    return { status, asked: stdout.match(/(?<=^npm ).*/gm) ?? [], stderr }
  }
}

test.each([
  ['18.20.0', false],
  ['20.18.3', false],
  ['20.19.0', true],
  ['21.7.3', false],
  ['22.11.0', false],
  ['22.12.0', true],
  ['24.0.0', true],
])('Node.js %s will do: %s', (version, willDo) => {
  expect(clone()(version)).toMatchObject(
    willDo
      ? { status: 0, asked: ['ci'] }
      : { status: 1, asked: [], stderr: expect.stringContaining(`this is v${version}.`) },
  )
})

test('the database is made anew for another Node.js, also for the earlier one after that has failed', () => {
  const prepareWith = clone()
  prepareWith('20.19.0')
  expect(prepareWith('24.0.0')).toMatchObject({ status: 0, asked: ['install', 'rebuild'] })
  expect(prepareWith('24.0.0')).toMatchObject({ status: 0, asked: [] })
  expect(prepareWith('26.0.0', { NO_COMPILER: '1' }).status).toBe(1)
  expect(prepareWith('24.0.0')).toMatchObject({ status: 0, asked: ['install', 'rebuild'] })
})

test('a second start waits for the packages that the first one installs', () => {
  const twice = '$PREPARE & until [ -e began ]; do sleep 0.1; done; $PREPARE; wait'
  expect(clone()('20.19.0', { TAKES: '2' }, twice)).toMatchObject({ status: 0, asked: ['ci'] })
})

test.each([
  ['of a start with the same process number, as containers give it', 'echo $$ > $NOTE; exec $PREPARE'],
  [
    'from days ago, whose number another program has by now',
    'echo $PPID > $NOTE; touch -t 202001010000 $NOTE; $PREPARE',
  ],
])('nothing waits for what is left %s', (_, command) => {
  const left = `mkdir .cache; NOTE=.cache/installer; ${command}`
  expect(clone()('20.19.0', {}, left)).toMatchObject({ status: 0, asked: ['ci'] })
})

test('an installation that failed leaves nothing to wait for', () => {
  const failed = '$PREPARE; [ ! -e .cache/installer ]'
  expect(clone()('20.19.0', { NO_COMPILER: '1' }, failed)).toMatchObject({ status: 0, asked: ['ci'] })
})
