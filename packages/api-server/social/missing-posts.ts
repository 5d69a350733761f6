import { actionTitle } from '@quorvane/operating-contracts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { shownPost } from './film-posts.ts'
import { actionOfPost, type PostRow, RETRY_MS } from './post.ts'

/** Posts that an account lacks, while the founder can publish them again. Of an open initiative’s, its agent hears. */
export const missingPosts = (store: Store, workspaceId: string, clock: (at: string) => string): string[] =>
  store
    .all<PostRow>(
      `SELECT p.* FROM social_posts p JOIN actions a ON a.id = p.action_id
         LEFT JOIN conversations c ON c.id = a.mission_id
       WHERE p.workspace_id = ? AND p.ended_at > ? AND (c.id IS NULL OR c.stage = 'Resolved') ORDER BY p.ended_at`,
      workspaceId,
      fromNow(store, -RETRY_MS),
    )
    .flatMap(row => {
      const { id, intent, lastError, retryableUntil } = shownPost(store, row)
      const { type, payload } = actionOfPost(store, row)
      return retryableUntil
        ? `[${actionTitle(type, JSON.parse(payload), null)}](/growth/posts/${id}), “${intent.text.slice(0, 100)}”: ${lastError} Retry is there until ${clock(retryableUntil)}`
        : []
    })
