// Serves Quorvane's own tools to one agent tool on this machine. Any program or web page here can reach a local
// port, so every request must bring the token, and must name this very address.
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import {
  CallToolRequestSchema,
  type CallToolResult,
  CallToolResultSchema,
  ListToolsRequestSchema,
  type Tool,
} from '@modelcontextprotocol/sdk/types.js'
import type { HostTool } from '../engines/engine.ts'

const PULSE_MS = 30_000

export interface ToolServer {
  url: string
  token: string
  close(): Promise<void>
}

export async function createNativePlannerMcpServer(tools: readonly HostTool[]): Promise<ToolServer> {
  const token = randomBytes(32).toString('base64url')
  const mayAsk = bearerCheck(token)
  let host = ''

  const http = createServer((request, response) => {
    if (request.headers.host !== host) return refuse(response, 403)
    if (!mayAsk(request.headers.authorization)) return refuse(response, 401)
    // Every request stands alone, so there is nothing to listen to or to end.
    if (request.method !== 'POST') return refuse(response, 405)
    serve(tools, request, response).catch(error => {
      console.warn('A request of an agent tool failed:', error)
      if (response.headersSent) response.destroy()
      else refuse(response, 500)
    })
  })
  // A tool may wait for the founder for as long as it takes.
  http.requestTimeout = 0
  await new Promise<void>((ready, fail) => {
    http.once('error', fail)
    http.listen(0, '127.0.0.1', ready)
  })
  host = `127.0.0.1:${(http.address() as AddressInfo).port}`

  return {
    url: `http://${host}/mcp`,
    token,
    close: () =>
      new Promise(closed => {
        http.close(() => closed())
        http.closeAllConnections()
      }),
  }
}

function bearerCheck(token: string) {
  const digest = (text: string) => createHash('sha256').update(text).digest()
  const expected = digest(`Bearer ${token}`)
  return (header = '') => timingSafeEqual(digest(header), expected)
}

function refuse(response: ServerResponse, status: number) {
  response.writeHead(status, { connection: 'close' }).end()
}

async function serve(tools: readonly HostTool[], request: IncomingMessage, response: ServerResponse) {
  const server = new Server({ name: 'quorvane', version: '1.0.0' }, { capabilities: { tools: {} } })
  server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: tools.map(described) }))
  server.setRequestHandler(CallToolRequestSchema, ({ params }, { signal }) => {
    const tool = tools.find(({ name }) => name === params.name)
    return tool ? call(tool, params.arguments ?? {}, signal) : failure(`There is no tool "${params.name}".`)
  })
  const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined })
  // A line that says nothing for minutes is given up by some tools.
  const pulse = setInterval(() => response.headersSent && response.write(':\n\n'), PULSE_MS)
  // A caller that went away ends what it asked for.
  response.on('close', () => {
    clearInterval(pulse)
    void server.close()
  })
  await server.connect(transport)
  await transport.handleRequest(request, response)
}

const described = ({ name, description, inputSchema, readOnly }: HostTool): Tool => ({
  name,
  description,
  inputSchema: { ...inputSchema, type: 'object' },
  annotations: { readOnlyHint: readOnly },
})

async function call(tool: HostTool, input: unknown, signal: AbortSignal): Promise<CallToolResult> {
  try {
    const answer = await tool.invoke(input, signal)
    const blocks = hasContent(answer) ? CallToolResultSchema.safeParse(answer) : undefined
    if (blocks?.success) return blocks.data
    return { content: [{ type: 'text', text: typeof answer === 'string' ? answer : asJson(answer) }] }
  } catch (error) {
    return failure(error instanceof Error && error.message ? error.message : 'The tool failed.')
  }
}

const asJson = (value: unknown) => JSON.stringify(value ?? null)
/** The schema alone would take any record for an answer without blocks. */
const hasContent = (answer: unknown) =>
  typeof answer === 'object' && answer !== null && 'content' in answer && Array.isArray(answer.content)
const failure = (text: string): CallToolResult => ({ content: [{ type: 'text', text }], isError: true })
