import { z } from 'zod'
import { defineAction, wordsOf } from './action-definition.ts'

export const startBuildAction = defineAction({
  type: 'start_build',
  risk: 'Write',
  name: 'a Build',
  payload: z.object({
    workItemId: z.string(),
    title: z.string(),
    description: z.string(),
    outcome: z.string(),
    acceptanceCriteria: z.string(),
    workingDirectory: z.string().nullable(),
    /** The approved design to build against, where the proposal names one. */
    design: z.object({ id: z.string(), title: z.string() }).optional(),
  }),
  subject: ({ title }) => wordsOf(title),
  title: payload => `Build — ${wordsOf(payload.title) ?? 'Untitled'}`,
  // Its brief says it all.
  detail: () => '',
  effect: () => 'Approving starts an agent that changes code on your device, on your own model plan.',
})
