import { z } from 'zod'
import { UNTITLED_CASE } from '../case-heading.ts'
import { withoutIdleMarks } from '../idle-marks.ts'
import { defineAction, recordOf, wordsOf } from './action-definition.ts'

export const caseCommandSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('send_reply'),
    content: z.string().overwrite(withoutIdleMarks).trim().min(1).max(20_000),
  }),
  z.strictObject({ kind: z.literal('set_status'), status: z.string().min(1).max(200) }),
])
/** What the founder asks of the support source for one case. */
export type CaseCommand = z.infer<typeof caseCommandSchema>

const payload = z.object({
  toolInput: z.strictObject({
    caseId: z.string(),
    caseTitle: z.string(),
    customer: z.string(),
    command: caseCommandSchema,
    draftEventId: z.string(),
    /** The conversation as it was on screen. */
    sourceRevision: z.string(),
  }),
})

export const caseAction = defineAction({
  type: 'act_on_case',
  risk: 'Write',
  name: 'a support action',
  payload,
  subject: stored => wordsOf(recordOf(stored.toolInput).caseTitle),
  title(stored) {
    const { data } = payload.safeParse(stored)
    if (!data) return 'Support action'
    const { command, caseTitle } = data.toolInput
    return `${command.kind === 'send_reply' ? 'Reply' : 'Change status'} — ${caseTitle || UNTITLED_CASE}`
  },
  effect: ({ toolInput: { command, customer } }) =>
    command.kind === 'send_reply'
      ? `Approving sends this answer to ${customer || 'the customer'}.`
      : `Approving sets the status “${command.status}” in the support source.`,
})
