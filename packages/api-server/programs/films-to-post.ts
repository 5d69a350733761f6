import { DAY_MS } from '@quorvane/operating-contracts'
import { postsOfFilm } from '../social/film-posts.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import type { Slot } from './slot.ts'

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
