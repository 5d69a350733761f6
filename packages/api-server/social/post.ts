// A post is its proposal with what became of it on each account. Where it stands follows from the decision on the
// proposal, from its execution until the networks have it, and from them afterwards.
import { type PostIntent, publishPostAction } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import type { ActionRow } from '../decisions/action-row.ts'
import type { ExecutionRow } from '../decisions/execution.ts'
import { notFound } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import type { PostDestination, PostStatus, SocialPost } from './records.ts'

export type PostPayload = z.output<typeof publishPostAction.payload>

/** What became of a post on one account. */
export interface Delivery
  extends Pick<PostDestination, 'id' | 'accountId' | 'publishedAt' | 'postUrl' | 'error'> {
  status: Exclude<PostStatus, 'awaiting_approval' | 'partial'>
}

export interface PostRow {
  id: string
  workspace_id: string
  action_id: string
  revision: number
  deliveries: string
  /** The publishing service's own id, once it has the post. */
  network_post_id: string | null
  /** When that publishes it, where it told so. */
  due_at: string | null
  /** When the service is asked next; null while there is nothing to hear. */
  look_at: string | null
  /** When the last account had its answer. */
  ended_at: string | null
  created_at: string
}

export const deliveriesOf = (row: PostRow) => JSON.parse(row.deliveries) as Delivery[]

export const postsOf = (store: Store, workspaceId: string) =>
  store.all<PostRow>('SELECT * FROM social_posts WHERE workspace_id = ? ORDER BY rowid', workspaceId)

export function findPost(store: Store, workspaceId: string, id: string): PostRow {
  const row = store.get<PostRow>(
    'SELECT * FROM social_posts WHERE workspace_id = ? AND id = ?',
    workspaceId,
    id,
  )
  if (!row) throw notFound('post')
  return row
}

export const actionOfPost = (store: Store, row: PostRow) =>
  store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', row.action_id)!

/** The latest one: what failed may have been tried again. */
export const executionOfPost = (store: Store, row: PostRow) =>
  store.get<ExecutionRow>(
    'SELECT * FROM executions WHERE action_id = ? ORDER BY rowid DESC LIMIT 1',
    row.action_id,
  )

const OPEN: Delivery['status'][] = ['pending', 'submitting', 'scheduled', 'submitted', 'uncertain']
export const isOpen = ({ status }: Pick<Delivery, 'status'>) => OPEN.includes(status)
/** The network has more to tell, if only when it was published: founders who find it there don't say that. */
export const isFollowed = (delivery: Delivery) =>
  isOpen(delivery) || (delivery.status === 'published' && !delivery.publishedAt)
/** Certainly not published there, so that it may be tried again. */
export const isMissing = ({ status }: Pick<Delivery, 'status'>) => status === 'failed' || status === 'expired'

/** Notes what became of a post on its accounts. */
export function changeDeliveries(
  store: Store,
  touch: Touch,
  postId: string,
  change: (delivery: Delivery) => Partial<Delivery> | undefined,
) {
  const row = store.get<PostRow>('SELECT * FROM social_posts WHERE id = ?', postId)!
  const deliveries = deliveriesOf(row).map(delivery => ({ ...delivery, ...change(delivery) }))
  const next = JSON.stringify(deliveries)
  // Announced only then: whoever hears of it reads again.
  if (next === row.deliveries) return
  store.run(
    'UPDATE social_posts SET deliveries = ?, revision = revision + 1, ended_at = ? WHERE id = ?',
    next,
    deliveries.some(isOpen) ? null : (row.ended_at ?? store.now().toISOString()),
    postId,
  )
  touch({ workspaceId: row.workspace_id, entity: 'social', id: postId })
}

export const RETRY_MS = 24 * 60 * 60 * 1000

/** A long video takes its network minutes: whoever looks there earlier finds nothing yet. */
const PUBLISHING_MS = 5 * 60 * 1000

