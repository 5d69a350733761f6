// Posts that move on as they are read: scheduled until their time, then publishing, then where they end.
import { createHash } from 'node:crypto'
import { type Asked, paged, Refused, type Route } from './answers.ts'

interface Target {
  platform: string
  accountId: string
  customContent?: string
  platformSpecificData?: Record<string, unknown>
  status: string
  publishedAt?: string
  platformPostUrl?: string
  errorMessage?: string
}
export interface StandInPost {
  _id: string
  content: string
  mediaItems: { type: string; url: string }[]
  platforms: Target[]
  tiktokSettings?: Record<string, unknown>
  scheduledFor: string
  status: string
  metadata?: Record<string, unknown>
  createdAt: string
}

/** How long a repeated request is known by its mark, and by its words. */
const MARK_MS = 5 * 60_000
const TWIN_MS = 24 * 60 * 60_000

export function startPosts({ now, address }: { now(): Date; address(): string }) {
  const state = {
    posts: [] as StandInPost[],
    /** By the address under which networks fetch them. */
    files: new Map<string, Buffer>(),
    /** By account: why its network refuses posts. */
    refusals: new Map<string, string>(),
    /** What the check of a draft finds, by platform. */
    objections: new Map<string, string>(),
    /** By account. */
    numbers: new Map<string, Record<string, number>>(),
    outside: [] as Record<string, unknown>[],
    areNumbersLate: false,
  }
  /** By the mark of the request that made them. */
  const recent = new Map<string, { post: StandInPost; until: number }>()
  let files = 0

  const fingerprint = (
    { platform, accountId, customContent }: Target,
    post: Pick<StandInPost, 'content' | 'mediaItems'>,
  ) => JSON.stringify([platform, accountId, customContent ?? post.content, post.mediaItems])

  function create({ body, headers }: Asked) {
    const mark = headers['x-request-id'] ?? ''
    const known = recent.get(mark)
    if (known && now().getTime() < known.until)
      return { message: 'Post already exists', existingPost: known.post }
    const given = body as unknown as StandInPost
    const post: StandInPost = {
      ...given,
      _id: `post-${state.posts.length + 1}`,
      mediaItems: given.mediaItems ?? [],
      platforms: given.platforms.map(target => ({ ...target, status: 'pending' })),
      status: 'scheduled',
      createdAt: now().toISOString(),
    }
    const twin = state.posts.find(
      other =>
        other.status !== 'cancelled' &&
        now().getTime() < Date.parse(other.createdAt) + TWIN_MS &&
        other.platforms.some(one =>
          post.platforms.some(mine => fingerprint(mine, post) === fingerprint(one, other)),
        ),
    )
    if (twin)
      throw new Refused(409, 'This exact content was posted within 24 hours.', {
        details: { existingPostId: twin._id },
      })
    state.posts.push(post)
    if (mark) recent.set(mark, { post, until: now().getTime() + MARK_MS })
    return { post }
  }

  const find = (id: string) => {
    const post = state.posts.find(one => one._id === id)
    if (!post) throw new Refused(404, 'Post not found')
    return post
  }

  /** One step: publishing takes a while. */
  function moveOn(post: StandInPost) {
    if (post.status === 'scheduled' && Date.parse(post.scheduledFor) <= now().getTime()) {
      post.status = 'publishing'
      for (const target of post.platforms) if (target.status === 'pending') target.status = 'processing'
    } else if (post.status === 'publishing') publish(post)
    return post
  }

  function publish(post: StandInPost) {
    for (const target of post.platforms.filter(one => one.status !== 'published')) {
      const refusal = state.refusals.get(target.accountId)
      delete target.errorMessage
      Object.assign(
        target,
        refusal
          ? { status: 'failed', errorMessage: refusal }
          : {
              status: 'published',
              publishedAt: now().toISOString(),
              platformPostUrl: `https://networks.example/${target.accountId}/${post._id}`,
            },
      )
    }
    const published = post.platforms.filter(one => one.status === 'published').length
    post.status = published === post.platforms.length ? 'published' : published ? 'partial' : 'failed'
  }

  const numbersOf = ({ accountId, status }: Target) => ({
    accountId,
    status,
    syncStatus: state.numbers.has(accountId) ? 'synced' : 'unavailable',
    analytics: state.numbers.get(accountId) ?? null,
  })

  const routes: Route[] = [
    ['POST', '/v1/posts', create],
    [
      'GET',
      '/v1/posts',
      ({ query }) => {
        const { rows: posts, pagination } = paged(state.posts.toReversed(), query)
        return { posts, pagination }
      },
    ],
    ['GET', '/v1/posts/:', ({ path: [id] }) => ({ post: moveOn(find(id!)) })],
    [
      'DELETE',
      '/v1/posts/:',
      ({ path: [id] }) => {
        const post = find(id!)
        if (post.status !== 'scheduled')
          throw new Refused(400, 'Only drafts and scheduled posts can be deleted.')
        state.posts.splice(state.posts.indexOf(post), 1)
        return { message: 'Post deleted' }
      },
    ],
    [
      'POST',
      '/v1/posts/:/retry',
      ({ path: [id] }) => {
        const post = find(id!)
        if (!['failed', 'partial'].includes(post.status)) throw new Refused(409, 'This post did not fail.')
        post.status = 'publishing'
        for (const target of post.platforms) if (target.status === 'failed') target.status = 'processing'
        return { post }
      },
    ],
    [
      'POST',
      '/v1/tools/validate/post',
      ({ body }) => {
        const errors = (body.platforms as Target[]).flatMap(({ platform }) => {
          const error = state.objections.get(platform)
          return error ? [{ platform, error }] : []
        })
        return { valid: !errors.length, ...(errors.length && { errors }) }
      },
    ],
    [
      'POST',
      '/v1/media/presign',
      ({ body }) => {
        const place = `${address()}/files/${++files}/${encodeURIComponent(String(body.filename))}`
        return { uploadUrl: place, publicUrl: place, expiresIn: 3600 }
      },
    ],
    [
      'GET',
      '/v1/analytics',
      ({ query }) => {
        if (query.source === 'external') return { posts: state.outside, pagination: { page: 1, pages: 1 } }
        const post = find(query.postId!)
        const syncStatus = state.areNumbersLate ? 'pending' : 'synced'
        return { postId: post._id, syncStatus, platformAnalytics: post.platforms.map(numbersOf) }
      },
    ],
  ]
  return {
    state,
    routes,
    find,
    hashOfFile: (url: string) =>
      createHash('sha256')
        .update(state.files.get(url) ?? '')
        .digest('hex'),
  }
}
