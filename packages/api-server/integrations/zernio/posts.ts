import { addDays, type PostSettings } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { NoAnswer, noAnswerFrom } from '../outside/ask.ts'
import { readPages } from '../outside/read-pages.ts'
import { plainText } from '../plain-text.ts'
import { orGone } from './accounts.ts'
import { changeZernio, readZernio, type Sent, type ZernioAccess } from './ask-zernio.ts'
import { idOfRecord, ourPlatform, theirKnownPlatform } from './words.ts'

export interface PostOrder {
  text: string
  media: { kind: 'image' | 'video'; url: string }[]
  /** `caption` is what this account will say. */
  destinations: { accountId: string; platform: string; caption: string; settings: PostSettings }[]
}

export type NetworkPostStatus = 'scheduled' | 'submitted' | 'published' | 'failed' | 'cancelled'

/** A post as it stands on its networks. */
export interface NetworkPost {
  id: string
  /** Our own id of it. */
  reference: string | null
  /** When it goes out: whoever works there may have chosen another time. */
  dueAt: string | null
  destinations: {
    accountId: string
    status: NetworkPostStatus
    publishedAt: string | null
    postUrl: string | null
    error: string | null
  }[]
}

const REFERENCE = 'quorvanePost'

const STATUS: Record<string, NetworkPostStatus> = {
  pending: 'scheduled',
  published: 'published',
  failed: 'failed',
  cancelled: 'cancelled',
}

const postSchema = z
  .object({
    _id: z.string().min(1),
    metadata: z.record(z.string(), z.unknown()).nullish(),
    scheduledFor: z.string().nullish(),
    platforms: z.array(
      z.object({
        accountId: z.union([z.string(), z.object({ _id: z.string() })]).nullish(),
        status: z.string().nullish(),
        publishedAt: z.string().nullish(),
        platformPostUrl: z.string().nullish(),
        errorMessage: z.string().nullish(),
      }),
    ),
  })
  .transform(({ _id, metadata, scheduledFor, platforms }): NetworkPost => {
    const reference = metadata?.[REFERENCE]
    return {
      id: _id,
      reference: typeof reference === 'string' ? reference : null,
      dueAt: Date.parse(scheduledFor ?? '') ? new Date(scheduledFor!).toISOString() : null,
      destinations: platforms.map(one => ({
        accountId: idOfRecord(one.accountId),
        status: STATUS[one.status ?? ''] ?? 'submitted',
        publishedAt: one.publishedAt ?? null,
        postUrl: /^https?:/.test(one.platformPostUrl ?? '') ? one.platformPostUrl! : null,
        error: one.errorMessage ? plainText(one.errorMessage, 500) : null,
      })),
    }
  })
const withPost = z.object({ post: postSchema })

/** What the networks would object to, without publishing anything. */
export const checkPost = (
  access: ZernioAccess,
  order: PostOrder,
): Promise<{ platform: string; message: string }[]> =>
  readZernio(
    access,
    (zernio, attempt) => zernio.validate.validatePost({ ...attempt, body: bodyOf(order) }),
    answer =>
      ('errors' in answer ? (answer.errors ?? []) : []).map(({ platform, error }) => ({
        platform: ourPlatform(platform),
        message: plainText(error || 'The network would refuse this post.', 300),
      })),
  )

/** The service knows a repeated request for five minutes: all attempts must fit into them. */
const HAND_OVER_MS = 60_000

/**
 * Hands a post over, to be published at `at`: a time just ahead is answered at once, where publishing within the
 * request could take minutes.
 */
export async function handOverPost(
  access: ZernioAccess,
  order: PostOrder,
  { reference, at }: { reference: string; at: string },
): Promise<Sent<{ post: NetworkPost }>> {
  let existing: string | null = null
  const sent = await changeZernio(
    access,
    { isKeyed: true, ms: HAND_OVER_MS },
    async (zernio, attempt) => {
      try {
        return await zernio.posts.createPost({
          ...attempt,
          headers: { 'x-request-id': reference },
          body: { ...bodyOf(order), scheduledFor: at, metadata: { [REFERENCE]: reference } },
        })
      } catch (cause) {
        existing = existingPostIn(cause)
        throw cause
      }
    },
    // A repeated request is answered with the post that the first one made.
    z.union([
      z.object({ existingPost: postSchema }).transform(({ existingPost: post }) => ({ post })),
      withPost,
    ]),
  )
  if (sent.state === 'done' || !existing) return sent
  // The same words stand there already. They are ours only if they carry our mark.
  const post = await readPost(access, existing).catch(() => null)
  if (!post) return { state: 'unconfirmed' }
  if (post.reference === reference) return { state: 'done', post }
  // As when a post is moved to another hour: nothing of it is out yet.
  const isWaiting = post.destinations.every(({ status }) => status === 'scheduled')
  return {
    state: 'refused',
    reason: isWaiting
      ? 'The same text and media are scheduled for one of these accounts already. Cancel that post and retry this one, or change something.'
      : 'The same text and media went to one of these accounts within the last day. Change something.',
  }
}

