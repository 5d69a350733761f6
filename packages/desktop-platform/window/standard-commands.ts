import type { CommandPlace } from './command-place.ts'
import type { StandardCommand } from './menu-commands.ts'
import { zoomPage } from './page-zoom.ts'

/** The commands that belong to the window itself. */
export async function runWindowCommand(role: StandardCommand, page: CommandPlace): Promise<void> {
  const { devtools, targetId } = page
  const browser = page.browser.devtools
  switch (role) {
    case 'undo':
    case 'redo':
    case 'cut':
    case 'copy':
    case 'paste':
    case 'selectAll':
      // An editing command travels with a key press that types nothing.
      await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [role] })
      return
    case 'reload':
      return devtools.send('Page.reload', {})
    case 'forceReload':
      return devtools.send('Page.reload', { ignoreCache: true })
    case 'toggleDevTools':
      await browser.send('Target.openDevTools', { targetId })
      return
    case 'close':
      await browser.send('Target.closeTarget', { targetId })
      return
    case 'minimize':
    case 'toggleFullScreen': {
      const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId })
      const wanted = role === 'minimize' ? 'minimized' : 'fullscreen'
      const windowState = bounds.windowState === wanted ? 'normal' : wanted
      return browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
    }
    case 'resetZoom':
    case 'zoomIn':
    case 'zoomOut':
      return zoomPage(role, page)
    default:
      // The rest belongs to the application, or to a menu bar of macOS that this window has not.
      return
  }
}
