import type { Instant } from '../lib/dates.ts'

export const isoTime = (time: Instant): string => new Date(time).toISOString()

/** Compact age that only grows once its unit is full, unless the caller rounds otherwise. */
export function age(time: Instant, now: Instant = Date.now(), whole = Math.floor): string {
  const minutes = Math.max(0, whole((new Date(now).getTime() - new Date(time).getTime()) / 60_000))
  if (minutes < 1) return 'now'
  if (minutes < 60) return `${minutes}m`
  const hours = whole(minutes / 60)
  return hours < 24 ? `${hours}h` : `${whole(hours / 24)}d`
}
