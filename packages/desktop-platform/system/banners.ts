import type { Banners } from '../platform.ts'
import type { ApplicationWindow } from '../window/application-window.ts'
import { openWithTool } from './run-tool.ts'
import { openInSystem } from './system-shell.ts'

/** System banners come from the window: the system shows them in the name of its program. */
export function createBanners(window: () => ApplicationWindow | undefined): Banners {
  return {
    supported: () => window() !== undefined,
    show({ title, body, icon }, { clicked, failed }) {
      const shown = window()?.showBanner({
        title,
        body,
        ...(icon && { icon: `data:image/png;base64,${Buffer.from(icon).toString('base64')}` }),
      })
      shown?.then(
        outcome => (outcome === 'clicked' ? clicked() : outcome !== 'closed' && failed(outcome)),
        // A page that was reloaded or closed knows nothing more of its banners.
        () => {},
      )
    },
    // No system gives a badge to an application that shows itself through another program.
    setBadge() {},
    openSettings() {
      if (process.platform === 'darwin')
        return openInSystem('x-apple.systempreferences:com.apple.preference.notifications')
      if (process.platform === 'win32') return openInSystem('ms-settings:notifications')
      return openWithTool(
        'gnome-control-center',
        ['notifications'],
        "Open your system's notification settings to allow banners.",
      )
    },
  }
}
