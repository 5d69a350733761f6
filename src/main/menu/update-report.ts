import type { UpdateState } from '@shared/updates.ts'
import type { MenuOptions } from './menu-options.ts'

export function updateCheckMessage({ status, message }: UpdateState, appVersion: string): string {
  switch (status) {
    case 'available':
      return 'An update is available. Download and install it from Settings → General.'
    case 'downloaded':
      return 'An update is downloaded. Install it from Settings → General when your work is finished.'
    case 'error':
      return message || 'Could not check for an update. Try again.'
    default:
      return `Quorvane ${appVersion} is up to date.`
  }
}

export async function reportUpdateCheck(
  result: UpdateState,
  { appVersion, desktop, window }: Pick<MenuOptions, 'appVersion' | 'desktop' | 'window'>,
) {
  await desktop.dialogs.message({
    kind: result.status === 'error' ? 'warning' : 'info',
    message: updateCheckMessage(result, appVersion),
    buttons: ['OK'],
    ...(window.current ? { window: window.current } : {}),
  })
}
