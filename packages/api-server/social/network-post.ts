// What the networks tell of a post, in its own record.
import { DAY_MS, platformNames } from '@quorvane/operating-contracts'
import type { NetworkPost } from '../integrations/zernio/posts.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store, Touch } from '../store/store.ts'
import {
  changeDeliveries,
  type Delivery,
  deliveriesOf,
  dueAtOf,
  isFollowed,
  isOpen,
  type PostPayload,
  type PostRow,
} from './post.ts'

/** On these days after it was published, the numbers of a post are read. */
export const READING_DAYS = [1, 7] as const

const SOON_DUE_MS = 5 * 60_000

/** Brings a post in line with its networks, and says when to ask them next. */
export function noteNetworkPost(
  store: Store,
  touch: Touch,
  { id }: Pick<PostRow, 'id'>,
  { intent }: Pick<PostPayload, 'intent'>,
  found: NetworkPost,
) {
  // What goes out at once is given a time just ahead, too.
  const movedTo = found.dueAt && found.dueAt > fromNow(store, SOON_DUE_MS) ? found.dueAt : null
  const dueAt = movedTo ?? dueAtOf(intent)
  const isAhead = dueAt !== null && dueAt > store.now().toISOString()
  changeDeliveries(store, touch, id, delivery => {
    const there = found.destinations.find(one => one.accountId === delivery.accountId)
    // Cancelled while the networks were being asked.
    if (delivery.status === 'cancelled') return undefined
    if (!there) return undefined
    // A network that has the post keeps it, whatever else is told later.
    if (delivery.status === 'published')
      return {
        postUrl: delivery.postUrl ?? there.postUrl,
        publishedAt:
          delivery.publishedAt ?? there.publishedAt ?? (isOpen(there) ? null : store.now().toISOString()),
      }
    const status = there.status === 'scheduled' && !isAhead ? 'submitted' : there.status
    const { publishedAt, postUrl, error } = there
    const isPublished = status === 'published'
    // While it is being published again, networks still tell why the try before failed.
    const hasFault = !isPublished && !isOpen(there)
    return {
      status,
      publishedAt: isPublished ? (publishedAt ?? store.now().toISOString()) : null,
      postUrl,
      error: hasFault ? error : null,
    }
  })
  const row = store.get<PostRow>('SELECT * FROM social_posts WHERE id = ?', id)!
  if (movedTo && movedTo !== row.due_at) touch({ workspaceId: row.workspace_id, entity: 'social', id })
  store.run(
    'UPDATE social_posts SET network_post_id = ?, due_at = ifnull(?, due_at), look_at = ? WHERE id = ?',
    found.id,
    movedTo,
    nextLook(store, row, isAhead ? dueAt : null),
    id,
  )
}

const SOON_MS = 10_000
const LONG_MS = 15 * 60_000

/** Publishing takes seconds, a long video minutes. Afterwards only the days of its readings count. */
function nextLook(store: Store, row: PostRow, dueAt: string | null): string | null {
  const deliveries = deliveriesOf(row)
  if (dueAt) return dueAt
  if (deliveries.some(isFollowed)) {
    const isSlow = store.now().getTime() - Date.parse(row.created_at) > LONG_MS && row.look_at !== null
    return fromNow(store, isSlow ? 3 * SOON_MS : SOON_MS)
  }
  // It may have gone out days ago, while the computer slept.
  return nextReading(deliveries, '')
}

/** The first reading after an instant: each account counts its days from its own publication. */
export function nextReading(deliveries: Delivery[], after: string): string | null {
  const days = deliveries.flatMap(({ publishedAt }) =>
    publishedAt
      ? READING_DAYS.map(day => new Date(Date.parse(publishedAt) + day * DAY_MS).toISOString())
      : [],
  )
  return days.sort().find(day => day > after) ?? null
}

export const ageInDays = (publishedAt: string, at: string) =>
  (Date.parse(at) - Date.parse(publishedAt)) / DAY_MS

/** What became of a post that no network is still busy with. */
export function summaryOf({ intent }: Pick<PostPayload, 'intent'>, deliveries: Delivery[]) {
  const on = (...statuses: Delivery['status'][]) =>
    platformNames(
      intent.destinations.filter(({ accountId }) =>
        deliveries.some(one => one.accountId === accountId && statuses.includes(one.status)),
      ),
    )
  const [published, missing, uncertain] = [on('published'), on('failed', 'expired'), on('uncertain')]
  const summary = [
    published && `Published on ${published}.`,
    missing && `Not published on ${missing}.`,
    uncertain && `No answer came from ${uncertain}. Look there, then say in the post what you found.`,
  ]
  return { hasFailed: Boolean(missing), summary: summary.filter(Boolean).join(' ') }
}
