// A real tool server of a company, for tests: what it lists and answers is the test's.
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { WebStandardStreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js'
import { CallToolRequestSchema, ListToolsRequestSchema, type Tool } from '@modelcontextprotocol/sdk/types.js'
import { startService } from './outside-service.ts'

const TOKEN = 'tool-server-token'

interface Offered {
  tools(): Tool[]
  answer(tool: string, given: Record<string, unknown>): Promise<unknown>
}

export async function startToolServer({ tools, answer }: Offered) {
  const service = await startService({
    refusal: message => ({ jsonrpc: '2.0', id: null, error: { code: -32000, message } }),
    async answer(request) {
      if (request.headers.get('authorization') !== `Bearer ${TOKEN}`)
        return new Response(null, { status: 401 })
      const server = new Server({ name: 'Harbour tools', version: '1' }, { capabilities: { tools: {} } })
      server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: tools() }))
      server.setRequestHandler(CallToolRequestSchema, async ({ params }) => {
        const reply = await answer(params.name, params.arguments ?? {})
        return { content: [{ type: 'text', text: JSON.stringify(reply) }] }
      })
      const transport = new WebStandardStreamableHTTPServerTransport({ enableJsonResponse: true })
      await server.connect(transport)
      return transport.handleRequest(request)
    },
  })
  return { ...service, url: `${service.address}/mcp`, token: TOKEN }
}
