import { emptySalesLead } from '@quorvane/operating-contracts'
import { expect } from 'vitest'
import type { salesFollower } from '../../sales/follower.ts'
import type { CasesOf, Stage } from './stage.ts'

/** A lead about which the agent asks the founder something. */
async function asked({ founder, workspaceSlug }: Stage) {
  const own = { workspaceSlug }
  const document = { ...emptySalesLead(new Date().toISOString()), title: 'Ann' }
  const { id: recordId } = await founder.saveSalesRecord({ ...own, document })
  await founder.sendSalesMessage({ ...own, recordId, message: 'Write to her.' })
  const { talk } = await founder.getSalesRecord({ ...own, recordId })
  const executionId = talk.runs[0]!.id
  await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  const question = { kind: 'prompt', id: 'which', asks: 'question', toolName: 'Question', input: {} } as const
  await founder.reportRunnerTurn({ executionId, entries: [question] })
  const questions = () => founder.listDecisionQueue(own)
  expect(await questions()).toHaveLength(1)
  return {
    questions,
    move: async (type: 'disqualify' | 'reopen', expectedRevision: number) =>
      founder.moveSalesLead({ ...own, recordId, expectedRevision, event: { type } }),
  }
}

export const salesCases: CasesOf<typeof salesFollower> = {
  lead: {
    async lost(stage) {
      const { questions, move } = await asked(stage)
      await move('disqualify', 1)
      expect(await questions()).toEqual([])
    },
    async reopened(stage) {
      const { questions, move } = await asked(stage)
      await move('disqualify', 1)
      await move('reopen', 2)
      expect(await questions()).toEqual([])
    },
  },
}
