import { expect, it } from 'vitest'
import type { ConversationRow } from '../../conversations/conversation.ts'
import { allRooms } from '../../conversations/room.ts'
import { caller, fillWorkspace } from '../../testing/fill-workspace.ts'
import { startTestServer } from '../../testing/test-server.ts'
import { givenTo } from './given.ts'

it('tells no agent of a tool that it lacks', async () => {
  const told: string[] = []
  const seen = new Set<string>()
  const { close } = await startTestServer({
    async prepare(services) {
      const founder = caller(services, 'ada@example.com')
      await fillWorkspace(services, founder, 'Harbour')
      const { slug: workspaceSlug } = (await founder.listWorkspaces())[0]!
      await founder.startMission({ workspaceSlug, objective: 'Grow', surface: 'growth' })
      await founder.startWorkspaceDiscussion({
        workspaceSlug,
        title: 'Course',
        openingMessage: 'Where to?',
        requestId: 'r',
      })
      const known = new Set(allRooms().flatMap(room => room.tools.map(tool => tool.name)))
      for (const talk of services.store.all<ConversationRow>('SELECT * FROM conversations')) {
        const { instructions, situation, tools } = givenTo(services.store, talk)
        const own = new Set(tools.map(tool => tool.name))
        const words = [instructions, situation, ...tools.map(tool => JSON.stringify(tool))].join('\n')
        for (const name of words.match(/\b[a-z]+(?:_[a-z]+)+\b/g) ?? [])
          if (known.has(name) && !own.has(name)) told.push(`${talk.kind}: ${name}`)
        seen.add(talk.kind)
      }
    },
  })
  await close()
  expect([...seen].sort()).toEqual(
    allRooms()
      .map(room => room.kind)
      .sort(),
  )
  expect([...new Set(told)]).toEqual([])
})
