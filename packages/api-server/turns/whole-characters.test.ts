import { afterAll, beforeAll, expect, it } from 'vitest'
import type { ConversationRow } from '../conversations/conversation.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { givenTo } from './given/given.ts'

let at: FounderAtWork
beforeAll(async () => {
  at = await founderAtWork()
})
afterAll(() => at.close())

// Makers of agents refuse a text with half a character, and every later turn of its conversation.
it('gives agents whole characters, wherever a long text is cut', async () => {
  const { founder, agent, services, workspaceSlug } = at
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Sail' })
  const content = `${'a'.repeat(29_999)}🚢 and more`
  const [saved] = await agent.reports(sessionId, calls('save_document', { title: 'Log', content }))
  const { artifactId } = saved as { artifactId: string }
  const read = async (offset: number) => {
    const [page] = await agent.reports(sessionId, calls('read_document', { artifactId, offset }))
    return page as { content: string; nextOffset?: number }
  }
  const first = await read(0)
  expect(first.content + (await read(first.nextOffset!)).content === content).toBe(true)
  expect(first.content.search(/\p{Surrogate}/u)).toBe(-1)

  await agent.reports(sessionId, { kind: 'message', id: 'm', content: `${'a'.repeat(199)}🚢 sails` })
  await agent.ends(sessionId)
  const { automations } = await founder.listAutomations({ workspaceSlug })
  const { id } = automations.find(({ config }) => config.kind === 'scheduled' && config.brief)!
  await founder.runAutomation({ workspaceSlug, id })
  const conversation = services.store.get<ConversationRow>(
    'SELECT * FROM conversations WHERE subject_id = ?',
    id,
  )!
  const { situation } = givenTo(services.store, conversation)
  expect(situation).toContain(`last said: ${'a'.repeat(199)}`)
  expect(situation.search(/\p{Surrogate}/u)).toBe(-1)
})
