// A company's own tool server for tests: it credits marinas in the company's real database, once for each request key.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { CallToolRequestSchema, ListToolsRequestSchema, type Tool } from '@modelcontextprotocol/sdk/types.js'
import type { OperationContract } from '@quorvane/operating-contracts'
import { CONTRACT } from '../integrations/tool-server/catalog.ts'
import { type CompanyDatabase, startCompanyDatabase } from './company-database.ts'

export const CREDIT_MARINA: OperationContract = {
  schemaVersion: 1,
  key: 'credit_marina',
  title: 'Credit a marina',
  description: 'Adds to the credit that a marina can spend on listings.',
  targetField: 'marina',
  fields: [
    { key: 'marina', label: 'Marina', required: true, type: 'identity' },
    { key: 'cents', label: 'Amount in cents', required: true, type: 'integer', minimum: 1, maximum: 10_000 },
    { key: 'reason', label: 'Reason', required: false, type: 'text', maxLength: 200 },
    { key: 'request', label: 'Request', required: true, type: 'text', maxLength: 64 },
  ],
  effects: ['credit_balance'],
  requestKeyField: 'request',
}

const toolOf = (contract: OperationContract): Tool => ({
  name: contract.key,
  inputSchema: {
    type: 'object',
    properties: Object.fromEntries(contract.fields.map(field => [field.key, {}])),
  },
  _meta: { [CONTRACT]: contract },
})

const TOKEN = 'tool-server-token'

export async function startCompanyToolServer(database: CompanyDatabase) {
  const state = {
    tools: [toolOf(CREDIT_MARINA)],
    /** The request keys of all calls. */
    calls: [] as string[],
    /** What it does instead of answering "applied". */
    answer: null as (() => Promise<unknown>) | null,
  }
  const credit = async ({ marina, cents, request }: Record<string, unknown>) => {
    const isRepeated = state.calls.includes(String(request))
    state.calls.push(String(request))
    if (!isRepeated)
      await database.run('UPDATE marinas SET credit_cents = credit_cents + $1 WHERE id = $2', [cents, marina])
    return state.answer ? state.answer() : { status: isRepeated ? 'already_applied' : 'applied' }
  }
  const http = createServer(async (request, response) => {
    if (request.headers.authorization !== `Bearer ${TOKEN}`) return response.writeHead(401).end()
    const server = new Server({ name: 'Harbour tools', version: '1' }, { capabilities: { tools: {} } })
    server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: state.tools }))
    server.setRequestHandler(CallToolRequestSchema, async ({ params }) => {
      const reply = await credit(params.arguments ?? {})
      return { content: [{ type: 'text', text: JSON.stringify(reply) }] }
    })
    const transport = new StreamableHTTPServerTransport({})
    response.on('close', () => void transport.close())
    await server.connect(transport as Parameters<typeof server.connect>[0])
    await transport.handleRequest(request, response)
  })
  await new Promise<void>(resolve => http.listen(0, '127.0.0.1', resolve))
  return {
    ...{ url: `http://127.0.0.1:${(http.address() as AddressInfo).port}/mcp`, token: TOKEN, state, toolOf },
    async close() {
      http.closeAllConnections()
      await new Promise(resolve => http.close(resolve))
    },
  }
}
export type CompanyToolServer = Awaited<ReturnType<typeof startCompanyToolServer>>

/** Both systems of one company. */
export async function startCompanySystems() {
  const database = await startCompanyDatabase()
  const toolServer = await startCompanyToolServer(database)
  return {
    database,
    toolServer,
    close: () => Promise.all([toolServer.close(), database.close()]),
  }
}
export type CompanySystems = Awaited<ReturnType<typeof startCompanySystems>>
