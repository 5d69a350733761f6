// Answers to what people say to the company on its accounts.
import { z } from 'zod'
import { changeZernio, type Sent, type ZernioAccess } from './ask-zernio.ts'

/** What proves that words went out, or that a comment was dealt with. */
const wordsSent = z.object({ success: z.literal(true) }).transform(() => ({}))
const commentChanged = z.object({ status: z.literal('success') }).transform(() => ({}))

interface Words {
  accountId: string
  text: string
  /** The same key is the same message, unless the service failed at it. */
  requestKey: string
}

/** Networks of Meta refuse it a day after the other side last wrote. */
export const sendMessage = (
  access: ZernioAccess,
  { conversationId, accountId, text, requestKey }: Words & { conversationId: string },
): Promise<Sent> =>
  changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) =>
      zernio.messages.sendInboxMessage({
        ...attempt,
        path: { conversationId },
        headers: { 'Idempotency-Key': requestKey },
        body: { accountId, message: text },
      }),
    wordsSent,
  )

/** Without a comment it answers the post itself. */
export const replyUnderPost = (
  access: ZernioAccess,
  { postId, commentId, accountId, text, requestKey }: Words & { postId: string; commentId: string | null },
): Promise<Sent> =>
  changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) =>
      zernio.comments.replyToInboxPost({
        ...attempt,
        path: { postId },
        headers: { 'Idempotency-Key': requestKey },
        body: { accountId, message: text, ...(commentId && { commentId }) },
      }),
    wordsSent,
  )

interface CommentPlace {
  postId: string
  commentId: string
  accountId: string
}

/** One message to who wrote a comment. Nothing protects it from being sent twice, so it is asked for once. */
export const replyPrivately = (
  access: ZernioAccess,
  { postId, commentId, accountId, text }: CommentPlace & { text: string },
): Promise<Sent> =>
  changeZernio(
    access,
    { isKeyed: false },
    (zernio, attempt) =>
      zernio.comments.sendPrivateReplyToComment({
        ...attempt,
        path: { postId, commentId },
        body: { accountId, message: text },
      }),
    commentChanged,
  )

/** Hiding what is hidden changes nothing. */
export const hideComment = (
  access: ZernioAccess,
  { postId, commentId, accountId }: CommentPlace,
): Promise<Sent> =>
  changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) =>
      zernio.comments.hideInboxComment({ ...attempt, path: { postId, commentId }, body: { accountId } }),
    commentChanged,
  )
