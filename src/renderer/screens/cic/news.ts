import type { NotificationRecord } from '@quorvane/api-server'

export interface News {
  id: string
  title: string
  detail: string
  to: string
  at: string
}

const INBOX = '/growth/inbox/'

/**
 * What waits for the founder stands above already, but for leads who answered, messages on networks, and what the designer
 * asks in Design.
 */
const WAITS = /_pending$|^design_ready$/
const isTold = ({ kind, route, readAt }: NotificationRecord) =>
  WAITS.test(kind) &&
  !route.startsWith('/sales?lead=') &&
  (readAt !== null || !(route.startsWith(INBOX) || route.startsWith('/design')))

/**
 * Several things may have one screen, as cases, leads and designs do: what went wrong with one isn't mended by what another
 * brought. Of the many messages of a busy day one leads to the others, so that they push nothing else out.
 */
function placeOf({ kind, route }: NotificationRecord) {
  if (kind.endsWith('_failed')) return route
  return route.startsWith(INBOX) ? INBOX : route.replace(/\?(?!(case|lead|project)=).*/, '')
}

/** What happened since yesterday morning, the newest first and each place once. */
export function newsSinceYesterday(items: readonly NotificationRecord[], now = new Date()): News[] {
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  const places = new Set<string>()
  return items.flatMap(item => {
    const { id, title, body, route, createdAt } = item
    const place = placeOf(item)
    if (isTold(item) || new Date(createdAt) < yesterday || places.has(place)) return []
    places.add(place)
    return { id, title, detail: body, to: route, at: createdAt }
  })
}
