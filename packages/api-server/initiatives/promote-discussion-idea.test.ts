import { randomUUID } from 'node:crypto'
import { emptyWorkDocument } from '@quorvane/operating-contracts'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { openConversation } from '../conversations/open-conversation.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'

let server: TestServer
beforeEach(async () => {
  server = await startTestServer()
})
afterEach(() => server.close())

it('takes an idea out of a discussion once, with its source', async () => {
  const { client, workspaceSlug } = await server.founder('ada@example.com')
  const { store } = server.server.services
  const { id: workspaceId } = store.get<{ id: string }>('SELECT id FROM workspaces')!
  const discussionId = store.write(touch =>
    openConversation(store, touch, { workspaceId, userId: null, objective: 'Price?', kind: 'discussion' }),
  )
  const [message] = (await client.getMission.query({ sessionId: discussionId })).messages
  const idea = {
    workspaceSlug,
    discussionId,
    sourceMessageIds: [message!.id],
    title: 'Yearly price',
    description: 'Ten months for twelve.',
    capability: 'sales' as const,
  }
  const opportunity = { ...idea, destination: 'opportunity' as const, requestId: randomUUID() }
  const saved = await client.promoteDiscussionIdea.mutate(opportunity)
  expect(await client.promoteDiscussionIdea.mutate(opportunity)).toEqual(saved)
  const items = await client.listWorkItems.query({ workspaceSlug })
  expect(items).toMatchObject([
    {
      document: { kind: 'opportunity', title: 'Yearly price', evidence: [{ ref: discussionId }] },
      sourceDiscussionId: discussionId,
    },
  ])
  expect(saved.href).toBe(`/product/${items[0]!.id}`)

  const goal = { state: 'planned' as const, nextStep: '' }
  const document = { ...emptyWorkDocument('task', 'A fair price'), missionId: discussionId, goal }
  expect(await client.saveWorkItem.mutate({ workspaceSlug, document })).toMatchObject({
    sourceDiscussionId: discussionId,
  })

  const brief = await client.promoteDiscussionIdea.mutate({
    ...idea,
    destination: 'initiative_brief',
    requestId: randomUUID(),
  })
  const handoffArtifactId = brief.href.split('discussionHandoffId=')[1]!
  expect(await client.getDiscussionHandoff.query({ workspaceSlug, handoffArtifactId })).toMatchObject({
    content: '# Yearly price\n\nTen months for twelve.',
    sourceDiscussionId: discussionId,
  })

  const other = { ...opportunity, sourceMessageIds: [randomUUID()], requestId: randomUUID() }
  await expect(client.promoteDiscussionIdea.mutate(other)).rejects.toThrow('message')
})
