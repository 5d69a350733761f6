import { expect, it, onTestFinished } from 'vitest'
import { setStage } from '../happenings/testing/stage.ts'
import { calls } from '../sample/sample-agent.ts'

const asks = (kind: 'question' | 'permission', input: object) =>
  ({ kind: 'prompt', id: kind, asks: kind, toolName: 'Ask', input: { ...input } }) as const
const question = asks('question', { questions: [{ question: 'Which colour?' }] })
const words = { kind: 'message', id: 'm', content: 'Which colour?' } as const

/** The founder says something to the initiative while its Build waits for them. */
async function said(
  words: string,
  during: (buildId: string, at: Awaited<ReturnType<typeof setStage>>) => unknown,
) {
  const at = await setStage()
  onTestFinished(() => at.close())
  while (!(await at.mission()).run!.finishedAt) await at.agent.ends(at.missionId)
  const buildId = await at.build()
  await during(buildId, at)
  await at.founder.steerMission({ sessionId: at.missionId, content: words })
  const { run } = await at.mission()
  const { turn } = await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  await at.founder.takeRunnerMessages({ executionId: run!.id })
  const build = async () => at.founder.getBuildSession({ sessionId: buildId })
  const passOn = () => at.use('pass_on_answer', { buildId })
  return { ...at, situation: turn!.situation, passOn, build }
}

it.each<[string, Parameters<typeof said>[1]]>([
  ['on a card', (buildId, { agent }) => agent.reports(buildId, question)],
  [
    'in its last message',
    async (buildId, { agent }) => {
      await agent.reports(buildId, calls('await_reply', {}), words)
      await agent.ends(buildId)
    },
  ],
])('hands a Build what the founder answered its initiative, where it asked %s', async (_, during) => {
  const { situation, passOn, build } = await said('Blue', during)
  expect(situation).toContain('the founder’s answer to “Which colour?”')
  expect((await build()).status).toBe('AWAITING_INPUT')
  expect(await passOn()).toEqual({ passedOn: 'Blue' })
  expect(await build()).toMatchObject({ status: 'BUILDING', pendingPrompts: [] })
  await expect(passOn()).rejects.toThrow('waits for an answer')
})

it('hands a Build what the founder answered to the question of its initiative', async () => {
  const { founder, agent, missionId, passOn } = await said('How is the Build?', (buildId, { agent }) =>
    agent.reports(buildId, question),
  )
  await agent.reports(missionId, { ...question, id: 'again' })
  await founder.answerRunPrompt({ id: 'again', decision: 'allow', answers: { 'Which colour?': 'Blue' } })
  expect(await passOn()).toEqual({ passedOn: 'How is the Build?\n\n> Which colour?\n\nBlue' })
})

it('gives no Build leave by words', async () => {
  const { situation, passOn } = await said('Yes', (buildId, { agent }) =>
    agent.reports(buildId, asks('permission', { command: 'npm install' })),
  )
  expect(situation).toContain('on its card under “Needs attention”')
  await expect(passOn()).rejects.toThrow('waits for an answer')
})
