// One request of an agent tool, in the Model Context Protocol.
import type { IncomingMessage, ServerResponse } from 'node:http'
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

export async function serveTools(
  tools: readonly HostTool[],
  request: IncomingMessage,
  response: ServerResponse,
) {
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
