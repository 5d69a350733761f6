// What people say to the company on its accounts.
import { readPages } from '../outside/read-pages.ts'
import { plainText } from '../plain-text.ts'
import { readZernio, type ZernioAccess } from './ask-zernio.ts'
import { having, instantOf, ourPlatform, required } from './words.ts'

/** What came, and which accounts could not be read: one that fails hides no other. */
export interface Gathered<Row> {
  rows: Row[]
  errors: string[]
}

export interface ConversationRow {
  id: string
  accountId: string
  platform: string
  participant: string
  /** By which the network knows them. */
  participantId?: string | undefined
  preview: string
  at: string | null
  isUnread: boolean
  unreadCount: number
}

export interface CommentedPostRow {
  id: string
  accountId: string
  platform: string
  text: string
  at: string | null
  /** A thread need only be read again when it changed. */
  commentCount: number
}

export interface MentionRow {
  id: string
  accountId: string
  platform: string
  author: string
  text: string
  at: string | null
  url: string | null
}

interface Place {
  profileId: string
  /** Only this one. */
  accountId?: string
}

interface Answer<Row> {
  data?: Row[]
  pagination?: { hasMore?: boolean; nextCursor?: string | null; cursor?: string | null }
  meta?: { failedAccounts?: { accountUsername?: string | null; platform?: string; error?: string }[] }
}

const PAGE = 50
const MOST = 200

/** Page by page, as far as somebody would read. */
async function gather<Theirs, Row>(
  page: (paging: { limit: number; cursor?: string }) => Promise<Answer<Theirs>>,
  tell: (row: Theirs) => Row | null,
): Promise<Gathered<Row>> {
  const errors = new Set<string>()
  const { rows } = await readPages(
    async (cursor?: string) => {
      const { data = [], pagination, meta } = await page({ limit: PAGE, ...(cursor && { cursor }) })
      for (const { accountUsername, error } of meta?.failedAccounts ?? [])
        errors.add(
          plainText([accountUsername, error || 'could not be read.'].filter(Boolean).join(': '), 300),
        )
      const rows = data.flatMap(row => {
        try {
          return tell(row) ?? []
        } catch {
          // One that can't be read hides no other.
          errors.add('Something in the inbox could not be read. Look into the network itself.')
          return []
        }
      })
      return {
        rows,
        next: (pagination?.hasMore && (pagination.nextCursor ?? pagination.cursor)) || null,
      }
    },
    { mostRows: MOST },
  )
  return { rows, errors: [...errors] }
}

export const readConversations = (access: ZernioAccess, place: Place): Promise<Gathered<ConversationRow>> =>
  gather(
    paging =>
      readZernio(
        access,
        (zernio, attempt) =>
          zernio.messages.listInboxConversations({ ...attempt, query: { ...place, ...paging } }),
        answer => answer,
      ),
    row => ({
      id: required(row.id),
      accountId: required(row.accountId),
      platform: ourPlatform(row.platform),
      participant: plainText(row.participantName ?? '', 200),
      participantId: row.participantId,
      preview: plainText(row.lastMessage ?? '', 500),
      at: instantOf(row.updatedTime),
      isUnread: (row.unreadCount ?? 0) > 0,
      unreadCount: row.unreadCount ?? 0,
    }),
  )

export const readCommentedPosts = (access: ZernioAccess, place: Place): Promise<Gathered<CommentedPostRow>> =>
  gather(
    paging =>
      readZernio(
        access,
        (zernio, attempt) =>
          zernio.comments.listInboxComments({ ...attempt, query: { ...place, ...paging, minComments: 1 } }),
        answer => answer,
      ),
    row =>
      row.isAd
        ? null
        : {
            id: required(row.id),
            accountId: required(row.accountId),
            platform: ourPlatform(row.platform),
            text: plainText(row.content ?? '', 3000),
            at: instantOf(row.createdTime),
            commentCount: row.commentCount ?? 0,
          },
  )

