// Who else posts a film of a series: the founder may have written for it, too.
import { DAY_MS } from '@quorvane/operating-contracts'
import type { ActionRow } from '../decisions/action-row.ts'
import { deliveriesOf, findPost, isOpen, type PostPayload } from '../social/post.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import type { Slot } from './slot.ts'

export type Post = ActionRow & { post_id: string }

/** Those that gave way to another one, were turned down, or that every network refused post nothing any more. */
const POSTS = `SELECT a.*, p.id AS post_id FROM social_posts p JOIN actions a ON a.id = p.action_id
  WHERE a.status NOT IN ('Superseded', 'Rejected') AND (a.status <> 'Failed' OR EXISTS (
    SELECT 1 FROM json_each(p.deliveries) WHERE value ->> '$.status' NOT IN ('failed', 'expired', 'cancelled')))`

export const postOfSlot = (store: Store, { post_id }: Slot) =>
  store.get<Post>(`${POSTS} AND p.id = ?`, post_id)

export const postsOfFilm = (store: Store, workspaceId: string, mediaId: string) =>
  store.all<Post>(
    `${POSTS} AND p.workspace_id = ?
       AND EXISTS (SELECT 1 FROM json_each(a.payload, '$.intent.media') m WHERE m.value ->> 'mediaId' = ?)
     ORDER BY p.rowid`,
    workspaceId,
    mediaId,
  )

/** Films of the last week whose post only the founder can write, as with TikTok’s consent, and hasn't yet. */
export const filmsToPost = (store: Store, workspaceId: string) =>
  store
    .all<Slot & { title: string }>(
      `SELECT s.*, r.brief ->> '$.title' AS title FROM program_slots s JOIN creative_runs r ON r.id = s.run_id
       WHERE s.workspace_id = ? AND s.refusal IS NOT NULL AND s.film_id IS NOT NULL AND r.updated_at > ?
       ORDER BY s.rowid DESC`,
      workspaceId,
      fromNow(store, -7 * DAY_MS),
    )
    .filter(({ film_id: filmId }) => !postsOfFilm(store, workspaceId, filmId!).length)

/** Once approved without a time of its own, it is out within minutes. */
const goesOutNow = ({ status, payload }: Post) =>
  status !== 'Pending' && (JSON.parse(payload) as PostPayload).intent.time.kind === 'on_approval'

/** Another post than the slot's, once the film is or goes to all these accounts without that. */
export function postedAlready(
  store: Store,
  { workspace_id: workspaceId, post_id }: Slot,
  mediaId: string,
  accounts: readonly { accountId: string }[],
): string | undefined {
  const others = postsOfFilm(store, workspaceId, mediaId).filter(post => post.post_id !== post_id)
  const there = others.flatMap(post =>
    deliveriesOf(findPost(store, workspaceId, post.post_id))
      .filter(delivery => delivery.status === 'published' || (isOpen(delivery) && goesOutNow(post)))
      .map(({ accountId }) => ({ accountId, postId: post.post_id })),
  )
  return accounts.every(({ accountId }) => there.some(one => one.accountId === accountId))
    ? there[0]?.postId
    : undefined
}
