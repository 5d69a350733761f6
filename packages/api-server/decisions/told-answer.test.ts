import { expect, it } from 'vitest'
import { connectDevice, startTestServer, until } from '../testing/test-server.ts'

it('tells an agent when the founder answered on another day', async () => {
  let time = new Date('2026-03-05T18:00:00Z')
  const server = await startTestServer({ now: () => time, clocks: false })
  const { client, workspaceSlug } = await server.founder('ada@example.com')
  const device = await connectDevice(client)
  const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Count the bikes' })
  const executionId = (await client.getMission.query({ sessionId })).run!.id
  const question = 'How many are there tonight?'
  const answers = async (id: string) => {
    await client.answerRunPrompt.mutate({ id, decision: 'allow', answers: { [question]: '9' } })
    await until(() => device.heard.some(one => 'promptId' in one && one.promptId === id))
    return device.heard.at(-1)
  }
  const input = { questions: [{ question }] }
  for (const id of ['p1', 'p2'])
    await client.reportRunnerTurn.mutate({
      executionId,
      entries: [{ kind: 'prompt', id, asks: 'question', toolName: 'Ask', input }],
    })
  expect(await answers('p1')).toMatchObject({ answer: { answers: { [question]: '9' } } })
  time = new Date('2026-03-10T08:00:00Z')
  const late = { answer: { answers: { [question]: expect.stringMatching(/^9 \(answered Tue,? 10 Mar/) } } }
  expect(await answers('p2')).toMatchObject(late)
  // A device that was away hears the same.
  const back = await connectDevice(client, { running: [executionId], asking: ['p2'] })
  await until(() => back.heard.some(one => 'promptId' in one))
  expect(back.heard.find(one => 'promptId' in one)).toMatchObject(late)
  await server.close()
})
