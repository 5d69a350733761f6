import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { readDocument } from '../artifacts/read-document-tool.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { openConversation } from './open-conversation.ts'
import { openRooms, type Room } from './room.ts'

let at: FounderAtWork
beforeEach(async () => {
  at = await founderAtWork()
})
afterEach(() => at.close())

const tideRoom: Room = {
  kind: 'tide',
  entity: 'workspace',
  path: '/tides',
  shownWithSubject: true,
  instructions: { version: 1, text: 'Watch the tide.' },
  guidance: [],
  situation: [],
  tools: [readDocument],
}

it('needs nothing but its definition for a room of a new kind', async () => {
  openRooms([tideRoom])
  const { founder, agent, workspace, workspaceSlug, services } = at
  const sessionId = services.store.write(touch =>
    openConversation(services.store, touch, {
      workspaceId: workspace.id,
      kind: 'tide',
      objective: 'How high?',
      subjectId: 'spring',
      userId: null,
    }),
  )
  const question = { kind: 'prompt', id: randomUUID(), asks: 'question', toolName: 'ask', input: {} } as const
  await agent.reports(sessionId, question)
  expect(await founder.listDecisionQueue({ workspaceSlug })).toMatchObject([
    { prompt: { room: { title: 'How high?', route: '/tides/spring' } } },
  ])
  await agent.reports(sessionId, { kind: 'message', id: randomUUID(), content: 'Two metres.' })
  await agent.ends(sessionId)
  const { items } = await founder.listNotifications({ workspaceId: workspace.id })
  expect(items[0]).toMatchObject({ title: 'How high?', body: 'Two metres.', route: '/tides/spring' })
})
