import { expect, test } from 'vitest'
import { browserKeys } from './browser-keys.ts'

test.each([
  [
    'darwin',
    ['ctrl+a', 'ctrl+d', 'ctrl+e', 'ctrl+h', 'ctrl+k', 'ctrl+o', 'ctrl+t', 'ctrl+y', 'meta+h', 'meta+m'],
  ],
  ['win32', ['shift+delete', 'ctrl+delete', 'ctrl+backspace', 'shift+insert', 'ctrl+y']],
  ['linux', ['shift+delete', 'ctrl+delete', 'ctrl+backspace', 'shift+insert', 'ctrl+y']],
] as const)('on %s what edits text or belongs to the system is left alone', (platform, keys) => {
  expect(browserKeys(platform).filter(key => (keys as readonly string[]).includes(key))).toEqual([])
})

test.each([
  ['darwin', 'meta+t'],
  ['darwin', 'meta+s'],
  ['darwin', 'meta+shift+backspace'],
  ['win32', 'ctrl+t'],
  ['linux', 'f1'],
] as const)('on %s %s opens no page of the browser', (platform, key) => {
  expect(browserKeys(platform)).toContain(key)
})
