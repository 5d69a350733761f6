/*
 * Creates the desktop window, guards where it may navigate and keeps its ground in step with the
 * page's theme. createWindow wires its handlers first and starts the load last, so they are in
 * place before the page can raise an event. The window and its first load go back to the caller,
 * who must handle a rejected `loaded`. followTheme works apart from this, on whichever window is
 * current when a message arrives.
 */
import { existsSync } from 'node:fs'
import type { DesktopPlatform, DesktopWindow, NavigationAttempt } from '@quorvane/desktop-platform'
import { API_ORIGIN_ARGUMENT, APP_ORIGIN } from '@shared/addresses.ts'
import { isExternalUrlAllowed } from '../security/external-address.ts'
import type { DesktopGate } from '../security/gate.ts'
import { isTrustedRenderer } from '../security/trusted-sender.ts'
import type { ApplicationWindow } from './application-window.ts'
import { groundFor, overlayFor } from './ground.ts'

export interface WindowSettings {
  desktop: Pick<DesktopPlatform, 'windows' | 'system'>
  bridgeScript: string
  apiOrigin: string
  /** Where the development tooling serves the renderer; none when it is served from its built files. */
  developmentRenderer: string | null
  /** A smoke test never shows its window, and a development build takes no focus. */
  shown: 'never' | 'unfocused' | 'focused'
  guardSubFrame(attempt: NavigationAttempt): void
}

const mac = process.platform === 'darwin'

/** Creates, guards and loads a window; `loaded` fails when its page can't be shown. */
export function createWindow(settings: WindowSettings): { window: DesktopWindow; loaded: Promise<void> } {
  const { desktop, developmentRenderer } = settings
  // A missing script is only logged; the window is still created and loaded.
  if (!existsSync(settings.bridgeScript)) {
    console.error(
      `[main] FATAL: preload not found at ${settings.bridgeScript}. The bridge will be missing and every bridged feature will silently degrade.`,
    )
  }
  const mode = desktop.system.colorMode()
  const window = desktop.windows.create({
    width: 1440,
    height: 900,
    minWidth: 1240,
    minHeight: 720,
    background: groundFor(mode),
    titleBar: mac
      ? { kind: 'inset', controls: { x: 20, y: 22 } }
      : { kind: 'overlay', overlay: overlayFor(mode) },
    bridgeScript: settings.bridgeScript,
    arguments: [`${API_ORIGIN_ARGUMENT}${settings.apiOrigin}`],
  })
  const loadPage = () => window.load(developmentRenderer ?? `${APP_ORIGIN}/index.html`)

  // Shown only once ready; the ground colour covers the time until the page paints.
  window.onReadyToShow(() => {
    if (settings.shown !== 'never') window.show({ focus: settings.shown === 'focused' })
  })
  // The handler only hands allowed addresses to the system browser; others are dropped without a
  // word.
  window.onNewWindow(url => {
    if (!isExternalUrlAllowed(url)) return
    void desktop.system.openExternal(url).catch(error => {
      console.warn('[desktop] The system could not open an address.', error)
    })
  })
  window.onSubFrameNavigation(settings.guardSubFrame)
  window.onMainFrameNavigation(attempt => {
    // The check expects a message sender, so the target address is wrapped as a top frame, one
    // without a parent.
    const target = { senderFrame: { url: attempt.url, parent: null } }
    if (!isTrustedRenderer(target, developmentRenderer)) attempt.cancel()
  })
  // Loads the page anew in the same window. `loaded` covers the first load alone, so a failure
  // here is logged.
  window.onPageGone(() => {
    if (window.isDestroyed()) return
    loadPage().catch(error => console.error('[desktop] The window lost its page.', error))
  })
  return { window, loaded: loadPage() }
}

/** The window's ground follows the colour mode that the page reports. */
export function followTheme(gate: DesktopGate, window: ApplicationWindow) {
  gate.onDesktopMessage('app:setTheme', theme => {
    // The value comes from the page at run time, so anything but the two modes is ignored before
    // it reaches the colour tables.
    if (theme !== 'light' && theme !== 'dark') return
    window.current?.setBackground(groundFor(theme))
    // On macOS the window was created with an inset title bar, which has no overlay to colour.
    if (!mac) window.current?.setTitleBarOverlay(overlayFor(theme))
  })
}
