// What the numbers of a post say, for whoever shows them.
import type { PostReading, SocialResultRow } from '@quorvane/api-server'
import { grouped } from '../../../lib/counted.ts'

const METRIC_LABELS = {
  views: 'Views',
  impressions: 'Impressions',
  reach: 'Reach',
  likes: 'Likes',
  comments: 'Comments',
  shares: 'Shares',
  saves: 'Saves',
  clicks: 'Clicks',
}

export interface ResultRow extends SocialResultRow {
  /** The earliest reading of its first week. */
  dayOne: PostReading | null
  /** The earliest one from then on. */
  daySeven: PostReading | null
}

export const resultRows = (rows: readonly SocialResultRow[]): ResultRow[] =>
  rows.map(row => {
    const readings = row.readings.toSorted((one, other) => one.ageDays - other.ageDays)
    return {
      ...row,
      dayOne: readings.find(({ ageDays }) => ageDays < 7) ?? null,
      daySeven: readings.find(({ ageDays }) => ageDays >= 7) ?? null,
    }
  })

/** None without a reading; empty where the network gave no number. */
export function metricLine(
  reading: Pick<PostReading, 'status' | 'metrics'> | null,
): { label: string; value: string }[] | null {
  if (!reading) return null
  if (reading.status !== 'available') return []
  return Object.entries(METRIC_LABELS).flatMap(([id, label]) => {
    const metric = reading.metrics.find(one => one.id === id)
    return metric?.status === 'available' && metric.value !== null
      ? [{ label, value: grouped(metric.value) }]
      : []
  })
}

/** "1.3× pool" */
export const poolChip = (versusPool: number | null): string | null =>
  versusPool === null
    ? null
    : `${(Math.round(Number((versusPool * 10).toPrecision(15))) / 10).toFixed(1)}× pool`

/** Only what did better than its like is worth money. */
export const isWorthBoosting = ({ versusPool }: Pick<SocialResultRow, 'versusPool'>) => (versusPool ?? 0) > 1

export const boostPath = ({ postId, accountId }: Pick<SocialResultRow, 'postId' | 'accountId'>) =>
  `/growth/ads/new?${new URLSearchParams({ post: postId, account: accountId })}`
