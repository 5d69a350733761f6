// A real tool server of a company, for tests: what it lists and answers is the test's.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { CallToolRequestSchema, ListToolsRequestSchema, type Tool } from '@modelcontextprotocol/sdk/types.js'

const TOKEN = 'tool-server-token'

interface Offered {
  tools(): Tool[]
  answer(tool: string, given: Record<string, unknown>): Promise<unknown>
}

export async function startToolServer({ tools, answer }: Offered) {
  const http = createServer(async (request, response) => {
    if (request.headers.authorization !== `Bearer ${TOKEN}`) return response.writeHead(401).end()
    const server = new Server({ name: 'Harbour tools', version: '1' }, { capabilities: { tools: {} } })
    server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: tools() }))
    server.setRequestHandler(CallToolRequestSchema, async ({ params }) => {
      const reply = await answer(params.name, params.arguments ?? {})
      return { content: [{ type: 'text', text: JSON.stringify(reply) }] }
    })
    const transport = new StreamableHTTPServerTransport({})
    response.on('close', () => void transport.close())
    await server.connect(transport as Parameters<typeof server.connect>[0])
    await transport.handleRequest(request, response)
  })
  await new Promise<void>(resolve => http.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(http.address() as AddressInfo).port}/mcp`,
    token: TOKEN,
    async close() {
      http.closeAllConnections()
      await new Promise(resolve => http.close(resolve))
    },
  }
}