export const readPost = (access: ZernioAccess, id: string): Promise<NetworkPost> =>
  readZernio(
    access,
    (zernio, attempt) => zernio.posts.getPost({ ...attempt, path: { postId: id } }),
    answer => withPost.parse(answer).post,
  )

const PAGE = 50

/** By our own id, where an answer got lost. Not found soon afterwards proves nothing. */
export async function findPost(
  access: ZernioAccess,
  { reference, since }: { reference: string; since: string },
): Promise<NetworkPost | null> {
  // Nobody tells in which time zone the service counts its days.
  const fromDate = addDays(since.slice(0, 10), -1)
  const { rows, isComplete } = await readPages((page: number = 1) =>
    readZernio(
      access,
      (zernio, attempt) =>
        zernio.posts.listPosts({
          ...attempt,
          query: { fromDate, limit: PAGE, page },
        }),
      ({ posts, pagination }) => {
        // Whatever the posts of others lack is no matter. Without its list an answer doesn't say that there are none.
        const found = z
          .array(postSchema)
          .parse(posts!.filter(post => post.metadata?.[REFERENCE] === reference))
        return { rows: found, next: !found.length && page < (pagination?.pages ?? 1) ? page + 1 : null }
      },
    ),
  )
  if (!rows.length && !isComplete) throw noAnswerFrom('Zernio', new NoAnswer('unreadable'))
  return rows[0] ?? null
}

interface GivenPost {
  id: string
  /** To which it was given. */
  accountIds: readonly string[]
}

/** Only until publishing began. */
export async function withdrawPost(access: ZernioAccess, post: GivenPost): Promise<Sent> {
  const sent = await changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) => zernio.posts.deletePost({ ...attempt, path: { postId: post.id } }),
    z.object({ message: z.string() }).transform(() => ({})),
  )
  if (sent.state === 'done') return sent
  // What is gone can't be deleted again.
  const now = await lookFor(access, post).catch(() => 'unknown' as const)
  if (now === 'gone') return { state: 'done' }
  return now === 'unknown' ? { state: 'unconfirmed' } : sent
}

/** A post that was given to the service. */
export const lookFor = (access: ZernioAccess, { id, accountIds }: GivenPost) =>
  orGone(access, accountIds, () => readPost(access, id))

/** Publishes again where a network refused. There is no key for it, so it is asked once. */
export const retryPost = (access: ZernioAccess, id: string): Promise<Sent<{ post: NetworkPost }>> =>
  changeZernio(
    access,
    { isKeyed: false },
    (zernio, attempt) => zernio.posts.retryPost({ ...attempt, path: { postId: id } }),
    withPost,
  )

function bodyOf({ text, media, destinations }: PostOrder) {
  const tiktok = destinations.find(({ platform }) => platform === 'tiktok')
  return {
    content: text,
    mediaItems: media.map(({ kind, url }) => ({ type: kind, url })),
    platforms: destinations.map(({ accountId, platform, caption, settings }) => ({
      platform: theirKnownPlatform(platform),
      accountId,
      ...(caption !== text && { customContent: caption }),
      ...(platform === 'instagram' && { platformSpecificData: settings }),
    })),
    ...(tiktok && { tiktokSettings: tiktokSettings(tiktok.settings) }),
  }
}

/** They stand beside the accounts: a profile has one TikTok account at most. */
function tiktokSettings({ isAiGenerated, ...settings }: PostSettings) {
  return { ...settings, ...(isAiGenerated === true && { videoMadeWithAi: true }) }
}

function existingPostIn(cause: unknown): string | null {
  const { statusCode, details, body } = cause as {
    statusCode?: number
    details?: { existingPostId?: unknown }
    body?: { existingPostId?: unknown }
  }
  const id = statusCode === 409 ? (details?.existingPostId ?? body?.existingPostId) : null
  return typeof id === 'string' ? id : null
}
