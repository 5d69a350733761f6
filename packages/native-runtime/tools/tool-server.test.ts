import { request } from 'node:http'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { HostTool } from '../engines/engine.ts'
import { createNativePlannerMcpServer, type ToolServer } from './tool-server.ts'

const tool = (name: string, invoke: HostTool['invoke'], readOnly = true): HostTool => ({
  name,
  description: `Does ${name}`,
  inputSchema: { type: 'object', properties: { word: { type: 'string' } } },
  readOnly,
  invoke,
})

let patience: 'asked' | 'aborted' | null = null
const picture = { type: 'image', data: 'AAAA', mimeType: 'image/png' }
const TOOLS = [
  tool('record', async input => ({ heard: input })),
  tool('blocks', async () => ({ content: [picture] })),
  tool('list', async () => ({ content: ['a', 'b'] })),
  tool('nothing', async () => undefined, false),
  tool('fault', async () => {
    throw new Error('Choose a repository first.')
  }),
  tool('patience', (_, signal) => {
    patience = 'asked'
    return new Promise((_, fail) => {
      signal.addEventListener('abort', () => {
        patience = 'aborted'
        fail(signal.reason)
      })
    })
  }),
]

let server: ToolServer
let client: Client
beforeEach(async () => {
  server = await createNativePlannerMcpServer(TOOLS)
  client = new Client({ name: 'test', version: '1' })
  await client.connect(
    new StreamableHTTPClientTransport(new URL(server.url), {
      requestInit: { headers: { authorization: `Bearer ${server.token}` } },
    }),
  )
})
afterEach(async () => {
  await client.close()
  await server.close()
})

it('lists its tools with what they do', async () => {
  const { tools } = await client.listTools()
  expect(tools.map(({ name }) => name)).toEqual(TOOLS.map(({ name }) => name))
  expect(tools[0]).toMatchObject({
    description: 'Does record',
    inputSchema: { type: 'object', properties: { word: { type: 'string' } } },
    annotations: { readOnlyHint: true },
  })
  expect(tools[3]).toMatchObject({ annotations: { readOnlyHint: false } })
})

it.each([
  ['record', { content: [{ type: 'text', text: '{"heard":{"word":"hi"}}' }] }],
  ['blocks', { content: [picture] }],
  ['list', { content: [{ type: 'text', text: '{"content":["a","b"]}' }] }],
  ['nothing', { content: [{ type: 'text', text: 'null' }] }],
  ['fault', { content: [{ type: 'text', text: 'Choose a repository first.' }], isError: true }],
  ['unknown', { content: [{ type: 'text', text: 'There is no tool "unknown".' }], isError: true }],
])('answers a call of "%s"', async (name, answer) => {
  expect(await client.callTool({ name, arguments: { word: 'hi' } })).toEqual(answer)
})

it('keeps the line open for a caller that thinks for long', async () => {
  const { headers } = await fetch(server.url, {
    method: 'POST',
    headers: { authorization: `Bearer ${server.token}` },
  })
  expect([headers.get('connection'), headers.get('keep-alive')]).toEqual(['keep-alive', null])
})

it('ends what a caller asked for when the caller is gone', async () => {
  const call = client.callTool({ name: 'patience' }).catch(() => {})
  await expect.poll(() => patience).toBe('asked')
  await client.close()
  await call
  await expect.poll(() => patience).toBe('aborted')
})

it.each([
  ['no token', {}, 401],
  ['another token', { authorization: 'Bearer x' }, 401],
  ['another address of this machine', { host: 'evil.example' }, 403],
  ['the right token', {}, 405, 'GET'],
])('refuses a request with %s', async (name, headers, status, method = 'POST') => {
  const authorization =
    /token$/.test(name) && status === 401 ? {} : { authorization: `Bearer ${server.token}` }
  const answered = await new Promise(done => {
    request(server.url, { method, headers: { ...authorization, ...headers } }, response =>
      done(response.statusCode),
    ).end()
  })
  expect(answered).toBe(status)
})
