import type { NotificationItem } from '../../data/notifications.model.ts'

export const SURFACE_LABEL: Record<NotificationItem['surface'], string> = {
  initiative: 'Initiative',
  build: 'Build',
  operations: 'Operations',
  sales: 'Sales',
  automations: 'Automation',
  assets: 'Assets',
  other: 'Quorvane',
}

/** Compact age to the nearest unit; a room's own ages round down. */
export function age(iso: string, now = Date.now()): string {
  const minutes = Math.max(0, Math.round((now - Date.parse(iso)) / 60_000))
  if (minutes < 1) return 'now'
  if (minutes < 60) return `${minutes}m`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? `${hours}h` : `${Math.round(hours / 24)}d`
}
