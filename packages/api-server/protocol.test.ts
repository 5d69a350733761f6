// What the desktop's main process and a plain browser rely on below the typed client.
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { request } from 'node:http'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { startTestServer, type TestServer } from './testing/test-server.ts'

let server: TestServer
let renderer: string
let headers: Record<string, string>

beforeAll(async () => {
  renderer = await mkdtemp(join(tmpdir(), 'quorvane-page-'))
  await writeFile(join(renderer, 'index.html'), '<title>Quorvane</title>')
  server = await startTestServer({ renderer, minimumClientVersion: '1.4.0' })
  headers = { authorization: `Bearer ${await server.signIn('ada@example.com')}` }
})
afterAll(async () => {
  await server.close()
  await rm(renderer, { recursive: true, force: true })
})

const get = async (path: string, more: Record<string, string> = {}) => {
  const answer = await fetch(`${server.address}${path}`, { headers: { ...headers, ...more } })
  return { status: answer.status, body: (await answer.json()) as unknown }
}

it('answers single calls plainly and batched calls in order', async () => {
  expect(await get('/trpc/listWorkspaces')).toEqual({ status: 200, body: { result: { data: [] } } })
  const batch = '/trpc/getAccountSettings,getMission?batch=1&input='
  const { status, body } = await get(batch + encodeURIComponent('{"1":{"sessionId":"none"}}'))
  expect(status).toBe(207)
  expect(body).toMatchObject([
    { result: { data: { timezone: null } } },
    { error: { message: 'This conversation was not found.', data: { code: 'NOT_FOUND' } } },
  ])
})

it('names a disk that takes nothing now, and serves again once it does', async () => {
  const { client, workspaceSlug } = await server.founder('full@example.com')
  const save = () =>
    client.createArtifact.mutate({
      workspaceSlug,
      title: 'Log',
      content: 'x'.repeat(100_000),
      type: 'document',
      tags: [],
    })
  const { store } = server.server.services
  const [{ max_page_count: most } = { max_page_count: 0 }] = store.all<{ max_page_count: number }>(
    'PRAGMA max_page_count',
  )
  // The file may not grow any more, which SQLite reports as it does a full disk.
  store.all('PRAGMA max_page_count = 1')
  await expect(save()).rejects.toMatchObject({
    message: 'Quorvane can’t change its records. The disk is full. Free some space, then try again.',
    data: { code: 'SERVICE_UNAVAILABLE', httpStatus: 503 },
  })
  store.all(`PRAGMA max_page_count = ${most}`)
  await save()
})

describe('the client version', () => {
  const desktop = (version: string) => ({
    'x-quorvane-client': 'desktop',
    'x-quorvane-client-version': version,
  })
  it.each([
    ['1.3.9', false],
    ['1.4.0', true],
    ['1.10.0', true],
    ['2.0.0', true],
    ['unreadable', false],
  ])('%s is new enough: %s', async (version, accepted) => {
    const { body } = await get('/trpc/listWorkspaces', desktop(version))
    if (accepted) expect(body).toEqual({ result: { data: [] } })
    else expect(body).toMatchObject({ error: { data: { reason: 'CLIENT_UPDATE_REQUIRED' } } })
  })
})

it.each([
  ['Name the workspace.', { name: ' ', timezone: 'UTC' }],
  ['“Name” is missing or not valid.', { timezone: 'UTC' }],
])('refuses bad input with a sentence, not with a dump: %s', async (message, input) => {
  const answer = await server.post('/trpc/createWorkspace', input, headers)
  expect(await answer.json()).toMatchObject({
    error: { message, data: { code: 'BAD_REQUEST' } },
  })
})

it('serves the application under a policy that lets in no foreign script', async () => {
  const page = await fetch(`${server.address}/`)
  expect(await page.text()).toContain('Quorvane')
  expect(page.headers.get('content-security-policy')).toContain("script-src 'self';")
  for (const path of ['/../records.sqlite', '/%2e%2e/records.sqlite', '/nothing.js', '/.hidden'])
    expect((await fetch(`${server.address}${path}`)).status).toBe(404)
})

describe('a refused web socket', () => {
  const ask = async ({ address }: TestServer) => {
    const caller = connect({ port: Number(new URL(address).port), host: '127.0.0.1', allowHalfOpen: true })
    await once(caller, 'connect')
    caller.write('GET /x HTTP/1.1\r\nhost: 127.0.0.1\r\nconnection: upgrade\r\nupgrade: websocket\r\n\r\n')
    return caller
  }

  it('that is reset ends nothing else', async () => {
    // An error that nobody on the server hears would end this process, and so fails the run.
    ;(await ask(server)).resetAndDestroy()
    expect((await get('/trpc/listWorkspaces')).status).toBe(200)
  })

  it('that the caller holds open does not keep the server from closing', async () => {
    const other = await startTestServer()
    const caller = await ask(other)
    expect(String(await once(caller, 'data'))).toMatch(/^HTTP\/1\.1 403 /)
    await other.close()
    caller.destroy()
  })
})

describe('a read with the founder’s cookie', () => {
  const LIST = '/at/b7e6ee3c-3e51-4c3c-9d0e-6f1f7f0f4a11/trpc/listWorkspaces'
  // What browsers send along; every port of this machine is the same site to them.
  it.each<[string, string, Record<string, string>, number]>([
    ['from the application', LIST, { 'sec-fetch-site': 'same-origin' }, 200],
    ['past the browser’s own door', '/trpc/listWorkspaces', { 'sec-fetch-site': 'same-origin' }, 401],
    ['from a picture on another local page', LIST, { 'sec-fetch-site': 'same-site' }, 403],
    ['from a script of another local page', LIST, { origin: 'http://localhost:5999' }, 403],
    ['under a name that is not the server’s own', LIST, { host: 'rebound.example' }, 403],
    ['by a link to the application', '/', { 'sec-fetch-site': 'cross-site' }, 200],
  ])('%s', async (_from, path, sent, status) => {
    const { port } = new URL(server.address)
    const cookie = headers.authorization!.replace('Bearer ', 'quorvane-session=')
    const answered = new Promise(resolve =>
      request({ port, path, host: '127.0.0.1', headers: { cookie, ...sent } }, answer =>
        resolve(answer.statusCode),
      ).end(),
    )
    expect(await answered).toBe(status)
  })
})
