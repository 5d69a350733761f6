// What the posts of a programme earned, each reading with the version that it says something about.
import { runAdAction } from '@quorvane/operating-contracts'
import { ageInDays } from '../social/network-post.ts'
import type { Delivery, PostPayload } from '../social/post.ts'
import type { PostMetric } from '../social/records.ts'
import type { Store } from '../store/store.ts'
import type { ProgramSnapshot } from './records.ts'

const MOST = 500

interface ReadingRow {
  version_id: string
  post_id: string
  account_id: string
  day: number
  captured_at: string
  metrics: string
  deliveries: string
  payload: string
  boosted: 0 | 1
}

export interface ProgramReading extends Omit<ProgramSnapshot, 'metrics'> {
  postId: string
  ageDays: number
  metrics: PostMetric[]
}

/**
 * A post belongs to a programme by the film that it carries, whoever wrote it. An ad brings people that the post alone
 * would not have: from then on its numbers are no longer organic.
 */
export function readingsOf(
  store: Store,
  programId: string,
): { readings: ProgramReading[]; truncated: boolean } {
  const rows = store.all<ReadingRow>(
    `SELECT s.version_id, r.*, p.deliveries, a.payload, EXISTS (
       SELECT 1 FROM actions ad WHERE ad.workspace_id = p.workspace_id AND ad.type = '${runAdAction.type}'
         AND ad.status IN ('Approved', 'Executed') AND ad.decided_at <= r.captured_at
         AND json_extract(ad.payload, '$.intent.postId') = p.id
         AND json_extract(ad.payload, '$.intent.accountId') = r.account_id) AS boosted
     FROM social_posts p JOIN actions a ON a.id = p.action_id JOIN post_readings r ON r.post_id = p.id
       JOIN program_slots s ON s.run_id = (
         SELECT c.run_id FROM json_each(a.payload, '$.intent.media') m
           JOIN creative_renders c ON c.media_id = json_extract(m.value, '$.mediaId')
           JOIN program_slots own ON own.run_id = c.run_id AND own.program_id = ? LIMIT 1)
     WHERE p.workspace_id = (SELECT workspace_id FROM content_programs WHERE id = ?)
     ORDER BY r.captured_at DESC, r.rowid DESC LIMIT ${MOST + 1}`,
    programId,
    programId,
  )
  return { readings: rows.slice(0, MOST).map(readingOf), truncated: rows.length > MOST }
}

function readingOf(row: ReadingRow): ProgramReading {
  const { intent, labels } = JSON.parse(row.payload) as PostPayload
  const delivery = (JSON.parse(row.deliveries) as Delivery[]).find(one => one.accountId === row.account_id)
  const metrics = JSON.parse(row.metrics) as PostMetric[]
  return {
    id: `${row.post_id}/${row.account_id}/${row.day}`,
    postId: row.post_id,
    programVersionId: row.version_id,
    platform: intent.destinations.find(one => one.accountId === row.account_id)?.platform ?? '',
    accountId: row.account_id,
    accountLabel: labels[row.account_id] ?? row.account_id,
    capturedAt: row.captured_at,
    ageDays: delivery?.publishedAt ? ageInDays(delivery.publishedAt, row.captured_at) : row.day,
    status: metrics.length ? 'available' : 'unavailable',
    population: row.boosted ? 'boosted' : 'organic',
    metrics,
    unavailableReason: metrics.length ? null : 'The network gave no numbers.',
  }
}

/** What a lesson about a version may rest on. */
export const isEvidence = (versionId: string) => (reading: ProgramSnapshot | ProgramReading) =>
  reading.programVersionId === versionId && reading.status === 'available' && reading.population === 'organic'
