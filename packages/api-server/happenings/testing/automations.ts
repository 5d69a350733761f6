import {
  emptySalesAudience,
  emptySalesLead,
  type SalesAudience,
  type SalesLead,
} from '@quorvane/operating-contracts'
import { expect } from 'vitest'
import { beginDueRuns } from '../../automations/begin-due-runs.ts'
import type { automationFollower } from '../../automations/follower.ts'
import { receiveCase } from '../../cases/receive-case.ts'
import type { CasesOf, Stage } from './stage.ts'

type Subject = SalesLead | SalesAudience

/** An agent scheduled to work on a lead or an audience, after each of these changes. */
async function agentOn({ founder, workspaceSlug }: Stage, document: Subject, changes: Partial<Subject>[]) {
  const own = { workspaceSlug }
  const { id: salesRecordId } = await founder.saveSalesRecord({ ...own, document })
  const config = {
    version: 2,
    name: 'Scout',
    engine: 'claude',
    model: 'claude-opus-5-5',
    guidance: 'Find some.',
    kind: 'scheduled',
    cronExpression: '0 8 * * *',
    salesRecordId,
  } as const
  const { id } = await founder.saveAutomation({ ...own, config, enabled: true })
  await founder.runAutomation({ ...own, id })
  for (const [at, change] of changes.entries()) {
    const changed = { ...document, ...change } as Subject
    await founder.saveSalesRecord({
      ...own,
      recordId: salesRecordId,
      expectedRevision: at + 1,
      document: changed,
    })
  }
  const { automations } = await founder.listAutomations(own)
  const { status, nextRunAt, latestRun } = automations.find(one => one.id === id)!
  return { status, nextRunAt, latestRun: latestRun!.status }
}
const RESTS = { status: 'Active', nextRunAt: null, latestRun: 'Stopped' }
const GOES_ON = { ...RESTS, nextRunAt: expect.any(String) }
const lead = { ...emptySalesLead('2026-03-01T00:00:00.000Z'), title: 'Ann' }
const audience = { ...emptySalesAudience(), title: 'Harbours' }

export const automationCases: CasesOf<typeof automationFollower> = {
  company: {
    async moved({ founder, workspaceSlug }) {
      const next = async () => (await founder.listAutomations({ workspaceSlug })).automations[0]!.nextRunAt!
      const before = await next()
      await founder.updateAccountTimezone({ timezone: 'Asia/Tokyo' })
      expect([before.slice(11, 13), (await next()).slice(11, 13)]).toEqual(['06', '21'])
    },
  },
  lead: {
    async lost(stage) {
      expect(await agentOn(stage, lead, [{ archived: true }])).toEqual(RESTS)
    },
    async reopened(stage) {
      expect(await agentOn(stage, lead, [{ archived: true }, { archived: false }])).toEqual(GOES_ON)
    },
  },
  audience: {
    async paused(stage) {
      expect(await agentOn(stage, audience, [{ status: 'paused' }])).toEqual(RESTS)
    },
    async resumed(stage) {
      expect(await agentOn(stage, audience, [{ status: 'paused' }, { status: 'active' }])).toEqual(GOES_ON)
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
