// Serves Quorvane's own tools to one agent tool on this machine.
import type { HostTool } from '../engines/engine.ts'
import { type LoopbackServer, refuse, startLoopbackServer } from './loopback-server.ts'

export type ToolServer = LoopbackServer

export async function createNativePlannerMcpServer(tools: readonly HostTool[]): Promise<ToolServer> {
  // The protocol's library is large: an application that starts no agent doesn't load it.
  const { serveTools } = await import('./serve-tools.ts')
  const server = await startLoopbackServer((request, response) => {
    // Every request stands alone, so there is nothing to listen to or to end.
    if (request.method !== 'POST') return refuse(response, 405)
    serveTools(tools, request, response).catch(error => {
      console.warn('A request of an agent tool failed:', error)
      if (response.headersSent) response.destroy()
      else refuse(response, 500)
    })
  })
  return { ...server, url: `${server.url}/mcp` }
}
