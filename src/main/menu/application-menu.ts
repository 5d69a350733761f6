import type { MenuItem } from '@quorvane/desktop-platform'
import { SUPPORT_EMAIL, WEBSITE_URL } from '../build-settings.ts'
import type { MenuOptions } from './menu-options.ts'
import { reportUpdateCheck } from './update-report.ts'

const separator: MenuItem = { separator: true }

export function buildMenuTemplate(options: MenuOptions, platform = process.platform): MenuItem[] {
  const mac = platform === 'darwin'
  const { desktop, window } = options

  const screen = (label: string, accelerator: string, route: string): MenuItem => ({
    label,
    accelerator,
    click: () => window.push('app:onNavigate', route),
  })
  const opens = (label: string, address: string): MenuItem => ({
    label,
    click: () => void desktop.system.openExternal(address).catch(reportFailure),
  })
  const settings = screen('Settings…', 'CmdOrCtrl+,', '/settings')
  const updateCheck: MenuItem = {
    label: 'Check for Updates…',
    click: () =>
      void options
        .checkForUpdates()
        .then(result => reportUpdateCheck(result, options))
        .catch(reportFailure),
  }

  const application: MenuItem = {
    label: 'Quorvane',
    submenu: [
      { role: 'about' },
      separator,
      updateCheck,
      separator,
      settings,
      separator,
      { role: 'services' },
      separator,
      { role: 'hide' },
      { role: 'hideOthers' },
      { role: 'showAll' },
      separator,
      { role: 'quit' },
    ],
  }
  const file: MenuItem = {
    label: 'File',
    submenu: [
      screen('New Initiative', 'CmdOrCtrl+N', '/initiatives/new'),
      screen('New Discussion', 'CmdOrCtrl+Shift+N', '/company/discussions?new=1'),
      screen('Decisions', 'CmdOrCtrl+I', '/decisions'),
      separator,
      ...(mac ? [{ role: 'close' } as const] : [settings, separator, { role: 'quit' } as const]),
    ],
  }
  const view: MenuItem = {
    label: 'View',
    submenu: [
      { role: 'reload' },
      ...(options.isDev ? [{ role: 'forceReload' } as const, { role: 'toggleDevTools' } as const] : []),
      separator,
      { role: 'resetZoom' },
      { role: 'zoomIn' },
      { role: 'zoomOut' },
      separator,
      { role: 'toggleFullScreen' },
    ],
  }
  const help: MenuItem = {
    role: 'help',
    submenu: [
      opens('Quorvane Website', WEBSITE_URL),
      opens('Email Support', `mailto:${SUPPORT_EMAIL}`),
      ...(mac ? [] : [separator, updateCheck, { role: 'about' } as const]),
    ],
  }
  return [...(mac ? [application] : []), file, { role: 'editMenu' }, view, { role: 'windowMenu' }, help]
}

const reportFailure = (error: unknown) => console.warn('[desktop] A menu command failed.', error)

export function installApplicationMenu(options: MenuOptions) {
  options.desktop.menu.setAbout({ name: 'Quorvane', version: options.appVersion, website: WEBSITE_URL })
  options.desktop.menu.install(buildMenuTemplate(options))
}
