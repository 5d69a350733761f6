import type { DesktopWindow } from '@quorvane/desktop-platform'
import type { ChannelPayload, PushChannel } from '@shared/bridge.ts'

/** The one window of the application, or none while it is closed. */
export class ApplicationWindow {
  #window: DesktopWindow | null = null

  get current(): DesktopWindow | null {
    return this.#window && !this.#window.isDestroyed() ? this.#window : null
  }

  set current(window: DesktopWindow | null) {
    this.#window = window
  }

  /** Does nothing while there is no window. */
  push<C extends PushChannel>(channel: C, payload: ChannelPayload<C>) {
    this.current?.push(channel, payload)
  }

  /** Brings the window before the founder's eyes; false when there is none. */
  present(): boolean {
    const window = this.current
    if (!window) return false
    if (window.isMinimized()) window.restore()
    window.show()
    window.focus()
    return true
  }
}
