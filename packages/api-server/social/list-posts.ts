import { z } from 'zod'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { filmSince, latestFilms, shownPost } from './film-posts.ts'
import { findPost, postsOf } from './post.ts'
import type { SocialPost } from './records.ts'

/** With the founder's time zone, in which the calendar counts its days. */
export const listSocialPosts = inWorkspace.query(
  ({ ctx: { store, workspace, account } }): { posts: SocialPost[]; timezone: string | null } => ({
    posts: withLatestFilms(
      store,
      workspace.id,
      postsOf(store, workspace.id).map(row => shownPost(store, row)),
    ),
    timezone: account.timezone,
  }),
)

/** Here a cancelled post only stands to begin a new one with, and that shows its film as it was corrected since. */
function withLatestFilms(store: Store, workspaceId: string, posts: SocialPost[]): SocialPost[] {
  const isCancelled = ({ status }: SocialPost) => status === 'cancelled'
  const films = posts.filter(isCancelled).flatMap(({ intent }) => intent.media.map(({ mediaId }) => mediaId))
  const latestOf = latestFilms(store, workspaceId, films)
  return posts.map(post => {
    if (!isCancelled(post)) return post
    const media = post.intent.media.map(one => ({
      ...one,
      mediaId: latestOf.get(one.mediaId) ?? one.mediaId,
    }))
    return { ...post, intent: { ...post.intent, media } }
  })
}

export const getSocialPost = inWorkspace
  .input(z.object({ postId: idOf('social_posts') }))
  .query(({ ctx: { store, workspace }, input }): SocialPost & { filmSince?: string } => {
    const row = findPost(store, workspace.id, input.postId)
    const post = shownPost(store, row)
    const film = filmSince(store, row, post.intent)
    return { ...post, ...(film && { filmSince: film }) }
  })
