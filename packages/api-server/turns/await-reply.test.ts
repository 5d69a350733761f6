import { expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { founderAtWork } from '../testing/founder-at-work.ts'

it('tells the founder that an agent waits for an answer, until one is given', async () => {
  const { founder, agent, workspaceSlug, close } = await founderAtWork()
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Open the season' })
  const { id: workspaceId } = (await founder.listWorkspaces())[0]!
  const unread = async () =>
    (await founder.listNotifications({ workspaceId })).items.filter(item => !item.readAt)
  const status = async () => (await founder.getMission({ sessionId })).run?.status
  const answer = { kind: 'message', id: 'm', content: 'What may a berth cost?' } as const

  await agent.reports(sessionId, calls('await_reply', {}), answer)
  await agent.ends(sessionId)
  expect(await status()).toBe('AwaitingInput')
  expect(await unread()).toMatchObject([{ kind: 'reply_pending', body: 'What may a berth cost?' }])

  await founder.steerMission({ sessionId, content: 'Forty', requestId: 'r' })
  expect(await unread()).toEqual([])
  await agent.reports(sessionId, { ...answer, id: 'n', content: 'Saved.' })
  await agent.ends(sessionId)
  expect(await status()).toBe('Completed')

  await founder.steerMission({ sessionId, content: 'And in July?', requestId: 's' })
  await agent.reports(sessionId, calls('await_reply', {}), { ...answer, id: 'o' })
  await agent.ends(sessionId)
  await founder.closeMission({ sessionId })
  expect((await unread()).filter(({ kind }) => kind === 'reply_pending')).toEqual([])
  await close()
})
