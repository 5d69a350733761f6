import type { MenuItem } from '@quorvane/desktop-platform'
import { expect, test } from 'vitest'
import { fakePlatform } from '../testing/fake-platform.ts'
import { ApplicationWindow } from '../window/application-window.ts'
import { buildMenuTemplate } from './application-menu.ts'
import { updateCheckMessage } from './update-report.ts'

function outline(platform: NodeJS.Platform, isDev: boolean): string[] {
  const name = (item: MenuItem) => (item.separator ? '-' : (item.label ?? item.role ?? ''))
  return buildMenuTemplate(
    {
      isDev,
      appVersion: '1.2.3',
      desktop: fakePlatform({ userData: '/nowhere' }).platform,
      window: new ApplicationWindow(),
      checkForUpdates: async () => ({ status: 'idle' }),
    },
    platform,
  ).map(menu => [name(menu), ...(menu.submenu ?? []).map(name)].join(' | '))
}

test('every system finds its items where it expects them', () => {
  expect(outline('darwin', false)).toEqual([
    'Quorvane | about | - | Check for Updates… | - | Settings… | - | services | - | hide | hideOthers | showAll | - | quit',
    'File | New Initiative | New Discussion | Decisions | - | close',
    'editMenu',
    'View | reload | - | resetZoom | zoomIn | zoomOut | - | toggleFullScreen',
    'windowMenu',
    'help | Quorvane Website | Email Support',
  ])
  expect(outline('linux', true)).toEqual([
    'File | New Initiative | New Discussion | Decisions | - | Settings… | - | quit',
    'editMenu',
    'View | reload | forceReload | toggleDevTools | - | resetZoom | zoomIn | zoomOut | - | toggleFullScreen',
    'windowMenu',
    'help | Quorvane Website | Email Support | - | Check for Updates… | about',
  ])
})

test.each([
  ['available', 'An update is available. Download and install it from Settings → General.'],
  ['downloaded', 'An update is downloaded. Install it from Settings → General when your work is finished.'],
  ['error', 'Could not check for an update. Try again.'],
  ['idle', 'Quorvane 1.2.3 is up to date.'],
] as const)('a check that ends %s', (status, sentence) => {
  expect(updateCheckMessage({ status }, '1.2.3')).toBe(sentence)
})
