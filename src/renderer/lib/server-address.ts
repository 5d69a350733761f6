// Where this page reaches the API server. In the desktop app every call passes through the main process. A plain
// browser is served by the API server itself and goes through a door of its own: a browser hands cookies to every port
// of this machine, but only below their path, and no other page knows this one.
import { desktopBridge } from './desktop.ts'

const KEPT_AS = 'qv-door'

function ownDoor(): string {
  const made = crypto.randomUUID()
  try {
    const known = localStorage.getItem(KEPT_AS)
    if (known) return known
    localStorage.setItem(KEPT_AS, made)
  } catch {
    // Without storage the founder signs in once for each page.
  }
  return made
}

export const API_URL = desktopBridge()?.apiBase ?? `${window.location.origin}/at/${ownDoor()}`
