import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestServer, type TestServer } from '../testing/test-server.ts'
import { addEvent } from './events.ts'

let server: TestServer
beforeEach(async () => {
  server = await startTestServer({ runnerGraceMs: 600_000 })
})
afterEach(() => server.close())

it('sends a screen only the events that it does not know, those told again among them', async () => {
  const { client, workspaceSlug, workspace } = await server.founder('ada@example.com')
  const { store } = server.server.services
  const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Anything' })
  const tell = (id: string, title: string) =>
    store.write(() =>
      addEvent(store, { id: sessionId, workspace_id: workspace.id }, { id, type: 'tool_call', title }),
    )
  for (const id of ['one', 'two', 'three']) tell(id, 'Begun')
  const first = await client.getMission.query({ sessionId })
  expect(first.eventCount).toBeUndefined()
  const news = async (knownUntil: string) => {
    const { events, eventCount } = await client.getMission.query({ sessionId, knownUntil })
    return { told: events.map(({ id, title }) => [id, title]), eventCount }
  }
  expect(await news(first.updatedAt)).toEqual({ told: [], eventCount: first.events.length })
  tell('two', 'Done')
  tell('four', 'Begun')
  expect(await news(first.updatedAt)).toEqual({
    told: [
      ['two', 'Done'],
      ['four', 'Begun'],
    ],
    eventCount: first.events.length + 1,
  })
})
