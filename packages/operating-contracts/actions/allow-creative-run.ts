import { z } from 'zod'
import { creativeAllowance } from '../creative/runs.ts'
import { money } from '../money.ts'
import { counted, defineAction, recordOf, wordsOf } from './action-definition.ts'

export const allowRunAction = defineAction({
  type: 'allow_creative_run',
  risk: 'Authorize',
  name: 'a production allowance',
  payload: z.object({ allowance: creativeAllowance, runTitle: z.string() }),
  subject: ({ runTitle }) => wordsOf(runTitle),
  title: stored => `Allow spending — ${wordsOf(recordOf(stored).runTitle) ?? 'Untitled'}`,
  effect({ allowance: { maxCostCents, maxAttempts } }) {
    const most = `up to ${money(maxCostCents, 'USD')} on ${counted(maxAttempts, 'video')}`
    return `Approving lets the agent spend ${most} for this brief without asking again.`
  },
})
