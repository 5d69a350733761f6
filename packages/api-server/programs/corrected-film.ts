// What the founder wrote for a film of a series keeps its words and its time when the film is corrected.
import { publishPostAction } from '@quorvane/operating-contracts'
import type { ActionRow } from '../decisions/action-row.ts'
import { restate } from '../decisions/propose.ts'
import { notify } from '../notifications/notify.ts'
import { type PostRow, postRecord } from '../social/post.ts'
import type { Store, Touch } from '../store/store.ts'
import type { Slot } from './slot.ts'

type Post = ActionRow & { post_id: string }

/** Those that gave way to another one, or were turned down, post nothing any more. */
export const postsOfFilm = (store: Store, workspaceId: string, mediaId: string) =>
  store.all<Post>(
    `SELECT a.*, p.id AS post_id FROM social_posts p JOIN actions a ON a.id = p.action_id
     WHERE p.workspace_id = ? AND a.status NOT IN ('Superseded', 'Rejected')
       AND EXISTS (SELECT 1 FROM json_each(a.payload, '$.intent.media') m WHERE m.value ->> 'mediaId' = ?)
     ORDER BY p.rowid`,
    workspaceId,
    mediaId,
  )

const payloadOf = ({ payload }: ActionRow) => publishPostAction.payload.parse(JSON.parse(payload))

/** Brings posts of the earlier film in line with the corrected one. False where the programme has yet to post it. */
export function followCorrection(
  store: Store,
  touch: Touch,
  slot: Slot,
  film: { mediaId: string; title: string },
): boolean {
  const { workspace_id: workspaceId, film_id: earlier } = slot
  if (!earlier || earlier === film.mediaId) return false
  const posts = postsOfFilm(store, workspaceId, earlier)
  /** The programme words its own post anew. */
  const isProgrammes = (post: Post) =>
    post.post_id === slot.post_id && post.status === 'Pending' && payloadOf(post).reason !== null
  for (const post of posts) {
    if (post.status !== 'Pending') warn(store, touch, post, film.title)
    else if (!isProgrammes(post)) {
      const { intent, ...payload } = payloadOf(post)
      const media = intent.media.map(one =>
        one.mediaId === earlier ? { ...one, mediaId: film.mediaId } : one,
      )
      restate(store, touch, post, { ...payload, intent: { ...intent, media } })
      touch({ workspaceId, entity: 'social', id: post.post_id })
    }
  }
  const taken = posts.find(({ post_id }) => post_id === slot.post_id) ?? posts[0]
  if (!taken || isProgrammes(taken)) return false
  store.run(
    'UPDATE program_slots SET post_id = ?, refusal = NULL, film_id = ? WHERE run_id = ?',
    taken.post_id,
    film.mediaId,
    slot.run_id,
  )
  return true
}

/** What was approved goes out exactly so, unless the founder takes it back in time. */
function warn(store: Store, touch: Touch, { workspace_id: workspaceId, post_id }: Post, title: string) {
  const row = store.get<PostRow>('SELECT * FROM social_posts WHERE id = ?', post_id)!
  if (postRecord(store, row).status !== 'scheduled') return
  notify(store, touch, workspaceId, {
    kind: 'media_finished',
    title: `Goes out with the earlier film: ${title}`,
    body: 'The film was corrected after you approved this post. To post the new one, cancel this post and write it anew.',
    route: `/growth/posts/${post_id}`,
  })
}
