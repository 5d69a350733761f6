import { inWorkspace } from '../trpc.ts'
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
  ({ ctx: { store, workspace } }): { rows: SocialResultRow[] } => {
    const readings = store.all<ReadingRow>(
      'SELECT * FROM post_readings WHERE workspace_id = ? ORDER BY day',
      workspace.id,
    )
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
            readings: readings
              .filter(one => one.post_id === post.id && one.account_id === accountId)
              .map(reading => {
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
    return { rows: rows.map(row => ({ ...row, versusPool: versusPool(row, rows) })).reverse() }
  },
)

/** Attention first, by whichever of them a network counts. */
const COMPARED = ['views', 'impressions', 'reach', 'likes']
/** Fewer posts are no pool. */
const LEAST = 3

/**
 * A post's week as a multiple of what the other posts of its kind earned on the same account: their median, so that
 * one lucky post doesn't hide all others.
 */
function versusPool(row: SocialResultRow, rows: SocialResultRow[]): number | null {
  const others = rows.filter(
    other => other !== row && other.accountId === row.accountId && other.mediaKind === row.mediaKind,
  )
  for (const id of COMPARED) {
    const own = weekOf(row, id)
    const values = others.flatMap(other => weekOf(other, id) ?? []).sort((one, other) => one - other)
    if (own === null || values.length < LEAST) continue
    const middle = values.length / 2
    const median = (values[Math.ceil(middle) - 1]! + values[Math.floor(middle)]!) / 2
    return median > 0 ? own / median : null
  }
  return null
}

const weekOf = ({ readings }: SocialResultRow, id: string): number | null =>
  readings.find(({ ageDays }) => ageDays >= 7)?.metrics.find(metric => metric.id === id)?.value ?? null
