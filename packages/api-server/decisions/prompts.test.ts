import { afterAll, beforeAll, expect, it } from 'vitest'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

let at: FounderAtWork
beforeAll(async () => {
  at = await founderAtWork()
})
afterAll(() => at.close())

it('says which automation asks, and leads to its run', async () => {
  const { founder, agent, workspaceSlug } = at
  const { automations } = await founder.listAutomations({ workspaceSlug })
  const { id } = automations.find(({ config }) => config.name === 'Brief')!
  const { runId } = await founder.runAutomation({ workspaceSlug, id })
  const { conversationId } = await founder.getAutomationConversation({ workspaceSlug, runId })
  const input = { questions: [{ question: 'Which city first?' }] }
  await agent.reports(conversationId, { kind: 'prompt', id: 'p1', asks: 'question', toolName: 'Ask', input })
  const [asked] = await founder.listDecisionQueue({ workspaceSlug })
  expect(asked).toMatchObject({
    kind: 'prompt',
    prompt: { room: { title: 'Brief', route: `/automations/runs/${runId}` } },
  })
  const { runs } = await founder.getAutomationConversation({ workspaceSlug, runId: conversationId })
  expect(runs.at(-1)?.status).toBe('Waiting')
})
