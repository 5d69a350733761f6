import { z } from 'zod'
import { withoutIdleMarks } from '../idle-marks.ts'
import { socialPlatformName } from '../social/posts.ts'
import { defineAction, recordOf, wordsOf } from './action-definition.ts'

/** Sent at the founder's own press, so it never waits in the queue. */
export const answerAction = defineAction({
  type: 'answer_on_network',
  risk: 'Write',
  name: 'an answer on a social network',
  payload: z.object({
    threadId: z.string(),
    platform: z.string(),
    accountId: z.string(),
    /** Whom it answers. */
    to: z.string(),
    text: z.string().overwrite(withoutIdleMarks),
    /** Where the network puts it. */
    goesTo: z.discriminatedUnion('kind', [
      z.object({ kind: z.literal('conversation'), conversationId: z.string() }),
      /** Without a comment it answers the post itself. */
      z.object({ kind: z.literal('comments'), postId: z.string(), commentId: z.string().nullable() }),
      /** A message to who wrote the comment. */
      z.object({ kind: z.literal('private'), postId: z.string(), commentId: z.string() }),
    ]),
  }),
  subject: ({ to }) => wordsOf(to),
  title: stored => `Answer — ${wordsOf(recordOf(stored).to) ?? 'a thread'}`,
  effect: ({ platform, to }) => `Approving sends this answer to ${to} on ${socialPlatformName(platform)}.`,
})