/** Only LinkedIn tells them. */
export const readMentions = (access: ZernioAccess, place: Place): Promise<Gathered<MentionRow>> =>
  gather(
    paging =>
      readZernio(
        access,
        (zernio, attempt) =>
          zernio.mentions.listInboxMentions({ ...attempt, query: { ...place, ...paging } }),
        ({ data, pagination }) => ({ data, pagination }) as Answer<NonNullable<typeof data>[number]>,
      ),
    row => ({
      id: required(row.id),
      accountId: required(row.accountId),
      platform: ourPlatform(row.platform),
      author: plainText(row.authorName || row.authorUsername || '', 200),
      text: plainText(row.content ?? '', 3000),
      at: instantOf(row.publishedAt ?? row.createdAt),
      url: /^https?:/.test(row.permalink ?? '') ? row.permalink! : null,
    }),
  )

export interface DirectMessage {
  id: string
  direction: 'in' | 'out'
  senderName: string
  createdAt: string
  /** When it was first heard here, where its network told it late. */
  heardAt?: string | undefined
  text: string
}

/** The newest ones, the oldest of them first. */
export const readMessages = (
  access: ZernioAccess,
  { conversationId, accountId }: { conversationId: string; accountId: string },
): Promise<DirectMessage[]> =>
  readZernio(
    access,
    (zernio, attempt) =>
      zernio.messages.getInboxConversationMessages({
        ...attempt,
        path: { conversationId },
        query: { accountId, sortOrder: 'desc', limit: PAGE },
      }),
    ({ messages = [] }) => {
      const times = messages.map(({ createdAt }) => instantOf(createdAt))
      return (
        messages
          .map(
            (one, index): DirectMessage => ({
              id: one.id || `${one.direction} ${one.createdAt}`,
              direction: one.direction === 'outgoing' ? 'out' : 'in',
              senderName: plainText(one.senderName ?? '', 200),
              // Without a time of its own, a message stands where its neighbour does.
              createdAt: required(times.slice(index).find(Boolean) ?? times.findLast(Boolean)),
              text: plainText(one.message ?? '', 10_000),
            }),
          )
          // Some networks don't heed the order that is asked for.
          .sort((one, other) => Date.parse(one.createdAt) - Date.parse(other.createdAt))
      )
    },
  )

export interface NetworkComment {
  id: string
  own: boolean
  authorName: string
  authorHandle: string
  createdAt: string | null
  hidden: boolean
  /** When the founder hid it from here. */
  hiddenAt?: string | undefined
  /** When it was first heard here, where its network told it late. */
  heardAt?: string | undefined
  /** What the founder wrote to them alone, which no network shows under the post. */
  answeredPrivately?: string | undefined
  text: string
  canReply: boolean
  canHide: boolean
  replies: NetworkComment[]
}

/** Those under one post, as far as somebody would read. */
export async function readComments(
  access: ZernioAccess,
  { postId, accountId }: { postId: string; accountId: string },
): Promise<NetworkComment[]> {
  const { rows } = await gather(
    paging =>
      readZernio(
        access,
        (zernio, attempt) =>
          zernio.comments.getInboxPostComments({
            ...attempt,
            path: { postId },
            query: { accountId, ...paging },
          }),
        ({ comments, pagination }) => ({ data: comments, pagination }) as Answer<Comment>,
      ),
    commentOf,
  )
  return rows
}

interface Comment {
  id?: string
  message?: string
  createdTime?: string
  from?: { name?: string; username?: string; isOwner?: boolean }
  replies?: { id?: string }[]
  canReply?: boolean
  canHide?: boolean
  isHidden?: boolean
}

const commentOf = (comment: Comment): NetworkComment => ({
  id: required(comment.id),
  own: comment.from?.isOwner === true,
  authorName: plainText(comment.from?.name ?? '', 200),
  authorHandle: plainText(comment.from?.username ?? '', 200),
  createdAt: comment.createdTime ?? null,
  hidden: comment.isHidden === true,
  text: plainText(comment.message ?? '', 10_000),
  canReply: comment.canReply !== false,
  canHide: comment.canHide === true,
  replies: (comment.replies ?? []).filter(having('id')).map(commentOf),
})
