import { describe, expect, test } from 'vitest'
import { currentEntry, gateFor, NAV, type PaneMode, paneMode, type RoomSurface } from './navigation.ts'

test.each<[string, RoomSurface, string | null]>([
  ['/', null, '/'],
  ['/company', null, '/company'],
  ['/company/discussions', null, '/company/discussions'],
  ['/companyx', null, null],
  ['/notifications', null, null],
  ['/initiatives/new', undefined, '/initiatives'],
  ['/initiatives/abc', undefined, null],
  ['/initiatives/abc', null, '/initiatives'],
  ['/initiatives/abc', 'growth', '/initiatives'],
  ['/initiatives/abc', 'company_discussion', '/company/discussions'],
  ['/initiatives/abc/plan/a1', undefined, '/initiatives'],
])('at %s with the surface %s the rail marks %s', (path, surface, entry) =>
  expect(currentEntry(NAV, path, surface)).toBe(entry),
)

describe('a workspace in setup', () => {
  const unfinished = { setupComplete: false }
  test.each<[string, RoomSurface, string]>([
    ['/decisions', undefined, 'redirect'],
    ['/setup', undefined, 'open'],
    ['/connect', undefined, 'open'],
    ['/build', undefined, 'redirect'],
    ['/build/b1', undefined, 'open'],
    ['/initiatives/intake', 'company_setup', 'open'],
    ['/initiatives/other', undefined, 'wait'],
    ['/initiatives/other', null, 'redirect'],
    ['/initiatives/new', undefined, 'redirect'],
  ])('%s (surface %s): %s', (path, surface, gate) => {
    expect(gateFor(unfinished, path, surface)).toBe(gate)
    expect(gateFor({ setupComplete: true }, path, surface)).toBe('open')
    expect(gateFor(null, path, surface)).toBe('wait')
  })
})

const PANES: Record<PaneMode, string[]> = {
  own: [
    '/build',
    '/build/b1',
    '/setup',
    '/growth',
    '/growth/posts/new',
    '/growth/ads/new',
    '/operations',
    '/operations/notes',
    '/operations/cases/c1',
    '/brief',
    '/brief/b1',
    '/sales',
    '/sales/r1',
    '/settings/general',
    '/automations/new',
    '/observe/o1',
    '/artifacts/a1',
    '/product/new',
    '/video/v1',
    '/initiatives/new',
    '/initiatives/i1/plan/a1',
  ],
  edge: ['/design', '/company', '/company/discussions'],
  inset: [
    '/',
    '/decisions',
    '/initiatives',
    '/insights',
    '/notifications',
    '/product',
    '/video',
    '/automations',
    '/observe',
    '/assets/new',
  ],
}
test.each(Object.entries(PANES))('the pane is %s', (mode, paths) =>
  expect(paths.filter(path => paneMode(path) !== mode)).toEqual([]),
)
