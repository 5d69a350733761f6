// What was written for a film keeps its words and its time when the film is corrected.
import { publishPostAction } from '@quorvane/operating-contracts'
import type { ActionRow } from '../decisions/action-row.ts'
import { restate } from '../decisions/propose.ts'
import { notify } from '../notifications/notify.ts'
import { type PostRow, postRecord } from '../social/post.ts'
import type { Store, Touch } from '../store/store.ts'
import { type Post, postOfSlot, postsOfFilm } from './posts-of-film.ts'
import type { Slot } from './slot.ts'

type Film = { mediaId: string; title: string }

const payloadOf = ({ payload }: ActionRow) => publishPostAction.payload.parse(JSON.parse(payload))

/** False where the programme has yet to post the corrected film. */
export function followCorrection(store: Store, touch: Touch, slot: Slot, film: Film): boolean {
  if (!slot.film_id || slot.film_id === film.mediaId) return false
  // Once approved it is the film's post for good, however often that is corrected.
  const taken = postOfSlot(store, slot) ?? postsOfFilm(store, slot.workspace_id, slot.film_id)[0]
  if (!taken) return false
  /** The programme words its own post anew. */
  const isProgrammes =
    taken.post_id === slot.post_id && taken.status === 'Pending' && payloadOf(taken).reason !== null
  if (isProgrammes) return false
  settleSlot(store, touch, slot, film, { postId: taken.post_id })
  return true
}

/** What the slot has of this film: its post, or why only the founder can write that. Theirs of the earlier one follow. */
export function settleSlot(
  store: Store,
  touch: Touch,
  slot: Slot,
  film: Film,
  { postId = null, refusal = null }: { postId?: string | null; refusal?: string | null },
) {
  const { workspace_id: workspaceId, film_id: earlier } = slot
  if (earlier && earlier !== film.mediaId) followFilm(store, touch, workspaceId, earlier, film)
  store.run(
    'UPDATE program_slots SET post_id = ?, refusal = ?, film_id = ? WHERE run_id = ?',
    postId,
    refusal,
    film.mediaId,
    slot.run_id,
  )
  // Also a cancelled post shows the film as it was corrected.
  if (earlier && earlier !== film.mediaId) touch({ workspaceId, entity: 'social' })
}

/** Whoever wrote them: posts that wait for the founder show the new film, and of those approved they are told. */
export function followFilm(store: Store, touch: Touch, workspaceId: string, earlier: string, film: Film) {
  for (const post of postsOfFilm(store, workspaceId, earlier))
    if (post.status === 'Pending') bringIn(store, touch, post, earlier, film)
    else warn(store, touch, post, film)
}

function bringIn(store: Store, touch: Touch, post: Post, earlier: string, { mediaId }: Film) {
  const { intent, ...payload } = payloadOf(post)
  const media = intent.media.map(one => (one.mediaId === earlier ? { ...one, mediaId } : one))
  restate(store, touch, post, { ...payload, intent: { ...intent, media } })
  touch({ workspaceId: post.workspace_id, entity: 'social', id: post.post_id })
}

/** What was approved goes out exactly so, unless the founder takes it back in time. */
function warn(store: Store, touch: Touch, { workspace_id: workspaceId, post_id }: Post, { title }: Film) {
  const row = store.get<PostRow>('SELECT * FROM social_posts WHERE id = ?', post_id)!
  if (postRecord(store, row).status !== 'scheduled') return
  notify(store, touch, workspaceId, {
    kind: 'media_finished',
    title: `Goes out with the earlier film: ${title}`,
    body: 'The film was corrected after you approved this post. To post the new film, cancel this post and write another one with it.',
    route: `/growth/posts/${post_id}`,
  })
}
