import { afterEach, beforeEach, expect, it } from 'vitest'
import { connectDevice, startTestServer, type TestServer } from '../testing/test-server.ts'

let server: TestServer
let ahead: number
beforeEach(async () => {
  ahead = 0
  server = await startTestServer({ now: () => new Date(Date.now() + ahead) })
})
afterEach(() => server.close())

it('keeps the order of a talk when the clock falls back', async () => {
  const { client, workspaceSlug } = await server.founder('ada@example.com')
  await connectDevice(client)
  ahead = 3_600_000
  const first = await client.startMission.mutate({ workspaceSlug, objective: 'First' })
  const read = () => client.getMission.query(first)
  const { id: executionId } = (await read()).run!
  await client.reportRunnerTurn.mutate({
    executionId,
    entries: [
      { kind: 'event', id: 'e1', type: 'agent_note', title: 'Two' },
      { kind: 'message', id: 'm1', content: 'Three' },
      { kind: 'event', id: 'e2', type: 'agent_note', title: 'Four' },
    ],
  })
  await client.answerRunnerWork.mutate({ executionId, outcome: { kind: 'completed' } })
  ahead = 0
  await client.steerMission.mutate({ ...first, content: 'Five' })
  const second = await client.startMission.mutate({ workspaceSlug, objective: 'Second' })

  const { run, messages, events } = await read()
  expect(run).toMatchObject({ finishedAt: null })
  const told = [
    ...messages.map(message => ({ at: message.createdAt, text: message.content })),
    ...events.map(event => ({ at: event.createdAt, text: event.title })),
  ]
  expect(new Set(told.map(one => one.at)).size).toBe(told.length)
  told.sort((a, b) => (a.at < b.at ? -1 : 1))
  expect(told.map(one => one.text)).toEqual(['First', 'Two', 'Three', 'Four', 'Five'])
  const board = await client.listMissionBoard.query({ workspaceSlug })
  expect(board.map(row => row.id)).toEqual([second.sessionId, first.sessionId])
})
