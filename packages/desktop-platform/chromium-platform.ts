import { Engine } from './browser/engine.ts'
import { findBrowser } from './browser/find-browser.ts'
import { ChromiumOffscreen } from './offscreen/offscreen.ts'
import type { DesktopPlatform, UpdateClient } from './platform.ts'
import { createBanners } from './system/banners.ts'
import { openDialog, saveDialog } from './system/file-dialogs.ts'
import { Lifecycle } from './system/lifecycle.ts'
import { standaloneMessage } from './system/message-box.ts'
import { SystemPower } from './system/power.ts'
import { createStringProtection } from './system/string-protection.ts'
import { isPng, openInSystem, systemColorMode } from './system/system-shell.ts'
import { ApplicationMenu } from './window/application-menu.ts'
import { ApplicationWindow } from './window/application-window.ts'
import { BridgeChannels } from './window/bridge-host.ts'
import { browserKeys, DEVELOPER_KEYS } from './window/browser-keys.ts'
import { readWindowPlace } from './window/window-place.ts'

export interface ChromiumPlatformOptions {
  packaged: boolean
  version: string
  name: string
  /** Command-line arguments after the script's name. */
  argv: string[]
  /** Ground colours of the window until its page paints. */
  ground: { light: string; dark: string }
  /** False for an application that only draws offscreen. */
  hasWindow: boolean
  updates(quit: () => void): UpdateClient
}

export interface ChromiumPlatform extends DesktopPlatform {
  /** Closes windows and browsers while the process goes on. */
  close(): Promise<void>
}

/** Whether a window can be seen at all; without a display the application runs headless. */
export const hasDisplay = (env = process.env): boolean =>
  process.platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY)

function warnWithoutBrowser() {
  try {
    findBrowser()
  } catch (cause) {
    console.warn(`[desktop] Agents can work here, but draw no designs or films: ${(cause as Error).message}`)
  }
}

export function createChromiumPlatform(options: ChromiumPlatformOptions): ChromiumPlatform {
  const { packaged, version, name, argv, ground, hasWindow } = options
  const windows = new Set<ApplicationWindow>()
  const firstWindow = () => [...windows][0]
  const userData = (): string => app.paths.userData

  const engine: Engine = new Engine({
    headless: process.env.QUORVANE_HEADLESS === '1' || !hasDisplay(),
    debugPort: packaged ? undefined : process.env.QUORVANE_DEBUG_PORT,
    userData,
    size: () => readWindowPlace(userData()),
    ground,
    openLink: url => firstWindow()?.openElsewhere(url),
  })
  const offscreen = new ChromiumOffscreen(engine)
  const close = async () => {
    await Promise.all([engine.close(), offscreen.close()])
  }
  const app: Lifecycle = new Lifecycle({
    packaged,
    version,
    name,
    argv,
    hasWindow,
    prepare() {
      // A failure to start is reported by the first window.
      if (hasWindow) engine.start().catch(() => {})
      else warnWithoutBrowser()
    },
    close,
  })
  const menu = new ApplicationMenu()
  const channels = new BridgeChannels()
  const around = {
    engine,
    channels,
    menu,
    swallowedKeys: [...browserKeys(), ...(packaged ? DEVELOPER_KEYS : [])],
    userData,
    quit: () => app.quit(),
  }

  return {
    close,
    app,
    schemes: engine,
    bridge: channels,
    offscreen,
    menu,
    power: new SystemPower(),
    strings: createStringProtection({ name, keyFolder: () => (packaged ? undefined : userData()) }),
    updates: options.updates(() => app.quit()),
    windows: {
      create(settings) {
        const window = new ApplicationWindow(around, settings)
        windows.add(window)
        window.onClosed(() => {
          windows.delete(window)
          if (windows.size === 0) app.allWindowsClosed.emit()
        })
        return window
      },
    },
    dialogs: {
      save: saveDialog,
      open: openDialog,
      message: question =>
        question.window instanceof ApplicationWindow && !question.window.isDestroyed()
          ? question.window.ask(question.message, question.buttons)
          : standaloneMessage(question),
    },
    banners: createBanners(firstWindow),
    system: {
      colorMode: systemColorMode,
      openExternal: openInSystem,
      openFolder: openInSystem,
      async copyText(text) {
        if (!(await firstWindow()?.copyText(text))) throw new Error('The text could not be copied.')
      },
      // The dock shows the browser's icon, which is not ours to change.
      setDockIcon: isPng,
    },
  }
}
