import type { NotificationRecord } from '@quorvane/api-server'
import type { Tone } from '../lib/tone.ts'
import { isoTime } from './times.ts'

export type NotificationSurface =
  'initiative' | 'build' | 'operations' | 'sales' | 'automations' | 'assets' | 'other'

export interface NotificationItem extends NotificationRecord {
  surface: NotificationSurface
  /** None for a kind that this version doesn't know. */
  tone: Tone | null
}

const SURFACES: [start: string, surface: NotificationSurface][] = [
  ['/initiatives', 'initiative'],
  ['/build', 'build'],
  ['/operations', 'operations'],
  ['/sales', 'sales'],
  ['/automations', 'automations'],
  ['/assets', 'assets'],
]

const TONES = new Map<string, Tone>([
  ['run_finished', 'ok'],
  ['run_failed', 'crit'],
  ['run_stopped', 'dim'],
  ['approval_pending', 'amb'],
  ['prompt_pending', 'amb'],
  ['design_ready', 'ok'],
  ['design_failed', 'crit'],
  ['media_finished', 'ok'],
  ['media_failed', 'crit'],
  ['reply_pending', 'amb'],
])

export const mapNotification = (record: NotificationRecord): NotificationItem => ({
  ...record,
  createdAt: isoTime(record.createdAt),
  readAt: record.readAt && isoTime(record.readAt),
  surface: SURFACES.find(([start]) => record.route.startsWith(start))?.[1] ?? 'other',
  tone: TONES.get(record.kind) ?? null,
})

export interface BannerContext {
  focused: boolean
  /** The current path with its query. */
  pathname: string
  bannersEnabled: boolean
}

/** These rooms show the one item that their query names. */
const SHOWS_ONE_ITEM = /^\/(operations\/cases|initiatives|missions)\//

/** The address may name more: Design's project, what opened beside an initiative's conversation, an observation's check. */
const NAMES_MORE = /^\/(design$|(initiatives|observe)\/)/

export const isAt = (pathname: string, route: string) =>
  pathname === route || (NAMES_MORE.test(route) && pathname.startsWith(`${route}?`))

export function isOpen(pathname: string, route: string): boolean {
  if (isAt(pathname, route)) return true
  const room = route.split('?', 1)[0]!
  return !SHOWS_ONE_ITEM.test(room) && pathname === room
}

/** A system banner for what is new, unless the founder is looking at it. */
export const shouldBanner = (
  item: Pick<NotificationItem, 'route' | 'readAt'>,
  { focused, pathname, bannersEnabled }: BannerContext,
): boolean => bannersEnabled && item.readAt === null && !(focused && isOpen(pathname, item.route))
