import { expect } from 'vitest'
import { beginDueRuns } from '../../automations/begin-due-runs.ts'
import type { automationFollower } from '../../automations/follower.ts'
import { receiveCase } from '../../cases/receive-case.ts'
import type { CasesOf } from './stage.ts'

export const automationCases: CasesOf<typeof automationFollower> = {
  company: {
    async moved({ founder, workspaceSlug }) {
      const next = async () => (await founder.listAutomations({ workspaceSlug })).automations[0]!.nextRunAt!
      const before = await next()
      await founder.updateAccountTimezone({ timezone: 'Asia/Tokyo' })
      expect([before.slice(11, 13), (await next()).slice(11, 13)]).toEqual(['06', '21'])
    },
  },
  case: {
    async closed({ services: { store }, founder, workspace, workspaceSlug }) {
      const writes = (title: string) =>
        store.write(touch =>
          receiveCase(store, touch, workspace.id, {
            title,
            customerRef: 'Ida',
            topic: '',
            messages: [{ author: 'customer', content: title, at: '2026-03-01T00:00:00Z' }],
          }),
        )
      const [asked, queued, other] = ['Berths', 'Prices', 'Maps'].map(writes)
      const investigation = async (caseId: string) => (await founder.getCase({ caseId })).investigation
      beginDueRuns(store)
      const executionId = (await investigation(asked!))!.href!.split('/').at(-1)!
      await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
      const question = {
        kind: 'prompt',
        id: 'which',
        asks: 'question',
        toolName: 'Question',
        input: {},
      } as const
      await founder.reportRunnerTurn({ executionId, entries: [question] })
      for (const caseId of [asked!, queued!]) await founder.resolveCase({ workspaceSlug, caseId })
      expect(await founder.listDecisionQueue({ workspaceSlug })).toEqual([])
      expect([await investigation(asked!), await investigation(queued!)]).toEqual([null, null])
      beginDueRuns(store)
      expect(await investigation(other!)).toMatchObject({ status: 'queued', href: expect.any(String) })
    },
  },
}
