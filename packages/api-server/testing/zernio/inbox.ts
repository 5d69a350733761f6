import { type Asked, cursored, Refused, type Route, remembering } from './answers.ts'

interface StandInMessage {
  id: string
  direction: 'incoming' | 'outgoing'
  message: string
  senderName: string | null
  createdAt: string
}
export interface StandInConversation {
  id: string
  accountId: string
  platform: string
  participantName: string
  participantUsername: string
  participantId?: string
  /** By which the network itself names it. */
  ownId?: string
  /** Networks of Meta let nobody answer later than a day after the last word of the other side. */
  isClosed?: boolean
  /** Somebody looked at it, which answers nothing. */
  isRead?: boolean
  /** Where the last word doesn't tell it. */
  unreadCount?: number
  messages: StandInMessage[]
}
export interface StandInComment {
  id: string
  message: string
  createdTime: string
  from: { name: string; username: string; isOwner?: boolean }
  canReply?: boolean
  canHide?: boolean
  isHidden?: boolean
  replies?: StandInComment[]
}
export interface StandInCommentedPost {
  id: string
  accountId: string
  platform: string
  content: string
  createdTime: string
  isAd?: boolean
  comments: StandInComment[]
}

export function startInbox({ now }: { now(): Date }, platformOf: (accountId: string) => string) {
  const state = {
    conversations: [] as StandInConversation[],
    commentedPosts: [] as StandInCommentedPost[],
    mentions: [] as Record<string, unknown>[],
    /** What stands in the place of an account's rows, by its id. */
    failing: new Map<string, string>(),
    /** Handles that take messages from strangers. */
    reachable: new Set<string>(),
    /** Accounts whose conversations no search finds, and which tell the network's ids of those that begin. */
    unsearchable: new Set<string>(),
    privateReplies: [] as { commentId: string; message: string }[],
  }
  const remember = remembering()
  let made = 0

  const rowsFor = <Row extends { accountId: string }>(rows: Row[], { query }: Asked) => ({
    rows: rows.filter(
      ({ accountId }) => !state.failing.has(accountId) && (!query.accountId || query.accountId === accountId),
    ),
    meta: {
      failedAccounts: [...state.failing].map(([accountId, error]) => ({
        accountId,
        accountUsername: `@${accountId}`,
        error,
      })),
    },
  })
  const conversation = (id: string) => {
    const found = state.conversations.find(one => one.id === id || one.ownId === id)
    if (!found) throw new Refused(404, 'Conversation not found')
    return found
  }
  const commentedPost = (id: string) => {
    const found = state.commentedPosts.find(one => one.id === id)
    if (!found) throw new Refused(404, 'Post not found')
    return found
  }
  const say = (to: StandInConversation, message: unknown) => {
    const id = `message-${++made}`
    to.messages.push({
      id,
      direction: 'outgoing',
      message: String(message),
      senderName: null,
      createdAt: now().toISOString(),
    })
    const { ownId, participantId } = to
    return { success: true, data: { messageId: id, conversationId: ownId ?? to.id, participantId } }
  }
  const everyComment = (comments: StandInComment[]): StandInComment[] =>
    comments.flatMap(one => [one, ...everyComment(one.replies ?? [])])

  const routes: Route[] = [
    [
      'GET',
      '/v1/inbox/conversations',
      asked => {
        const { rows, meta } = rowsFor(state.conversations, asked)
        const listed = rows.map(
          ({ messages, participantUsername: _, isClosed: __, isRead, unreadCount, ownId: ___, ...row }) => ({
            ...row,
            lastMessage: messages.at(-1)?.message,
            updatedTime: messages.at(-1)?.createdAt,
            unreadCount: unreadCount ?? (!isRead && messages.at(-1)?.direction === 'incoming' ? 1 : 0),
          }),
        )
        return { ...cursored(listed, asked.query), meta }
      },
    ],
    [
      'GET',
      '/v1/inbox/conversations/search',
      ({ query }) => ({
        data: state.conversations
          .filter(one => !state.unsearchable.has(one.accountId))
          .filter(one => one.accountId === query.accountId && one.participantUsername.includes(query.query!))
          .map(({ id, participantUsername, accountId }) => ({
            conversation: { id, participantUsername, accountId },
          })),
      }),
    ],
    [
      'GET',
      '/v1/inbox/conversations/:/messages',
      ({ path: [id], query }) => {
        const { messages } = conversation(id!)
        return { messages: query.sortOrder === 'desc' ? messages.toReversed() : messages }
      },
    ],
    [
      'POST',
      '/v1/inbox/conversations/:/messages',
      asked =>
        remember(asked, () => {
          const to = conversation(asked.path[0]!)
          if (to.isClosed)
            throw new Refused(400, 'This message is sent outside of the allowed window.', {
              code: 'platform_api_error',
              platform: to.platform,
            })
          return say(to, asked.body.message)
        }),
    ],
    [
      'POST',
      '/v1/inbox/conversations',
      ({ body }) => {
        const handle = String(body.participantUsername)
        if (!state.reachable.has(handle))
          throw new Refused(422, 'This user does not accept direct messages.', { code: 'DM_NOT_ALLOWED' })
        const number = ++made
        const to: StandInConversation = {
          id: `conversation-${number}`,
          ...(state.unsearchable.has(String(body.accountId)) && { ownId: `own-${number}` }),
          participantId: `person-${handle}`,
          accountId: String(body.accountId),
          platform: platformOf(String(body.accountId)),
          participantName: handle,
          participantUsername: handle,
          messages: [],
        }
        state.conversations.push(to)
        return say(to, body.message)
      },
    ],
    [
      'GET',
      '/v1/inbox/comments',
      asked => {
        const { rows, meta } = rowsFor(state.commentedPosts, asked)
        const listed = rows.map(({ comments, ...row }) => ({
          ...row,
          commentCount: everyComment(comments).length,
        }))
        return { ...cursored(listed, asked.query), meta }
      },
    ],
    [
      'GET',
      '/v1/inbox/comments/:',
      ({ path: [id], query }) => {
        const { data: comments, pagination } = cursored(commentedPost(id!).comments, query)
        return { comments, pagination }
      },
    ],
    [
      'POST',
      '/v1/inbox/comments/:',
      asked =>
        remember(asked, () => {
          const post = commentedPost(asked.path[0]!)
          const reply: StandInComment = {
            id: `comment-${++made}`,
            message: String(asked.body.message),
            createdTime: now().toISOString(),
            from: { name: 'Havn', username: 'havn', isOwner: true },
          }
          const answered = everyComment(post.comments).find(({ id }) => id === asked.body.commentId)
          if (answered) answered.replies = [...(answered.replies ?? []), reply]
          else post.comments.push(reply)
          return { success: true, data: { commentId: reply.id } }
        }),
    ],
    [
      'POST',
      '/v1/inbox/comments/:/:/hide',
      ({ path: [postId, commentId] }) => {
        const comment = everyComment(commentedPost(postId!).comments).find(({ id }) => id === commentId)
        if (!comment) throw new Refused(404, 'Comment not found')
        comment.isHidden = true
        return { status: 'success', hidden: true }
      },
    ],
    [
      'POST',
      '/v1/inbox/comments/:/:/private-reply',
      ({ path: [, commentId], body }) => {
        if (state.privateReplies.some(one => one.commentId === commentId))
          throw new Refused(400, 'This comment was already answered privately.', {
            details: { privateReplyConsumed: true },
          })
        state.privateReplies.push({ commentId: commentId!, message: String(body.message) })
        return { status: 'success', commentId }
      },
    ],
    ['GET', '/v1/inbox/mentions', ({ query }) => cursored(state.mentions, query)],
  ]
  return { state, routes }
}
