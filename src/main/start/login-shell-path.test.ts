import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../testing/start-application.ts'
import { pathFromShellOutput, restoreLoginShellPath } from './login-shell-path.ts'

const MARK = '\x1e'

test.each([
  [`welcome\n${MARK}QUORVANE_PATH=/a:/b${MARK}bye`, '/a:/b'],
  [`${MARK}other${MARK}QUORVANE_PATH=/a${MARK}`, '/a'],
  [`${MARK}QUORVANE_PATH=${MARK}`, null],
  [`${MARK}QUORVANE_PATH=/a\n/b${MARK}`, null],
  [`${MARK}QUORVANE_PATH=/a`, null],
  ['QUORVANE_PATH=/a', null],
])('%j gives %s', (output, expected) => {
  expect(pathFromShellOutput(output)).toBe(expected)
})

/** The PATH after asking a real login shell whose profile holds the given lines. */
async function pathWith(profile: string, platform: NodeJS.Platform = 'darwin') {
  const home = temporaryFolder()
  writeFileSync(path.join(home, '.bash_profile'), profile)
  const environment = { SHELL: '/bin/bash', HOME: home, PATH: '/usr/bin:/bin' }
  await restoreLoginShellPath(environment, platform)
  return environment.PATH
}

test('takes the PATH of the login shell, on macOS alone', async () => {
  const profile = 'echo Welcome back\nexport PATH=/opt/tools/bin:$PATH\n'
  expect(await pathWith(profile)).toMatch(/^\/opt\/tools\/bin:/)
  expect(await pathWith(profile, 'linux')).toBe('/usr/bin:/bin')
})

test('the shell runs apart from us, where it can take no terminal of ours', async () => {
  const leadsItsGroup = 'kill -0 -- -$$'
  const hasTerminal = '(: </dev/tty)'
  expect(await pathWith(`${leadsItsGroup} && ! ${hasTerminal} && export PATH=/apart`)).toBe('/apart')
})

test.each([
  ['exit 3'],
  ['export PATH='],
  ['while :; do sleep 1; done'],
  ['head -c 100000 /dev/zero | tr "\\0" x'],
])('a shell that does "%s" changes nothing', async profile => {
  expect(await pathWith(profile)).toBe('/usr/bin:/bin')
})
