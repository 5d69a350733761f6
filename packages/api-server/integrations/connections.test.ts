// Connecting the company's systems, against a real tool server and a real Postgres.
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type CompanySystems, startCompanySystems } from '../testing/company-tool-server.ts'
import { startTestServer, type TestServer, until } from '../testing/test-server.ts'

let server: TestServer
let systems: CompanySystems
beforeAll(async () => {
  ;[server, systems] = await Promise.all([startTestServer(), startCompanySystems()])
})
afterAll(() => Promise.all([server.close(), systems.close()]))

let strangers = 0
const nobody = () => `eve-${++strangers}@example.com`
const founderOf = async (email: string) => {
  const { client, workspace } = await server.founder(email)
  return { client, workspaceId: workspace.id }
}

it('connects a tool server, keeps its token to itself, and tells when it is gone', async () => {
  const { client, workspaceId } = await founderOf('ada@example.com')
  const { url, token } = systems.toolServer
  const save = (given: { url: string; token?: string | null }) =>
    client.saveCompanyMcpConnection.mutate({ workspaceId, ...given })
  await expect(save({ url, token: 'wrong' })).rejects.toThrow('does not accept this token')
  expect(await client.getCompanyMcpConnection.query({ workspaceId })).toBeNull()

  const saved = await save({ url, token })
  expect(saved).toMatchObject({
    status: 'Active',
    url,
    hasToken: true,
    lastCheck: {
      error: null,
      server: 'Harbour tools',
      capabilities: ['operations'],
      operations: ['Credit a marina'],
    },
  })
  expect(JSON.stringify(saved)).not.toContain(token)
  const rows = server.server.services.store.all('SELECT * FROM connections')
  expect(JSON.stringify(rows)).not.toContain(token)
  // Unchanged, the address keeps its token; another one never gets it.
  expect(await save({ url })).toMatchObject({ id: saved.id, hasToken: true })
  await expect(save({ url: `${url}/other` })).rejects.toThrow('does not accept this token')
  await expect(save({ url, token: null })).rejects.toThrow('does not accept this token')

  const tools = systems.toolServer.state.tools
  systems.toolServer.state.tools = [{ ...tools[0]!, _meta: { 'quorvane/operation': { schemaVersion: 1 } } }]
  const checked = await client.checkCompanyMcpConnection.mutate({ workspaceId })
  expect(checked.lastCheck).toMatchObject({ capabilities: [] })
  expect(new Set(checked.lastCheck.faults.map(({ tool }) => tool))).toEqual(new Set(['credit_marina']))
  systems.toolServer.state.tools = tools

  await client.removeCompanyMcpConnection.mutate({ workspaceId })
  expect(await client.getCompanyMcpConnection.query({ workspaceId })).toBeNull()
})

it('connects databases, and keeps their passwords to itself', async () => {
  const { client, workspaceId } = await founderOf('bob@example.com')
  const { address } = systems.database
  const save = (given: { label: string; address?: string; connectionId?: string }) =>
    client.savePostgresConnection.mutate({ workspaceId, ...given })
  await expect(save({ label: 'x', address: 'https://example.com' })).rejects.toThrow(
    'postgres://user:password',
  )
  await expect(save({ label: 'x', address: 'postgres://a:b@127.0.0.1:1/c' })).rejects.toThrow(
    'No database answers',
  )
  await expect(save({ label: 'x', address: `${address}?sslmode=require` })).rejects.toThrow('encrypted')
  const { id } = await save({ label: 'Harbour', address })
  await save({ label: 'Second', address })
  const renamed = await save({ connectionId: id, label: 'Main' })
  expect(renamed).toMatchObject({ id, slug: 'postgres-1', state: 'ready', configuration: { label: 'Main' } })
  const list = await client.listPostgresConnections.query({ workspaceId })
  expect(list.map(one => one.slug)).toEqual(['postgres-1', 'postgres-2'])
  expect(JSON.stringify([list, server.server.services.store.all('SELECT * FROM connections')])).not.toContain(
    'secret@',
  )
  expect(list[0]!.configuration).not.toHaveProperty('password')
  await client.removePostgresConnection.mutate({ workspaceId, connectionId: id })
  expect(
    await client.checkPostgresConnection.mutate({ workspaceId, connectionId: list[1]!.id }),
  ).toMatchObject({
    state: 'ready',
  })
})

it('keeps the new key when a check with the old one ends late', async () => {
  const keys: (string | undefined)[] = []
  let answerLate: (() => void) | undefined
  const linear = createServer((request, response) => {
    keys.push(request.headers.authorization)
    const teams = { nodes: [], pageInfo: { hasNextPage: false } }
    const answer = () =>
      response.end(JSON.stringify({ data: { organization: { id: 'o', name: 'O' }, teams } }))
    if (keys.length === 2) answerLate = answer
    else answer()
  })
  await new Promise<void>(resolve => linear.listen(0, '127.0.0.1', resolve))
  const linearAddress = `http://127.0.0.1:${(linear.address() as AddressInfo).port}/`
  const own = await startTestServer({ linearAddress })
  try {
    const { client, workspace } = await own.founder('ada@example.com')
    const place = { workspaceId: workspace.id }
    await client.saveLinearConnection.mutate({ ...place, key: 'old' })
    const late = client.checkLinearConnection.mutate(place)
    await until(() => answerLate)
    await client.saveLinearConnection.mutate({ ...place, key: 'new' })
    answerLate!()
    expect(await late).toMatchObject({ state: 'ready' })
    await client.checkLinearConnection.mutate(place)
    expect(keys).toEqual(['old', 'old', 'new', 'new'])
  } finally {
    await own.close()
    linear.closeAllConnections()
    linear.close()
  }
})

it.each<[string, RequestListener, RegExp]>([
  [
    'redirects',
    (_, response) => response.writeHead(307, { location: systems.toolServer.url }).end(),
    /another address/,
  ],
  ['answers a page', (_, response) => response.end('<script>alert(1)</script>'), /Model Context Protocol/],
  [
    'never stops answering',
    (_, response) => {
      response.writeHead(200, { 'content-type': 'application/json' })
      const more = () => {
        while (!response.destroyed && response.write(' '.repeat(65_536)));
      }
      response.on('drain', more)
      more()
    },
    /more than Quorvane reads/,
  ],
])('refuses a tool server that %s', async (_what, answer, refusal) => {
  const { client, workspaceId } = await founderOf(nobody())
  const hostile = createServer(answer)
  await new Promise<void>(resolve => hostile.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(hostile.address() as AddressInfo).port}/mcp`
  await expect(client.saveCompanyMcpConnection.mutate({ workspaceId, url, token: 'mine' })).rejects.toThrow(
    refusal,
  )
  hostile.closeAllConnections()
  hostile.close()
})

it.each(['http://example.com/mcp', 'file:///etc/passwd', 'https://ada:secret@example.com', 'nothing'])(
  'never calls %s',
  async url => {
    const { client, workspaceId } = await founderOf(nobody())
    await expect(client.saveCompanyMcpConnection.mutate({ workspaceId, url })).rejects.toThrow(/address/)
  },
)
