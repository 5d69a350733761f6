import type { NotificationItem } from '../../data/notifications.model.ts'
import { age as compactAge } from '../../data/times.ts'

export const SURFACE_LABEL: Record<NotificationItem['surface'], string> = {
  initiative: 'Initiative',
  build: 'Build',
  operations: 'Operations',
  sales: 'Sales',
  automations: 'Automation',
  assets: 'Assets',
  other: 'Quorvane',
}

/** To the nearest unit; a room's own ages round down. */
export const age = (iso: string, now = Date.now()) => compactAge(iso, now, Math.round)
