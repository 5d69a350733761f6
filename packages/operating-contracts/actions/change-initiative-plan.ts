import { z } from 'zod'
import { counted, defineAction, initiativeName, listOf, wordsOf } from './action-definition.ts'

const changes = z.record(z.string(), z.object({ before: z.unknown(), after: z.unknown() }))

const VERB = { update: 'changes', create: 'adds', archive: 'archives' }

export const changePlanAction = defineAction({
  type: 'change_initiative_plan',
  risk: 'Write',
  name: 'a plan change',
  revisable: true,
  payload: z.object({
    summary: z.string(),
    initiativeTitle: z.string(),
    edits: z
      .array(
        z.discriminatedUnion('op', [
          z.object({ op: z.literal('update'), recordId: z.string(), title: z.string(), changes }),
          z.object({ op: z.literal('create'), title: z.string(), changes }),
          z.object({
            op: z.literal('archive'),
            recordId: z.string(),
            title: z.string(),
            /** The task above it, with which it goes. */
            goesWith: z.string().optional(),
          }),
        ]),
      )
      .min(1),
    /** Titles of the tasks that the edits name by their ids. */
    titles: z.record(z.string(), z.string()),
  }),
  subject: ({ summary }) => wordsOf(summary),
  title: (payload, initiativeTitle) => `Review plan change — ${initiativeName(payload, initiativeTitle)}`,
  detail: payload =>
    `${counted(listOf(payload.edits).length, 'task change')} · ${wordsOf(payload.summary) ?? ''}`,
  effect({ edits }) {
    const parts = (['update', 'create', 'archive'] as const).flatMap(op => {
      const count = edits.filter(edit => edit.op === op).length
      return count ? `${VERB[op]} ${counted(count, 'task')}` : []
    })
    return `Approving ${parts.join(' and ')} in the plan that you approved, and locks it again.`
  },
})