/** When the founder can tell what became of a post whose answer got lost: after its time. */
export function askAtOf(intent: PostIntent, execution: Pick<ExecutionRow, 'updated_at'>): string {
  const due = [execution.updated_at, dueAtOf(intent) ?? ''].sort().at(-1)!
  return new Date(Date.parse(due) + PUBLISHING_MS).toISOString()
}

export function postRecord(store: Store, row: PostRow): SocialPost {
  const action = actionOfPost(store, row)
  const execution = executionOfPost(store, row)
  const { intent, reason, labels } = JSON.parse(action.payload) as PostPayload
  const deliveries = deliveriesOf(row)
  const status = statusOf(action, execution, deliveries)
  // Another one says what a replaced post was to say.
  const isDropped = status === 'cancelled' && action.status !== 'Superseded'
  const hasFaults = ['failed', 'partial', 'uncertain', 'expired'].includes(status)
  return {
    id: row.id,
    missionId: action.mission_id,
    // A decision changes it too.
    revision: row.revision + (action.status === 'Pending' ? 0 : 1),
    status,
    reason,
    lastError: (hasFaults && action.result_summary) || null,
    createdAt: row.created_at,
    approvedAt: execution ? action.decided_at : null,
    cancelledAt: isDropped ? (row.ended_at ?? action.decided_at) : null,
    scheduledAt: row.due_at ?? dueAtOf(intent),
    retryableUntil:
      row.ended_at && status !== 'cancelled' && deliveries.some(isMissing)
        ? new Date(Date.parse(row.ended_at) + RETRY_MS).toISOString()
        : null,
    mediaKind: intent.media[0]?.kind ?? 'none',
    action: action.status === 'Pending' ? { id: action.id, hash: action.action_hash } : null,
    unconfirmedExecutionId:
      execution?.state === 'unconfirmed' && askAtOf(intent, execution) <= store.now().toISOString()
        ? execution.id
        : null,
    intent,
    destinations: deliveries.map(delivery => ({
      ...delivery,
      platform: intent.destinations.find(one => one.accountId === delivery.accountId)?.platform ?? '',
      label: labels[delivery.accountId] ?? delivery.accountId,
      // Until it is under way, an account waits for what the post waits for.
      status:
        delivery.status === 'pending' && ['awaiting_approval', 'cancelled'].includes(status)
          ? status
          : delivery.status,
    })),
  }
}

export const dueAtOf = ({ time }: PostIntent) => (time.kind === 'at' ? new Date(time.at).toISOString() : null)

/** Its time passed before the founder said yes: only a new post can go out. */
export function isTooLate(store: Store, intent: PostIntent): boolean {
  const dueAt = dueAtOf(intent)
  return dueAt !== null && dueAt <= store.now().toISOString()
}

const TOO_LATE = '; its time has passed, so it can’t be approved any more, only rejected and proposed anew'

/** For agents, beside what waits: until when a yes helps. Later it sends the founder to a post that can't go out. */
export function deadlineOf(
  store: Store,
  type: string,
  payload: object,
  clock: (at: string) => string,
): string {
  const { intent } = payload as PostPayload
  const dueAt = type === publishPostAction.type ? dueAtOf(intent) : null
  if (!dueAt) return ''
  return isTooLate(store, intent) ? TOO_LATE : `; it can only be approved before its time, ${clock(dueAt)}`
}

function statusOf(
  { status }: ActionRow,
  execution: ExecutionRow | undefined,
  deliveries: Delivery[],
): PostStatus {
  if (status === 'Pending') return 'awaiting_approval'
  if (!execution || status === 'Rejected') return 'cancelled'
  if (execution.state === 'queued' || execution.state === 'running') return 'submitting'
  const has = (...statuses: Delivery['status'][]) => deliveries.some(one => statuses.includes(one.status))
  if (has('uncertain')) return 'uncertain'
  if (has('submitted', 'submitting', 'pending')) return 'submitted'
  if (has('scheduled')) return 'scheduled'
  if (has('published')) return deliveries.every(one => one.status === 'published') ? 'published' : 'partial'
  if (has('failed')) return 'failed'
  return has('expired') ? 'expired' : 'cancelled'
}
