import type { NotificationItem } from '../../data/notifications.model.ts'
import { formatDate } from '../../lib/dates.ts'

export interface DayGroup {
  day: string
  items: NotificationItem[]
}

const newestFirst = (a: NotificationItem, b: NotificationItem) =>
  a.createdAt < b.createdAt ? 1 : a.createdAt > b.createdAt ? -1 : 0

/** Newest day first; within a day what is unread comes before what is read. */
export function groupByDay(items: NotificationItem[], now = Date.now()): DayGroup[] {
  const groups = new Map<string, NotificationItem[]>()
  for (const item of items.toSorted(newestFirst)) {
    const day = formatDate(item.createdAt, now)
    const group = groups.get(day)
    if (group) group.push(item)
    else groups.set(day, [item])
  }
  const unreadFirst = (a: NotificationItem, b: NotificationItem) =>
    Number(a.readAt !== null) - Number(b.readAt !== null)
  return [...groups].map(([day, group]) => ({ day, items: group.toSorted(unreadFirst) }))
}
