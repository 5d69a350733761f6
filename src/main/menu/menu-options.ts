import type { DesktopPlatform } from '@quorvane/desktop-platform'
import type { UpdateState } from '../../shared/updates.ts'
import type { ApplicationWindow } from '../window/application-window.ts'

export interface MenuOptions {
  isDev: boolean
  appVersion: string
  desktop: Pick<DesktopPlatform, 'menu' | 'dialogs' | 'system'>
  window: ApplicationWindow
  checkForUpdates(): Promise<UpdateState>
}
