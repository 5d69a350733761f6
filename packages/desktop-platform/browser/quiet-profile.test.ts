import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { quietProfile } from './quiet-profile.ts'

let profile: string
const inside = (name: string) => path.join(profile, 'Default', name)
beforeEach(() => {
  profile = mkdtempSync(path.join(os.tmpdir(), 'quorvane-profile-'))
})
afterEach(() => rmSync(profile, { recursive: true }))

test('a new profile keeps no passwords from its first start', () => {
  quietProfile(profile)
  expect(JSON.parse(readFileSync(inside('Preferences'), 'utf8'))).toMatchObject({
    credentials_enable_service: false,
  })
})

test('one that was used forgets its passwords, and nothing else', () => {
  mkdirSync(inside(''))
  writeFileSync(inside('Login Data'), 'keys')
  writeFileSync(
    inside('Preferences'),
    '{"partition":{"per_host_zoom_levels":{"x":1}},"download_bubble":{"a":1}}',
  )
  quietProfile(profile)
  expect(existsSync(inside('Login Data'))).toBe(false)
  expect(JSON.parse(readFileSync(inside('Preferences'), 'utf8'))).toMatchObject({
    partition: { per_host_zoom_levels: { x: 1 } },
    download_bubble: { a: 1 },
  })
})

test.each(['{"partition":', 'null'])('preferences that say “%s” are left to the browser', damaged => {
  mkdirSync(inside(''))
  writeFileSync(inside('Preferences'), damaged)
  quietProfile(profile)
  expect(readFileSync(inside('Preferences'), 'utf8')).toBe(damaged)
})
