import { z } from 'zod'
import { platformNames, postIntentSchema, zonedDateTime } from '../social/posts.ts'
import { defineAction, recordOf, wordsOf } from './action-definition.ts'

const payload = z.object({
  postId: z.string(),
  connectionId: z.string(),
  intent: postIntentSchema,
  reason: z.string().nullable(),
  /** The accounts' names by their ids. */
  labels: z.record(z.string(), z.string()),
})

/** As much of a stored payload as its name needs. */
const named = z.object({
  intent: z.object({
    destinations: z.array(z.object({ platform: z.string().catch('') }).catch({ platform: '' })),
  }),
})

export const publishPostAction = defineAction({
  type: 'publish_social_post',
  risk: 'Write',
  name: 'a social post',
  payload,
  subject: stored => wordsOf(recordOf(stored.intent).text),
  title(stored) {
    const { data } = named.safeParse(stored)
    return `Post to ${platformNames(data?.intent.destinations ?? []) || 'social'}`
  },
  effect({ intent: { destinations, time } }, now) {
    if (time.kind === 'at' && Date.parse(time.at) <= now.getTime())
      return 'Its time has passed. Reject it, and write a new post that begins with its words.'
    const where = `on ${platformNames(destinations)}`
    return time.kind === 'at'
      ? `Approving publishes this ${where} on ${zonedDateTime(time.at, time.timezone)}.`
      : `Approving publishes this ${where} about a minute later, for everyone to see.`
  },
})
