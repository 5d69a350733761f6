import { expect, it } from 'vitest'
import { sandboxFor } from './sandbox.ts'

const places = { readable: ['/tools'], closed: ['/data [1]'] }
const closed = { '/data [[]1[]]': 'deny', '/data [[]1[]]/**': 'deny' }

it.each([
  ['linux', 'elevated', undefined, { ':minimal': 'read', '/tools': 'read', ...closed }],
  ['win32', undefined, 'unelevated', { ':root': 'read' }],
  ['win32', 'unelevated', 'unelevated', { ':root': 'read' }],
  ['win32', 'elevated', 'elevated', { ':root': 'read', ...closed }],
] as const)(
  'closes what it can on %s, where the founder set up: %s',
  (platform, own, sandbox, filesystem) => {
    expect(sandboxFor({ windows: { sandbox: own } }, places, platform)).toEqual({
      settings: sandbox ? { 'windows.sandbox': sandbox } : {},
      filesystem,
    })
  },
)
