import { afterAll, beforeAll, expect, it } from 'vitest'
import type { ConversationRow } from '../conversations/conversation.ts'
import { callHostTool } from '../host-tools/call-host-tool.ts'
import { caller } from '../testing/fill-workspace.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'
import { givenTo } from '../turns/given/given.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

it('keeps one text a company, with its history, which no stale or too long save overwrites', async () => {
  const founder = caller(server.server.services, 'ada@example.com')
  const { slug: workspaceSlug } = await founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  const save = (content: string, expectedRevision: string) =>
    founder.saveCxNotes({ workspaceSlug, content, expectedRevision, reason: 'Edited by the founder' })
  const empty = await founder.getCxNotes({ workspaceSlug })
  expect(empty).toMatchObject({ id: '', content: '', revision: '' })

  const first = await save('Refund within 14 days.', '')
  await expect(save('Late', '')).rejects.toThrow('changed since you opened it')
  await expect(save(' \n', first.revision)).rejects.toThrow('Write something')
  await expect(save('x'.repeat(first.limit), first.revision)).rejects.toThrow('20,000')
  const full = await save(`\n${'x'.repeat(first.limit - 1)}  `, first.revision)
  expect(await founder.getCxNotes({ workspaceSlug })).toEqual(full)
  expect(await founder.listArtifactVersions({ artifactId: full.id })).toHaveLength(2)
  const written = (await founder.listCompanyLibrary({ workspaceSlug })).filter(one => one.editable)
  expect(written).toEqual([])
})

it('gives the notes whole to the support agent alone, which writes over nothing newer', async () => {
  const { services } = server.server
  const founder = caller(services, 'ada@example.com')
  const workspace = await founder.createWorkspace({ name: 'Quay', timezone: 'UTC' })
  const workspaceSlug = workspace.slug
  await founder.saveCxNotes({ workspaceSlug, content: 'Berth 7 floods.', expectedRevision: '', reason: '' })
  const { automations } = await founder.listAutomations({ workspaceSlug })
  const told = []
  const account = services.store.get<{ id: string }>('SELECT id FROM accounts')!
  for (const name of ['Support', 'Library']) {
    const { id } = automations.find(({ config }) => config.name === name)!
    await founder.runAutomation({ workspaceSlug, id })
    const conversation = services.store.get<ConversationRow>(
      'SELECT * FROM conversations WHERE subject_id = ?',
      id,
    )!
    const { situation, instructions } = givenTo(services.store, conversation)
    told.push(situation.includes('Berth 7 floods.'))
    // Whoever writes an offer or a post can look there, too.
    expect(instructions).toContain('- CX notes (')
    const run = services.store.get<{ id: string }>(
      'SELECT id FROM runs WHERE conversation_id = ?',
      conversation.id,
    )!
    const input = { content: 'Berth 8 is dry.', expectedRevision: 'older', reason: '' }
    const late = { callId: 'c', name: 'save_support_notes', input }
    await expect(callHostTool(services, account.id, run.id, late)).rejects.toThrow(
      name === 'Support' ? /changed meanwhile.*\nBerth 7 floods/ : 'Only the support agent',
    )
  }
  expect(told).toEqual([true, false])
})
