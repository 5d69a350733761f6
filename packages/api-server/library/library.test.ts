import { afterAll, beforeAll, expect, it } from 'vitest'
import { caller } from '../testing/fill-workspace.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'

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
