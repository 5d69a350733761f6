import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { profilePlace } from './profile-place.ts'

const DATA = '/home/ada/.config/Quorvane'

test.skipIf(process.platform !== 'linux').each([
  ['exec /snap/bin/chromium "$@"', path.join(os.homedir(), 'snap/chromium/common', DATA)],
  [
    'exec /usr/bin/flatpak run --branch=stable --command=/app/bin/chromium org.chromium.Chromium @@u "$@" @@',
    path.join(os.homedir(), '.var/app/org.chromium.Chromium', DATA),
  ],
  ['exec /usr/lib/chromium/chromium "$@"', DATA],
])('a browser started by “%s” can write its profile', (starter, place) => {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-browser-'))
  const program = path.join(folder, 'chromium-browser')
  writeFileSync(program, `#!/bin/sh\n${starter}\n`)
  expect(profilePlace(program, DATA, 'browser')).toBe(path.join(place, 'browser'))
  rmSync(folder, { recursive: true })
})

test.skipIf(process.platform !== 'linux')(
  'a program of the snap itself is a link to what starts all snaps',
  () => {
    const folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-browser-'))
    writeFileSync(path.join(folder, 'snap'), '')
    symlinkSync(path.join(folder, 'snap'), path.join(folder, 'chromium'))
    expect(profilePlace(path.join(folder, 'chromium'), DATA, 'browser')).toBe(
      path.join(os.homedir(), 'snap/chromium/common', DATA, 'browser'),
    )
    rmSync(folder, { recursive: true })
  },
)
