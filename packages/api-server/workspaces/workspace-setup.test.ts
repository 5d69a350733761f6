import { expect, it } from 'vitest'
import { conversationById } from '../conversations/conversation.ts'
import { calls } from '../sample/sample-agent.ts'
import { founderAtWork } from '../testing/founder-at-work.ts'
import { givenTo } from '../turns/given/given.ts'

it('takes a founder from the first answer to an open workspace, over an archived and a restarted intake', async () => {
  const { founder, agent, services, workspaceSlug, close } = await founderAtWork()
  const connected = { workspaceSlug, website: 'harbour.example', workingDirectories: ['/code', '/notes'] }
  const start = async () => (await founder.startWorkspaceSetup(connected)).sessionId
  const first = await start()
  expect(await start()).toBe(first)
  const { objective, engineOptions } = await founder.getMission({ sessionId: first })
  expect(objective).toMatch(/harbour\.example.*\/code, \/notes/s)
  expect(engineOptions.workingDirectory).toBe('/code')
  const { run } = await founder.getMission({ sessionId: first })
  const { turn } = await founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  expect(turn).toMatchObject({ website: 'harbour.example' })
  expect((await founder.getWorkspace({ slug: workspaceSlug })).workingDirectories).toEqual([
    '/code',
    '/notes',
  ])

  await agent.ends(first)
  await founder.updateWorkspaceDiscussion({
    workspaceSlug,
    sessionId: first,
    expectedUpdatedAt: (await founder.getMission({ sessionId: first })).updatedAt,
    archived: true,
  })
  const second = await start()
  expect(second).not.toBe(first)
  await agent.reports(second, calls('save_document', { title: 'Told before', content: 'Sells coffee.' }))
  const { sessionId } = await founder.restartWorkspaceSetup({ workspaceSlug, sessionId: second })
  const told = givenTo(services.store, conversationById(services.store, sessionId)).instructions
  expect(told).not.toContain('Told before')
  expect(told).toContain('Settings → Integrations, which stay closed until the setup is complete')
  expect((await founder.getMission({ sessionId })).objective).toBe(objective)

  const finish = () => founder.finishWorkspaceSetup({ workspaceSlug, workingDirectories: ['/notes'] })
  await expect(finish()).rejects.toThrow('Say what the company does.')
  await expect(agent.reports(sessionId, calls('complete_setup', {}))).rejects.toThrow('no company profile')
  const profile = { title: 'Harbour', type: 'company_profile', content: 'Sells tea.' }
  await agent.reports(sessionId, calls('save_document', profile))
  // Pressed once more in another window, it restarts nothing of what came since.
  expect(await founder.restartWorkspaceSetup({ workspaceSlug, sessionId: second })).toEqual({ sessionId })
  await finish()
  const [workspace] = await founder.listWorkspaces()
  expect(workspace!.setupCompletedAt).not.toBeNull()
  expect((await founder.getWorkspace({ slug: workspaceSlug })).workingDirectories).toContain('/notes')
  const board = await founder.listMissionBoard({ workspaceSlug })
  expect(board.find(row => row.id === sessionId)?.intakeCompletedAt).not.toBeNull()

  // What agents work by outlives a late press, and a second intake that is restarted locks nobody out.
  const known = async () => (await founder.listWorkspaceArtifacts({ workspaceSlug })).map(one => one.type)
  await expect(founder.restartWorkspaceSetup({ workspaceSlug, sessionId })).rejects.toThrow('is finished')
  expect(await known()).toContain('company_profile')
  await founder.restartWorkspaceSetup({ workspaceSlug, sessionId: await start() })
  expect((await founder.listWorkspaces())[0]!.setupCompletedAt).not.toBeNull()
  expect(await known()).toContain('company_profile')
  await close()
})
