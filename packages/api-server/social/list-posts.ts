import { z } from 'zod'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { findPost, postRecord, postsOf } from './post.ts'
import type { SocialPost } from './records.ts'

/** With the founder's time zone, in which the calendar counts its days. */
export const listSocialPosts = inWorkspace.query(
  ({ ctx: { store, workspace, account } }): { posts: SocialPost[]; timezone: string | null } => ({
    posts: postsOf(store, workspace.id).map(row => postRecord(store, row)),
    timezone: account.timezone,
  }),
)

export const getSocialPost = inWorkspace
  .input(z.object({ postId: idOf('social_posts') }))
  .query(({ ctx: { store, workspace }, input }) =>
    postRecord(store, findPost(store, workspace.id, input.postId)),
  )
