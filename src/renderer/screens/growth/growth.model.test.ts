import type { SocialPost } from '@quorvane/api-server'
import { expect, it, test } from 'vitest'
import { socialPost } from '../../testing/posts.ts'
import {
  calendarWeek,
  growthTab,
  growthToday,
  justCancelled,
  postHeadline,
  postWhen,
} from './growth.model.ts'

const HOUR = 3_600_000
const NOW = Date.parse('2026-03-10T12:00:00Z')
const ago = (hours: number) => new Date(NOW - hours * HOUR).toISOString()

it.each([null, '', 'Today', 'Ads'])('shows Today for the tab %j', word =>
  expect(growthTab(word)).toBe('today'),
)

test('a trouble needs attention for a week from when the post was due', () => {
  const failed = (id: string, given: object) => socialPost({ id, status: 'failed', ...given })
  const { attention } = growthToday(
    [
      failed('late', { scheduledAt: ago(7 * 24 - 1), createdAt: ago(900) }),
      failed('old', { scheduledAt: ago(7 * 24) }),
      failed('unscheduled', { createdAt: ago(1) }),
      failed('ahead', { status: 'partial', scheduledAt: ago(-24) }),
    ],
    undefined,
    NOW,
  )
  expect(attention.map(({ id }) => id)).toEqual(['late', 'unscheduled', 'ahead'])
})

test('the five next posts come in the order of their times, and none whose time has passed', () => {
  const posts = [7, 6, 5, 4, 3, 2, 1, -1].map(hours =>
    socialPost({ id: `in ${hours}`, status: 'scheduled', scheduledAt: ago(-hours) }),
  )
  const { next } = growthToday(posts, undefined, NOW)
  expect(next.map(({ id }) => id)).toEqual(['in 1', 'in 2', 'in 3', 'in 4', 'in 5'])
})

test('a new post can begin with those that were cancelled of late, unless a later one says the same', () => {
  const said = (
    id: string,
    text: string,
    cancelledAt: string | null = null,
    more: Partial<SocialPost> = {},
  ) => socialPost({ id, cancelledAt, intent: { ...socialPost().intent, text }, ...more })
  const reason = 'Nobody knows it yet.'
  const posts = [
    said('last', 'Ahoy', ago(1)),
    said('taken up', 'Berths', ago(2)),
    said('first', 'Storm', ago(3)),
    said('old', 'Ice', ago(15 * 24)),
    said('new', 'Berths'),
    said('agent’s, turned down', 'Buoys', ago(1), { reason, scheduledAt: ago(0) }),
    said('agent’s, its time had passed', 'Tides', ago(4), { reason, scheduledAt: ago(5) }),
    said('agent’s, approved before', 'Piers', ago(5), { reason, approvedAt: ago(6) }),
  ]
  expect(justCancelled(posts, NOW).map(({ id }) => id)).toEqual([
    'last',
    'first',
    'agent’s, its time had passed',
    'agent’s, approved before',
  ])
})

test('the calendar places a post on the day of its first publishing, as the founder’s clock has it', () => {
  const [destination] = socialPost().destinations
  const published = (publishedAt: string) => ({ ...destination!, publishedAt })
  const week = calendarWeek(
    [
      socialPost({
        id: 'published',
        status: 'published',
        scheduledAt: '2026-03-12T09:00:00Z',
        destinations: [published('2026-03-11T09:00:00Z'), published('2026-03-10T23:30:00Z')],
      }),
      socialPost({ id: 'cancelled', status: 'cancelled', scheduledAt: '2026-03-10T09:00:00Z' }),
      socialPost({ id: 'waits' }),
    ],
    '2026-03-09',
    'Europe/Berlin',
  )
  expect(week.flatMap(({ day, posts }) => posts.map(({ post }) => [day, post.id]))).toEqual([
    ['2026-03-11', 'published'],
  ])
})

it.each([
  ['a'.repeat(90), 'a'.repeat(90)],
  ['a'.repeat(91), `${'a'.repeat(90)}…`],
  [' \n ', 'Image post'],
  ['One\n\n two', 'One two'],
])('names a post by its text', (text, headline) => {
  const { intent } = socialPost()
  expect(postHeadline({ intent: { ...intent, text }, mediaKind: 'image' })).toBe(headline)
})

test('a post’s time reads in the zone in which it was chosen', () => {
  const { intent } = socialPost()
  const time = { kind: 'at' as const, at: '2026-10-03T09:05:00+02:00', timezone: 'Europe/Berlin' }
  expect(postWhen({ intent: { ...intent, time } })).toBe('Oct 3, 9:05 AM (Europe/Berlin)')
})
