import { z } from 'zod'
import { withoutIdleMarks } from '../idle-marks.ts'
import { defineAction, recordOf, wordsOf } from './action-definition.ts'

const written = z.string().overwrite(withoutIdleMarks)

const email = z.object({
  to: z.string(),
  subject: written,
  text: written,
  /** The letter that it goes on from. */
  answers: z.string().nullable(),
  /** Its own id, by which its answers name it. */
  messageId: z.string(),
})

const directMessage = z.object({
  to: z.string(),
  text: written,
  platform: z.string(),
  /** The company's account that writes. */
  accountId: z.string(),
  /** None where the first word is ours. */
  conversationId: z.string().nullable(),
})

/** Sent at the founder's own press, so it never waits in the queue. */
export const leadMessageAction = defineAction({
  type: 'send_lead_message',
  risk: 'Write',
  name: 'a message to a lead',
  payload: z.object({
    leadId: z.string(),
    /** The draft among the lead's activities. */
    draftId: z.string(),
    letter: z.union([email, directMessage]),
  }),
  subject: ({ letter }) => wordsOf(recordOf(letter).to),
  title: ({ letter }) => `Message — ${wordsOf(recordOf(letter).to) ?? 'a lead'}`,
  effect: ({ letter: { to } }) => `Approving sends this message to ${to}.`,
})
