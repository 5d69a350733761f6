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
