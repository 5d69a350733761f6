// What the Growth screens show of posts. Days are the founder's, as "2026-03-09", whatever the device's own zone is.
import type { PostDestination, PostStatus, SocialAccountsState, SocialPost } from '@quorvane/api-server'
import { addDays, dayIn, socialPlatformName, zonedDateTime } from '@quorvane/operating-contracts'
import type { Tone } from '../../lib/tone.ts'

export const GROWTH_TABS = ['today', 'calendar', 'inbox', 'ads', 'results', 'programs'] as const
export type GrowthTab = (typeof GROWTH_TABS)[number]

export const growthTab = (word: string | null): GrowthTab => GROWTH_TABS.find(tab => tab === word) ?? 'today'

const ATTENTION: readonly PostStatus[] = ['failed', 'partial', 'uncertain', 'expired']
/** Older troubles are history. */
const ATTENTION_MS = 7 * 24 * 60 * 60 * 1000
const NEXT_UP = 5
const HEADLINE = 90

const byText = (one: string | null, other: string | null) => {
  const [a, b] = [one ?? '', other ?? '']
  return a < b ? -1 : a > b ? 1 : 0
}

/** When it happened, or will. */
export function postMoment({ destinations, scheduledAt, approvedAt }: SocialPost): string | null {
  const [first] = destinations.flatMap(({ publishedAt }) => publishedAt ?? []).sort()
  return first ?? scheduledAt ?? approvedAt
}

export function growthToday(posts: SocialPost[], accounts: SocialAccountsState | undefined, now: number) {
  const dueAt = (post: SocialPost) => Date.parse(post.scheduledAt ?? post.approvedAt ?? post.createdAt)
  return {
    approve: posts.filter(({ status }) => status === 'awaiting_approval'),
    attention: posts.filter(post => ATTENTION.includes(post.status) && now - dueAt(post) < ATTENTION_MS),
    next: posts
      .filter(post => post.status === 'scheduled' && dueAt(post) >= now)
      .sort((one, other) => byText(postMoment(one), postMoment(other)))
      .slice(0, NEXT_UP),
    disconnected: (accounts?.accounts ?? [])
      .filter(({ id, status }) => accounts?.selectedIds.includes(id) && status !== 'active')
      .map(({ id, label, platform }) => ({ id, label, platform })),
  }
}

export function calendarWeek(posts: SocialPost[], firstDay: string, timeZone: string) {
  const placed = posts
    .flatMap(post => {
      const moment = postMoment(post)
      return moment && post.status !== 'cancelled'
        ? [{ post, moment, day: dayIn(new Date(moment), timeZone) }]
        : []
    })
    .sort((one, other) => byText(one.moment, other.moment))
  return Array.from({ length: 7 }, (_, index) => {
    const day = addDays(firstDay, index)
    return { day, posts: placed.filter(one => one.day === day) }
  })
}

const contentOf = ({ text, media }: SocialPost['intent']) =>
  text || media.map(({ mediaId }) => mediaId).join()

const MOST_CANCELLED = 5
const CANCELLED_MS = 14 * 24 * 60 * 60 * 1000

/** An agent's idea that was turned down is no start; one that the founder wanted, or whose time just passed, is. */
const wasWanted = ({ reason, approvedAt, scheduledAt, cancelledAt }: SocialPost) =>
  reason === null || approvedAt !== null || (scheduledAt !== null && scheduledAt <= cancelledAt!)

/** Cancelled posts stand on no screen. Those of late whose words no later post took up, the last one first. */
export const justCancelled = (posts: SocialPost[], now: number) =>
  posts
    .filter(
      (post, at) =>
        post.cancelledAt &&
        now - Date.parse(post.cancelledAt) < CANCELLED_MS &&
        wasWanted(post) &&
        !posts.slice(at + 1).some(later => contentOf(later.intent) === contentOf(post.intent)),
    )
    .sort((one, other) => byText(other.cancelledAt, one.cancelledAt))
    .slice(0, MOST_CANCELLED)

export const accountName = ({ platform, label }: Pick<PostDestination, 'platform' | 'label'>) =>
  `${socialPlatformName(platform)} · ${label}`

const WITHOUT_WORDS = { video: 'Video post', image: 'Image post', none: 'Post' }

/** A post's name on one line. */
export function postHeadline({ intent, mediaKind }: Pick<SocialPost, 'intent' | 'mediaKind'>): string {
  const text = intent.text.trim().replace(/\s+/g, ' ')
  if (!text) return WITHOUT_WORDS[mediaKind]
  return text.length > HEADLINE ? `${text.slice(0, HEADLINE)}…` : text
}

const STATUS = new Map<string, { label: string; tone: Tone }>([
  ['awaiting_approval', { label: 'Awaiting approval', tone: 'amb' }],
  ['scheduled', { label: 'Scheduled', tone: 'dim' }],
  ['submitting', { label: 'Publishing', tone: 'dim' }],
  ['submitted', { label: 'Publishing', tone: 'dim' }],
  ['published', { label: 'Published', tone: 'ok' }],
  ['partial', { label: 'Partly published', tone: 'amb' }],
  ['failed', { label: 'Not published', tone: 'crit' }],
  ['uncertain', { label: 'Outcome unknown', tone: 'amb' }],
  ['expired', { label: 'Expired', tone: 'crit' }],
  ['cancelled', { label: 'Cancelled', tone: 'dim' }],
  ['pending', { label: 'Pending', tone: 'dim' }],
])
export const postStatus = (status: string) => STATUS.get(status) ?? { label: status, tone: 'dim' as const }

/** When it goes out, in the zone in which that was chosen. */
export const postWhen = ({ intent: { time } }: Pick<SocialPost, 'intent'>) =>
  time.kind === 'at' ? zonedDateTime(time.at, time.timezone) : 'On approval'
