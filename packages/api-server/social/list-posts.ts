import type { PostIntent } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { filmSince, latestFilms, shownPost, withFilm } from './film-posts.ts'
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
    const latest = isCancelled(post) && latestOf.get(post.intent.media[0]?.mediaId ?? '')
    return latest ? { ...post, intent: withFilm(store, post.intent, latest) } : post
  })
}

export const getSocialPost = inWorkspace
  .input(z.object({ postId: idOf('social_posts') }))
  .query(({ ctx: { store, workspace }, input }): SocialPost & { corrected?: PostIntent } => {
    const row = findPost(store, workspace.id, input.postId)
    const post = shownPost(store, row)
    const film = filmSince(store, row, post.intent)
    return { ...post, ...(film && { corrected: withFilm(store, post.intent, film) }) }
  })
