import { expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { founderAtWork } from '../testing/founder-at-work.ts'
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

it('tells an agent on which day the founder refused what it hears of with its next turn', async () => {
  let time = new Date('2026-03-06T16:00:00Z')
  const at = await founderAtWork({ now: () => time, clocks: false })
  const { founder, agent, workspaceSlug } = at
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Sell' })
  const change = { slug: 'build-rules', archive: true, reason: 'Outdated' }
  await agent.reports(sessionId, calls('propose_rule_change', change))
  await agent.ends(sessionId)
  const [waiting] = await founder.listDecisionQueue({ workspaceSlug })
  const { id: actionId } = waiting as { id: string }
  await founder.decideAction({ actionId, decision: 'reject', reason: 'Not this week.' })
  time = new Date('2026-03-09T08:00:00Z')
  await founder.steerMission({ sessionId, content: 'Go on' })
  const { run } = await founder.getMission({ sessionId })
  const { turn } = await founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  expect(turn!.messages.slice(-2)).toMatchObject([
    {
      content: expect.stringMatching(/^Rejected: .* Not this week\.$/),
      saidAt: expect.stringMatching(/^Fri,? 6 Mar/),
    },
    { content: 'Go on' },
  ])
  expect(turn!.messages.at(-1)).not.toHaveProperty('saidAt')
  await at.close()
})
