import type { BridgeEvent } from '@quorvane/desktop-platform'

/** True for the main frame of the application's own page, and for nothing else. */
export function isTrustedRenderer(event: BridgeEvent, developmentRenderer: string | null): boolean {
  const frame = event.senderFrame
  if (!frame || frame.parent || !URL.canParse(frame.url)) return false
  const { protocol, host, pathname, origin } = new URL(frame.url)
  if (protocol === 'quorvane-app:' && host === 'app' && pathname === '/index.html') return true
  return developmentRenderer !== null && origin === new URL(developmentRenderer).origin
}
