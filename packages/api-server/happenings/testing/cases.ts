import { operationAction } from '@quorvane/operating-contracts'
import { expect } from 'vitest'
import type { caseFollower } from '../../cases/follower.ts'
import { receiveCase } from '../../cases/receive-case.ts'
import { calls } from '../../sample/sample-agent.ts'
import type { CasesOf } from './stage.ts'

export const caseCases: CasesOf<typeof caseFollower> = {
  operation: {
    async notDone({ founder, agent, workspaceSlug, workspace, services: { store }, decide, mission }) {
      const at = store.now().toISOString()
      const messages = [{ author: 'customer' as const, content: 'Where is my refund?', at }]
      const reported = { title: 'Refund', customerRef: 'Eva', topic: '', messages }
      const caseId = store.write(touch => receiveCase(store, touch, workspace.id, reported))
      const looks = async (id: string) => {
        const { runId } = await founder.runAutomation({ workspaceSlug, id, caseId })
        return (await founder.getAutomationConversation({ workspaceSlug, runId })).conversationId
      }
      const { automations } = await founder.listAutomations({ workspaceSlug })
      const isSupport = ({ config }: (typeof automations)[number]) => config.name === 'Support'
      const conversationId = await looks(automations.find(isSupport)!.id)
      const found = {
        summary: 'Paid twice.',
        nextStep: 'Answer.',
        disposition: 'needs_reply',
        verification: { status: 'verified' },
      }
      const answers = (reply: string) =>
        agent.reports(conversationId, calls('report_case', { ...found, reply }))
      const offered = async () =>
        (await founder.getCase({ caseId })).suggestions.map(({ content }) => content)
      await answers('We have paid the €32 back to your card.')
      const turnsDown = async (mission_id: string) => {
        store.write(touch => {
          const { type, risk } = operationAction
          const action = { id: mission_id, workspace_id: workspace.id, mission_id, type, risk }
          const rest = { payload: '{}', action_hash: '', status: 'Pending', created_at: at }
          store.insert('actions', { ...action, ...rest })
          touch({ workspaceId: workspace.id, entity: 'action', id: mission_id })
        })
        await agent.ends(mission_id)
        await decide(operationAction.type, 'reject')
      }
      // Another agent's tells nothing of what support answers.
      await turnsDown(await looks(automations.find(one => !isSupport(one))!.id))
      expect(await offered()).toHaveLength(1)
      await turnsDown(conversationId)
      expect(await offered()).toEqual([])
      // Told of it without a reason, too, the agent writes another.
      expect((await mission(conversationId)).run).toMatchObject({ status: 'Queued' })
      await answers('We can’t pay this back.')
      expect(await offered()).toEqual(['We can’t pay this back.'])
    },
  },
}
