import { z } from 'zod'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { type PostRow, postRecord } from './post.ts'
import type { PostStatus, SocialPost } from './records.ts'

const GONE: PostStatus[] = ['failed', 'expired', 'cancelled']

/**
 * Where a film is posted, or a post of it waits, whoever wrote that: each post with the accounts on which it stands or may yet
 * stand. All cuts of one production are one film.
 */
export const postsOfFilm = (store: Store, workspaceId: string, mediaId: string | null = null): SocialPost[] =>
  store
    .all<PostRow>(
      `SELECT p.* FROM social_posts p JOIN actions a ON a.id = p.action_id
       WHERE p.workspace_id = ? AND EXISTS (SELECT 1 FROM json_each(a.payload, '$.intent.media') m
         WHERE m.value ->> 'kind' = 'video' AND m.value ->> 'mediaId' IN (
           SELECT ? UNION SELECT other.media_id FROM creative_renders cut
             JOIN creative_renders other ON other.run_id = cut.run_id WHERE cut.media_id = ?))
       ORDER BY p.rowid`,
      workspaceId,
      mediaId,
      mediaId,
    )
    .map(row => postRecord(store, row))
    .map(post => ({
      ...post,
      destinations: post.destinations.filter(({ status }) => !GONE.includes(status)),
    }))
    .filter(({ destinations }) => destinations.length)

export const listFilmPosts = inWorkspace
  .input(z.object({ mediaId: idOf('media') }))
  .query(({ ctx: { store, workspace }, input }) => postsOfFilm(store, workspace.id, input.mediaId))
