import { type PostIntent, publishPostAction } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { correctedCuts, type RenderRow } from '../productions/renders.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { actionOfPost, deliveriesOf, dueAtOf, isMissing, type PostRow, postRecord } from './post.ts'
import type { PostStatus, SocialPost } from './records.ts'

const GONE: PostStatus[] = ['failed', 'expired', 'cancelled']

/**
 * Where a film is posted, or a post of it waits, whoever wrote that: each post with the accounts on which it stands or may yet
 * stand. All cuts of one production are one film. A post shows pictures, or one film alone.
 */
export const postsOfFilm = (store: Store, workspaceId: string, mediaId: string | null = null): SocialPost[] =>
  store
    .all<PostRow>(
      // In this order, SQLite finds them by the index of the films.
      `SELECT p.* FROM actions a JOIN social_posts p ON p.action_id = a.id
       WHERE a.workspace_id = ? AND a.type = '${publishPostAction.type}' AND a.payload ->> '$.intent.media[0].kind' = 'video'
         AND a.payload ->> '$.intent.media[0].mediaId' IN (
           SELECT other.media_id FROM creative_renders cut JOIN creative_renders other ON other.run_id = cut.run_id
             WHERE cut.media_id = ? UNION SELECT ?)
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

/**
 * Whether a later post brought its film to an account that this one missed. What was approved before, or has yet to come, is
 * for another day.
 */
export function isPostedSince(store: Store, row: PostRow, { media }: PostIntent): boolean {
  const now = store.now().toISOString()
  const postedSince = postsOfFilm(store, row.workspace_id, media[0]?.mediaId)
    .filter(one => one.approvedAt! > row.ended_at!)
    .filter(({ intent }) => (dueAtOf(intent) ?? now) <= now)
    .flatMap(({ destinations }) => destinations.map(({ accountId }) => accountId))
  return deliveriesOf(row).some(one => isMissing(one) && postedSince.includes(one.accountId))
}

/** As founders and agents read it: nobody is sent to try again what would be refused since its film is there. */
export function shownPost(store: Store, row: PostRow): SocialPost {
  const post = postRecord(store, row)
  const isOffered = post.retryableUntil && post.retryableUntil > store.now().toISOString()
  return isOffered && isPostedSince(store, row, post.intent) ? { ...post, retryableUntil: null } : post
}

/** Which of these films were corrected since, or gave way to another cut in their series, each with what took its place. */
export function latestFilms(store: Store, workspaceId: string, films: string[]): Map<string, string> {
  const inSeries = store.all<{ mediaId: string; latest: string }>(
    `SELECT c.media_id AS mediaId, s.film_id AS latest FROM creative_renders c JOIN program_slots s ON s.run_id = c.run_id
     WHERE c.workspace_id = ? AND c.media_id IN (SELECT value FROM json_each(?)) AND c.media_id <> s.film_id`,
    workspaceId,
    JSON.stringify(films),
  )
  return new Map([
    ...correctedCuts(store, workspaceId, films),
    ...inSeries.map(({ mediaId, latest }) => [mediaId, latest] as const),
  ])
}

/**
 * The film that took the place of a post's own since that was approved. Whoever approved the earlier one when the other
 * was there wanted it so, unless they chose an older cut since.
 */
export function filmSince(store: Store, row: PostRow, { media }: PostIntent): string | undefined {
  const { decided_at: approvedAt } = actionOfPost(store, row)
  const film = media[0]?.mediaId
  // One that waits follows its film by itself.
  if (!approvedAt || !film) return undefined
  const latest = latestFilms(store, row.workspace_id, [film]).get(film)
  const isSince =
    latest &&
    store.get(
      `SELECT 1 FROM media WHERE id = ? AND created_at NOT BETWEEN (SELECT created_at FROM media WHERE id = ?) AND ?`,
      latest,
      film,
      approvedAt,
    )
  return isSince ? latest : undefined
}

/** A film's post as it is with another cut of it. The words that came with the earlier one went with that alone. */
export function withFilm(store: Store, intent: PostIntent, mediaId: string): PostIntent {
  const [film] = intent.media
  const wordsOf = (cut: string) =>
    store.get<RenderRow>('SELECT * FROM creative_renders WHERE media_id = ?', cut)?.post_text
  const [before, after] = [wordsOf(film!.mediaId), wordsOf(mediaId)]
  const reworded = <Words extends string | null>(words: Words) =>
    before && after && words === before ? after : words
  return {
    ...intent,
    text: reworded(intent.text),
    media: [{ ...film!, mediaId }],
    destinations: intent.destinations.map(one => ({ ...one, caption: reworded(one.caption) })),
  }
}

export const listFilmPosts = inWorkspace
  .input(z.object({ mediaId: idOf('media') }))
  .query(({ ctx: { store, workspace }, input }) => postsOfFilm(store, workspace.id, input.mediaId))
