// Shows the banners that the renderer decides on, and brings the founder back to where a clicked one leads.
import type { Banners } from '@quorvane/desktop-platform'
import type { NotificationRequest } from '@shared/notification-request.ts'
import { z } from 'zod'
import type { DesktopGate } from '../security/gate.ts'
import type { ApplicationWindow } from '../window/application-window.ts'

const text = (value: unknown, limit?: number) => String(value ?? '').slice(0, limit)

const REQUEST = z.looseObject({}).transform(
  (sent): NotificationRequest => ({
    id: text(sent.id),
    title: text(sent.title, 80),
    body: text(sent.body, 240),
    route: text(sent.route),
  }),
)

export function createNotificationHandlers(deps: {
  banners: Pick<Banners, 'supported' | 'show' | 'setBadge'>
  /** Carried by banners where the system doesn't use the application's own icon. */
  icon?: Uint8Array
  window: ApplicationWindow
  onFailed(message: string): void
}) {
  return {
    show({ id, title, body, route }: NotificationRequest) {
      if (!deps.banners.supported()) return
      deps.banners.show(
        { title, body, ...(deps.icon ? { icon: deps.icon } : {}) },
        {
          failed: message =>
            deps.onFailed(typeof message === 'string' ? message : 'The notification failed.'),
          clicked() {
            if (deps.window.present()) deps.window.push('notifications:onOpen', { id, route })
          },
        },
      )
    },
    setUnread(count: unknown) {
      const unread = typeof count === 'number' && Number.isFinite(count) ? count : 0
      deps.banners.setBadge(unread > 0 ? String(unread) : '')
    },
  }
}

export function registerNotificationsIpc(
  gate: DesktopGate,
  banners: Banners,
  window: ApplicationWindow,
  icon?: Uint8Array,
) {
  let lastFailure: string | undefined
  const handlers = createNotificationHandlers({
    banners,
    icon,
    window,
    onFailed(message) {
      lastFailure = message
      window.push('notifications:onFailed', { message })
    },
  })
  gate.handleDesktopIpc('notifications:show', [REQUEST], handlers.show)
  gate.handleDesktopIpc('notifications:status', [], () => ({ lastFailure }))
  gate.handleDesktopIpc('notifications:openSettings', [], () => banners.openSettings())
  gate.onDesktopMessage('notifications:setUnread', handlers.setUnread)
}
