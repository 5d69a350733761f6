import { afterAll, beforeAll, expect, it } from 'vitest'
import { conversationById } from '../conversations/conversation.ts'
import { calls } from '../sample/sample-agent.ts'
import { caller } from '../testing/fill-workspace.ts'
import { founderAtWork } from '../testing/founder-at-work.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'
import { givenTo } from '../turns/given/given.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

it('keeps one design document, which no stale save overwrites', async () => {
  const founder = caller(server.server.services, 'ada@example.com')
  const { slug: workspaceSlug } = await founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  const { design, context } = await founder.getStudioCompanyContext({ workspaceSlug })
  expect(context).toBeNull()
  expect(await founder.getStudioCompanyContext({ workspaceSlug })).toEqual({ design, context })

  const { documentId: id, revision: expectedRevision } = design!
  const document = await founder.getCompanyLibraryDocument({ workspaceSlug, id })
  expect(document).toMatchObject({ section: 'working', revision: expectedRevision })
  const save = (content: string) =>
    founder.saveCompanyLibraryDocument({ ...document, workspaceSlug, expectedRevision, content })
  const saved = await save('# Calm')
  await expect(save('# Loud')).rejects.toThrow('changed since you opened it')
  expect((await founder.getStudioCompanyContext({ workspaceSlug })).design).toEqual({
    workspaceSlug,
    documentId: id,
    revision: saved.revision,
    markdown: '# Calm',
  })
})

it('opens with what the company runs on: its profile, and what agents follow here', async () => {
  const { founder, agent, workspaceSlug, close } = await founderAtWork()
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Sell more' })
  const profile = { title: 'Harbour', type: 'company_profile', content: 'Berths.' }
  await agent.reports(sessionId, calls('save_document', profile))
  await founder.saveOperatingDocument({
    workspaceSlug,
    slug: 'build-rules',
    scope: 'workspace',
    content: 'Build calmly.',
    reason: 'Edited in Library',
  })
  const now = (await founder.listCompanyLibrary({ workspaceSlug })).filter(one => one.section === 'now')
  expect(now).toMatchObject([
    { title: 'Harbour', editable: true },
    { title: 'Working agreements', editable: false, editedBy: null },
  ])
  const followed = async () =>
    (await founder.getCompanyLibraryDocument({ workspaceSlug, id: now[1]!.id })).content
  expect(await followed()).toContain('## Written for this company\n\n- Building\n')
  expect(await followed()).toContain('- Research a question')
  await founder.saveOperatingDocument({
    workspaceSlug,
    slug: 'posture',
    scope: 'workspace',
    content: '{"skillsOff":["research-a-question"]}',
    reason: '',
  })
  expect(await followed()).not.toContain('- Research a question')
  await close()
})

it('lets an agent find what is older than the documents that it is told of', async () => {
  const { founder, agent, services, workspaceSlug, close } = await founderAtWork()
  const write = (title: string, content: string) =>
    founder.saveCompanyLibraryDocument({ workspaceSlug, title, content, section: 'books' })
  const { id: artifactId } = await write('Terms', 'Refunds: within 14 days.')
  for (let week = 1; week <= 40; week++) await write(`Week ${week}`, 'Boats')
  const { sessionId } = await founder.startMission({
    workspaceSlug,
    objective: 'May she have her money back?',
  })
  const { instructions } = givenTo(services.store, conversationById(services.store, sessionId))
  expect(instructions).not.toContain(artifactId)
  expect(instructions).toContain('These are 40 of 41')
  const [found] = await agent.reports(sessionId, calls('read_document', { search: 'refund' }))
  expect(found).toMatchObject([{ artifactId, title: 'Terms' }])
  await close()
})

it('tells an agent that its document no longer says what it wrote', async () => {
  const { founder, agent, services, workspaceSlug, close } = await founderAtWork()
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Write to the marinas' })
  const offer = { title: 'Offer', content: 'From €49.' }
  const [saved] = await agent.reports(sessionId, calls('save_document', offer))
  const { artifactId: id } = saved as { artifactId: string }
  const told = () => givenTo(services.store, conversationById(services.store, sessionId)).instructions
  expect(told()).not.toContain('changed since')
  const { revision: expectedRevision, ...document } = await founder.getCompanyLibraryDocument({
    workspaceSlug,
    id,
  })
  await founder.saveCompanyLibraryDocument({
    ...document,
    workspaceSlug,
    expectedRevision,
    content: 'From €59.',
  })
  expect(told()).toContain(`- Offer (${id}), changed since you saved it`)
  await close()
})
