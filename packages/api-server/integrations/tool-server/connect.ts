import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js'
import { OPERATING_LIMITS } from '@quorvane/operating-contracts'
import { Refusal } from '../../refusal.ts'
import { type Notice, parseWithoutKey } from '../outside/ask.ts'
import { readPages } from '../outside/read-pages.ts'
import { guardedFetch } from './guarded-fetch.ts'

export interface ToolServerAddress {
  url: string
  token: string | null
  notice?: Notice
}

export interface ToolServer {
  name: string
  tools(): Promise<Tool[]>
  /** Throws when no answer came: it may have taken effect all the same, and so may what is answered with an error. */
  call(tool: string, given: Record<string, unknown>, requestKey: string): Promise<CallToolResult>
}

/** By which a server knows a repeated request, also where the operation has no field for it. */
const REQUEST_KEY = 'quorvane/request-key'

const MOST_TOOLS = 500
const CALL_MS = 60_000

/** Loaded with the first question: few companies have a tool server, and no start should wait for it. */
async function loadProtocol() {
  const [{ Client }, { StreamableHTTPClientTransport }, types] = await Promise.all([
    import('@modelcontextprotocol/sdk/client/index.js'),
    import('@modelcontextprotocol/sdk/client/streamableHttp.js'),
    import('@modelcontextprotocol/sdk/types.js'),
  ])
  return { Client, StreamableHTTPClientTransport, ...types }
}

/** Whatever fails before a call is a refusal: nothing was asked of the server yet. */
export async function withToolServer<Result>(
  { url, token, notice }: ToolServerAddress,
  work: (server: ToolServer) => Promise<Result>,
): Promise<Result> {
  const {
    Client,
    StreamableHTTPClientTransport,
    CallToolResultSchema,
    ListToolsResultSchema,
    ErrorCode,
    McpError,
  } = await loadProtocol()
  const unanswered = new Set<number>([ErrorCode.RequestTimeout, ErrorCode.ConnectionClosed])
  const client = new Client({ name: 'Quorvane', version: '1' })
  let fault: Refusal | undefined
  const transport = new StreamableHTTPClientTransport(new URL(url), {
    fetch: guardedFetch(told => {
      fault ??= told
      void client.close()
    }),
    requestInit: token ? { headers: { authorization: `Bearer ${token}` } } : {},
  })
  // An answer that breaks off would otherwise be waited for until its time is over.
  client.onerror = ({ message }) => {
    if (message.startsWith('SSE stream disconnected')) void client.close()
  }
  const reading = async <Read>(read: () => Promise<Read>): Promise<Read> => {
    try {
      return await read()
    } catch (cause) {
      fault ??= new Refusal('BAD_REQUEST', sentence(cause, ErrorCode.RequestTimeout))
      throw fault
    }
  }
  const until = Date.now() + OPERATING_LIMITS.queryMs
  const limit = () => ({ timeout: Math.max(1, until - Date.now()) })
  const everyTool = async () => {
    const { rows, isComplete } = await readPages(
      async (cursor?: string) => {
        const params = cursor ? { cursor } : {}
        const page = await client.request({ method: 'tools/list', params }, ListToolsResultSchema, limit())
        return { rows: page.tools, next: page.nextCursor }
      },
      { mostRows: MOST_TOOLS },
    )
    if (!isComplete || rows.length > MOST_TOOLS)
      fault = new Refusal('BAD_REQUEST', 'The tool server lists more tools than Quorvane reads.')
    if (fault) throw fault
    return rows
  }
  try {
    await reading(() => client.connect(transport, limit()))
    return await work({
      name: client.getServerVersion()?.name ?? '',
      tools: () => reading(everyTool),
      // Not by the client's own method, which compiles what the server says about its answers.
      async call(name, given, requestKey) {
        const params = { name, arguments: given, _meta: { [REQUEST_KEY]: requestKey } }
        const answer = await client
          .request({ method: 'tools/call', params }, CallToolResultSchema, { timeout: CALL_MS })
          // Servers tell a refusal either way.
          .catch(cause => {
            if (!fault && (!(cause instanceof McpError) || unanswered.has(cause.code))) throw cause
            return { isError: true, content: [{ type: 'text', text: (fault ?? cause).message }] }
          })
        return parseWithoutKey(JSON.stringify(answer), token) as CallToolResult
      },
    })
  } finally {
    notice?.(!fault)
    await client.close().catch(() => {})
  }
}

function sentence(cause: unknown, timedOut: number): string {
  const { code, cause: inner } = cause as { code?: unknown; cause?: { code?: unknown } }
  if (code === timedOut) return 'The tool server took too long to answer.'
  if (inner?.code === 'ECONNREFUSED' || inner?.code === 'ENOTFOUND')
    return 'No tool server answers at this address.'
  if (inner?.code === 'ECONNRESET' || inner?.code === 'UND_ERR_SOCKET')
    return 'The connection to the tool server broke off. Try again in a moment.'
  if (Number(code) >= 500) return 'The tool server has trouble at the moment. Try again later.'
  return 'What answers at this address does not speak the Model Context Protocol.'
}
