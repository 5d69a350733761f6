import { inWorkspace } from '../trpc.ts'
import { whyNoNumbers } from './analytics-plan.ts'
import { ageInDays } from './network-post.ts'
import { deliveriesOf, type PostPayload, postsOf } from './post.ts'
import type { PostMetric, SocialResultRow } from './records.ts'

interface ReadingRow {
  post_id: string
  account_id: string
  captured_at: string
  metrics: string
}

/** What each published post earned on each account, the newest first. */
export const listSocialResults = inWorkspace.query(
  ({ ctx: { store, workspace } }): { rows: SocialResultRow[]; note: string | null } => {
    const readings = new Map<string, ReadingRow[]>()
    for (const reading of store.all<ReadingRow>(
      'SELECT * FROM post_readings WHERE workspace_id = ? ORDER BY day',
      workspace.id,
    )) {
      const key = `${reading.post_id} ${reading.account_id}`
      readings.set(key, [...(readings.get(key) ?? []), reading])
    }
    const payloads = new Map(
      store
        .all<{ id: string; payload: string }>(
          `SELECT p.id, a.payload FROM social_posts p JOIN actions a ON a.id = p.action_id WHERE p.workspace_id = ?`,
          workspace.id,
        )
        .map(({ id, payload }) => [id, JSON.parse(payload) as PostPayload]),
    )
    const rows = postsOf(store, workspace.id).flatMap(post => {
      const { intent, labels } = payloads.get(post.id)!
      return deliveriesOf(post)
        .filter(({ status }) => status === 'published')
        .map(({ id, accountId, postUrl, publishedAt }): SocialResultRow => {
          const destination = intent.destinations.find(one => one.accountId === accountId)
          return {
            postId: post.id,
            destinationId: id,
            accountId,
            accountLabel: labels[accountId] ?? accountId,
            platform: destination?.platform ?? '',
            postUrl,
            publishedAt,
            text: destination?.caption ?? intent.text,
            mediaKind: intent.media[0]?.kind ?? 'none',
            versusPool: null,
            readings: (readings.get(`${post.id} ${accountId}`) ?? []).map(reading => {
              const metrics = JSON.parse(reading.metrics) as PostMetric[]
              return {
                ageDays: publishedAt ? ageInDays(publishedAt, reading.captured_at) : 0,
                capturedAt: reading.captured_at,
                status: metrics.length ? 'available' : 'unavailable',
                metrics,
              }
            }),
          }
        })
    })
    const pools = poolsOf(rows)
    return {
      rows: rows
        .map(row => ({ ...row, versusPool: versusPool(row, pools.get(poolOf(row))!) }))
        .sort((one, other) => publishedTime(other) - publishedTime(one)),
      note: whyNoNumbers(store, workspace.id),
    }
  },
)

/** The founder may have found it there without its time. */
const publishedTime = ({ publishedAt }: SocialResultRow) => (publishedAt ? Date.parse(publishedAt) : 0)

/** Attention first, by whichever of them a network counts. */
const COMPARED = ['views', 'impressions', 'reach', 'likes']
/** Fewer posts are no pool. */
const LEAST = 3

/** What posts of one kind earned on one account in their week, by metric and from the least to the most. */
type Pool = Map<string, number[]>
const poolOf = ({ accountId, mediaKind }: SocialResultRow) => `${mediaKind} ${accountId}`

function poolsOf(rows: SocialResultRow[]) {
  const pools = new Map<string, Pool>()
  for (const row of rows) {
    const key = poolOf(row)
    const pool: Pool = pools.get(key) ?? new Map(COMPARED.map(id => [id, []]))
    pools.set(key, pool)
    for (const [id, weeks] of pool) {
      const week = weekOf(row, id)
      if (week !== null) weeks.push(week)
    }
  }
  for (const pool of pools.values())
    for (const weeks of pool.values()) weeks.sort((one, other) => one - other)
  return pools
}

/**
 * A post's week as a multiple of what the other posts of its kind earned on the same account: their median, so that
 * one lucky post doesn't hide all others.
 */
function versusPool(row: SocialResultRow, pool: Pool): number | null {
  for (const [id, weeks] of pool) {
    const own = weekOf(row, id)
    const others = weeks.length - 1
    if (own === null || others < LEAST) continue
    // The post itself stands in the list too; from its place on, the others stand one further.
    const other = (place: number) => (weeks[place]! < own ? weeks[place]! : weeks[place + 1]!)
    const median = (other(Math.ceil(others / 2) - 1) + other(Math.floor(others / 2))) / 2
    return median > 0 ? own / median : null
  }
  return null
}

const weekOf = ({ readings }: SocialResultRow, id: string): number | null =>
  readings.find(({ ageDays }) => ageDays >= 7)?.metrics.find(metric => metric.id === id)?.value ?? null
