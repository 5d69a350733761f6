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

/** Several things may have one screen, as customers' cases do: what went wrong with one isn't mended by what another brought. */
const placeOf = ({ kind, route }: NotificationRecord) =>
  kind.endsWith('_failed') ? route : route.replace(/\?(?!case=).*/, '')

/** What happened since yesterday morning, the newest first and each place once. */
export function newsSinceYesterday(items: readonly NotificationRecord[], now = new Date()): News[] {
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  const places = new Set<string>()
  return items.flatMap(item => {
    const { id, kind, title, body, route, createdAt } = item
    const place = placeOf(item)
    if (WAITS.test(kind) || new Date(createdAt) < yesterday || places.has(place)) return []
    places.add(place)
    return { id, title, detail: body, to: route, at: createdAt }
  })
}
