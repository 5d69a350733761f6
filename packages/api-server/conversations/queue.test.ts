import { afterEach, beforeEach, expect, it } from 'vitest'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { openConversation } from './open-conversation.ts'

let at: FounderAtWork
beforeEach(async () => {
  at = await founderAtWork()
})
afterEach(() => at.close())

it.each([
  ['their first answer, where Quorvane spoke first', false],
  ['what they said after they had begun it', true],
])('hands back to the founder who stops an agent %s', async (_, isFounders) => {
  const { founder, services, workspace } = at
  const account = services.store.get<{ id: string }>('SELECT id FROM accounts')!
  const sessionId = services.store.write(touch =>
    openConversation(services.store, touch, {
      workspaceId: workspace.id,
      kind: 'discussion',
      objective: 'What do you sell?',
      userId: isFounders ? account.id : null,
    }),
  )
  const { run } = await founder.getMission({ sessionId })
  await founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  await founder.steerMission({ sessionId, content: 'Berths' })
  expect((await founder.getMission({ sessionId })).queued).toMatchObject([{ content: 'Berths' }])
  expect((await founder.stopMission({ sessionId })).discarded).toMatchObject([{ content: 'Berths' }])
})
