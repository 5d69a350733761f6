// What was written for a film keeps its words and its time when the film is corrected.
import { publishPostAction } from '@quorvane/operating-contracts'
import { replace, restate } from '../decisions/propose.ts'
import { waitingOf } from '../decisions/waiting.ts'
import { notify } from '../notifications/notify.ts'
import { postsOfFilm, withFilm } from '../social/film-posts.ts'
import type { Store, Touch } from '../store/store.ts'
import type { Slot } from './slot.ts'

interface Film {
  mediaId: string
  title: string
}

/** This cut is the film from now on. True where that has its post: one that the founder approved or wrote is it for good. */
export function changeFilm(store: Store, touch: Touch, slot: Slot, film: Film): boolean {
  const { workspace_id: workspaceId, run_id: runId, film_id: earlier } = slot
  // The programme words its own post anew.
  takeBack(store, touch, workspaceId, slot.post_id)
  if (earlier) followFilm(store, touch, workspaceId, earlier, film)
  const stays = postsOfFilm(store, workspaceId, film.mediaId).some(({ id }) => id === slot.post_id)
  store.run(
    'UPDATE program_slots SET film_id = ?, post_id = ?, refusal = NULL WHERE run_id = ?',
    film.mediaId,
    stays ? slot.post_id : null,
    runId,
  )
  // Also a cancelled post shows the film as it was corrected.
  touch({ workspaceId, entity: 'social' })
  return stays
}

/** Where a programme proposed this post, and nobody has decided on it; false otherwise. */
export function takeBack(
  store: Store,
  touch: Touch,
  workspaceId: string,
  postId: string | null,
  why = 'Another post of this film took its place.',
): boolean {
  const own = waitingOf(store, workspaceId, publishPostAction).filter(
    ({ payload }) => payload.postId === postId && payload.reason !== null,
  )
  if (!own.length || !store.run('UPDATE program_slots SET post_id = NULL WHERE post_id = ?', postId))
    return false
  replace(store, touch, workspaceId, own, why)
  return true
}

/** Whoever wrote them: posts that wait for the founder show the new film, and of those approved they are told. */
export function followFilm(store: Store, touch: Touch, workspaceId: string, earlier: string, film: Film) {
  const { mediaId, title } = film
  for (const action of waitingOf(store, workspaceId, publishPostAction)) {
    const { intent } = action.payload
    if (!intent.media.some(one => one.mediaId === earlier)) continue
    restate(store, touch, action, { ...action.payload, intent: withFilm(store, intent, mediaId) })
  }
  // What was approved goes out exactly so, unless the founder takes it back in time.
  for (const { id, status, intent } of postsOfFilm(store, workspaceId, earlier))
    if (status === 'scheduled' && intent.media.some(one => one.mediaId === earlier))
      notify(store, touch, workspaceId, {
        kind: 'media_finished',
        title: `Goes out with the earlier film: ${title}`,
        body: 'The film was corrected after you approved this post. To post the new film, cancel this post and write another one with it.',
        route: `/growth/posts/${id}`,
      })
}
