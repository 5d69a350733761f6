import { expect } from 'vitest'
import type { insightsFollower } from '../../insights/follower.ts'
import { calls } from '../../sample/sample-agent.ts'
import type { CasesOf } from './stage.ts'

export const insightsCases: CasesOf<typeof insightsFollower> = {
  turn: {
    async ended({ founder, agent, workspaceSlug }) {
      const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Count' })
      const kept = { description: '', format: 'count', goodDirection: 'up', aggregation: 'snapshot' }
      const metric = { ...kept, label: 'Customers' }
      const reading = { metric, value: 117, observedAt: '2026-03-02T08:00:00Z', source: 'Founder' }
      await agent.reports(sessionId, calls('record_reading', reading))
      await agent.ends(sessionId)
      const { snapshot } = await founder.getInsights({ workspaceSlug })
      expect(snapshot?.result.readings).toMatchObject([{ value: 117 }])
    },
  },
}
