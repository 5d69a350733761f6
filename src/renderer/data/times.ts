import type { Instant } from '../lib/dates.ts'

export const isoTime = (time: Instant): string => new Date(time).toISOString()

/** Compact age that only grows once its unit is full; notifications round to the nearest instead. */
export function age(time: Instant, now: Instant = Date.now()): string {
  const minutes = Math.max(0, Math.floor((new Date(now).getTime() - new Date(time).getTime()) / 60_000))
  if (minutes < 1) return 'now'
  if (minutes < 60) return `${minutes}m`
  const hours = Math.floor(minutes / 60)
  return hours < 24 ? `${hours}h` : `${Math.floor(hours / 24)}d`
}
