/*
 * Reads how posts are doing through the service's analytics call, in two ways: by id for a single
 * post, and page by page for a profile's posts from outside the service. Both turn raw counters
 * into readings with `metricsOf`, which decides whether a 0 is a number or a gap. Reading a single
 * post also turns some refusals into ordinary results, so its caller has to tell "later", "not in
 * plan" and an empty list apart.
 */
import type { AnalyticsListResponse } from '@zernio/node'
import { readPages } from '../outside/read-pages.ts'
import { plainText } from '../plain-text.ts'
import { readZernio, type ZernioAccess, ZernioRefusal } from './ask-zernio.ts'
import { idOfRecord, ourPlatform, required } from './words.ts'

/**
 * As `metricsOf` builds it, `value` is null exactly when `status` is 'unavailable', so a real 0
 * stays distinct from a gap.
 */
export interface MetricReading {
  id: string
  status: 'available' | 'unavailable'
  value: number | null
}

/** A post's numbers on one account; none where the network gives none. */
export interface AccountNumbers {
  accountId: string
  metrics: MetricReading[]
}

const METRICS = ['views', 'impressions', 'reach', 'likes', 'comments', 'shares', 'saves', 'clicks'] as const
/** Nobody liking a post that was seen is a number. */
const KEPT_AT_ZERO: readonly string[] = ['likes', 'comments', 'shares']
type Numbers = Partial<Record<(typeof METRICS)[number], number>>

/** "later" while the numbers are still being fetched. */
type PostNumbers = AccountNumbers[] | 'later' | 'not in plan'

export async function readPostNumbers(access: ZernioAccess, postId: string): Promise<PostNumbers> {
  try {
    // Without `await` here, a rejection would bypass the `catch` below.
    return await readZernio(
      access,
      (zernio, attempt) => zernio.analytics.getAnalytics({ ...attempt, query: { postId } }),
      answer => {
        if (!('platformAnalytics' in answer) || answer.syncStatus === 'pending') return 'later'
        return (answer.platformAnalytics ?? []).map(one => ({
          accountId: idOfRecord(one.accountId),
          metrics: one.syncStatus === 'unavailable' ? [] : metricsOf(one.analytics),
        }))
      },
    )
  } catch (cause) {
    // For any other kind of error this is false, which equals none of the codes below, so that
    // error is thrown on.
    const status = cause instanceof ZernioRefusal && cause.status
    if (status === 402 || status === 403) return 'not in plan'
    // The post is gone, or every network failed to tell.
    if (status === 404 || status === 424) return []
    throw cause
  }
}

export interface OutsideNumbers {
  id: string
  text: string
  mediaKind: 'image' | 'video' | 'none'
  platform: string
  accountId: string
  accountLabel: string
  postUrl: string | null
  publishedAt: string
  observedAt: string
  metrics: MetricReading[]
}

const PAGE = 50
const MOST = 200

/** Posts on these accounts that were not made through the service. */
export async function readOutsidePosts(
  access: ZernioAccess,
  { profileId, since, now }: { profileId: string; since: string; now: string },
): Promise<OutsideNumbers[]> {
  const { rows } = await readPages(
    (page: number = 1) =>
      readZernio(
        access,
        (zernio, attempt) =>
          zernio.analytics.getAnalytics({
            ...attempt,
            query: { profileId, source: 'external', fromDate: since.slice(0, 10), page, limit: PAGE },
          }),
        answer => {
          const { posts = [], pagination } = 'posts' in answer ? answer : {}
          // Rows without an id or a time are dropped first, because `required` would throw on them
          // and lose the whole page. `next` goes by the page number, not by the rows kept: of 3
          // pages, page 2 leads to 3 and page 3 to null.
          return {
            rows: posts
              .filter(post => post._id && post.publishedAt && !post.isAd)
              .map(post => outsideNumbers(post, now)),
            next: page < (pagination?.pages ?? 1) ? page + 1 : null,
          }
        },
      ),
    { mostRows: MOST },
  )
  return rows
}

type OutsidePost = NonNullable<AnalyticsListResponse['posts']>[number]

function outsideNumbers(post: OutsidePost, now: string): OutsideNumbers {
  // Only the first account entry counts. Without one, the account's id and label become empty
  // strings.
  const [account] = post.platforms ?? []
  return {
    id: required(post._id),
    text: plainText(post.content ?? '', 3000),
    mediaKind:
      post.mediaType === 'text' || !post.mediaType ? 'none' : post.mediaType === 'video' ? 'video' : 'image',
    platform: ourPlatform(post.platform ?? account?.platform),
    accountId: idOfRecord(account?.accountId),
    accountLabel: plainText(account?.accountUsername ?? '', 200),
    postUrl: /^https?:/.test(post.platformPostUrl ?? '') ? post.platformPostUrl! : null,
    publishedAt: required(post.publishedAt),
    observedAt: post.analytics?.lastUpdated ?? now,
    metrics: metricsOf(post.analytics ?? account?.analytics),
  }
}

/**
 * What a network doesn't count comes as 0. Beside other activity, nobody can have liked what nobody saw: such a 0 means
 * that there is no number.
 */
export function metricsOf(numbers: Numbers | null | undefined): MetricReading[] {
  if (!numbers) return []
  const isAlive = METRICS.some(id => (numbers[id] ?? 0) > 0)
  return METRICS.map(id => {
    const value = numbers[id]
    // With views 0, likes 3 and comments 0, views has no number while comments keeps its 0. With
    // views 0 and likes 0 nothing is active, so both zeros stand.
    const isKnown =
      value !== undefined && value !== null && (value > 0 || !isAlive || KEPT_AT_ZERO.includes(id))
    // A gap keeps its row, so any counters that aren't null give one reading per entry of
    // `METRICS`, in that order.
    return isKnown ? { id, status: 'available', value } : { id, status: 'unavailable', value: null }
  })
}
