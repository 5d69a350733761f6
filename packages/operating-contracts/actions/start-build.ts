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
  }),
  title: payload => `Build — ${wordsOf(payload.title) ?? 'Untitled'}`,
  effect: ({ workingDirectory }) =>
    `Approving starts an agent that changes code in ${workingDirectory ?? 'the working folder of this Initiative'} until this task is done. It uses your own model plan.`,
})
