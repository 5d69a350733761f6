import type { NotificationRecord } from '@quorvane/api-server'

export interface News {
  id: string
  title: string
  detail: string
  to: string
  at: string
}

/** What waits for the founder stands above already. */
const WAITS = /_pending$|^design_ready$/

/** What happened since yesterday morning, the newest first and each place once. */
export function newsSinceYesterday(items: readonly NotificationRecord[], now = new Date()): News[] {
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  const places = new Set<string>()
  return items.flatMap(({ id, kind, title, body, route, createdAt }) => {
    const place = route.replace(/\?.*/, '')
    if (WAITS.test(kind) || new Date(createdAt) < yesterday || places.has(place)) return []
    places.add(place)
    return { id, title, detail: body, to: route, at: createdAt }
  })
}
