import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { conversationById } from '../../conversations/conversation.ts'
import { founderAtWork } from '../../testing/founder-at-work.ts'
import { givenTo } from './given.ts'

it('tells an agent what “in two hours” and “at nine” are for the founder', async () => {
  const { services, founder, workspaceSlug, close } = await founderAtWork()
  await founder.updateAccountTimezone({ timezone: 'America/New_York' })
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Post at nine' })
  const { situation } = givenTo(services.store, conversationById(services.store, sessionId))
  expect(situation).toMatch(/^It is \w{3},? \d+ \w+,? \d\d:\d\d \(America\/New_York\)\./)
  await close()
})

it.each([
  ['on its card', (id: string) => ({ id, decision: 'allow', answers: { 'Which price?': '£430' } }) as const],
  ['in a message', null],
])('tells an agent that remembers nothing what it asked and the founder answered %s', async (_, onCard) => {
  const { services, founder, agent, workspaceSlug, close } = await founderAtWork()
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Sell benches' })
  const input = { questions: [{ question: 'Which price?' }] }
  const ask = { kind: 'prompt', id: randomUUID(), asks: 'question', toolName: 'Ask', input } as const
  const says = (content: string) => ({ kind: 'message', id: randomUUID(), content }) as const
  await agent.reports(sessionId, says('One thing first.'), ask)
  const [waiting] = (await founder.getMission({ sessionId })).pendingPrompts
  if (onCard) await founder.answerRunPrompt(onCard(waiting!.id))
  else await founder.steerMission({ sessionId, content: '£430' })
  await agent.reports(sessionId, says('Then I begin.'))
  await agent.ends(sessionId)
  const history = () => givenTo(services.store, conversationById(services.store, sessionId)).history
  expect(history()).toMatch(
    /One thing first\.\n\n\w{3},? \d+ \w+,? .*"Which price\?":"£430".*\n\n.*Then I begin\./,
  )
  await founder.clearMissionSession({ sessionId })
  expect(history()).toBe('')
  await close()
})
