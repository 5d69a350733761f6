import { z } from 'zod'
import { defineAction, wordsOf } from './action-definition.ts'

export const changeRuleAction = defineAction({
  type: 'update_operating_document',
  risk: 'Draft',
  name: 'a rule change',
  payload: z.object({
    slug: z.string().min(1),
    title: z.string().min(1),
    scope: z.enum(['account', 'workspace']),
    archive: z.boolean(),
    reason: z.string(),
    sources: z.array(z.unknown()),
    before: z.string(),
    after: z.string(),
  }),
  subject: ({ title }) => wordsOf(title),
  title: payload => `Review rule change — ${wordsOf(payload.title) ?? wordsOf(payload.slug) ?? 'Untitled'}`,
  effect: ({ title, scope, archive }) =>
    `Approving ${archive ? `takes the guidance “${title}” away from agents` : `gives agents this new text of “${title}”`} from their next turn on, in ${scope === 'account' ? 'all your companies' : 'this company'}.`,
})
