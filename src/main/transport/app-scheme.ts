// Serves the application's own scheme: the renderer's files, and under /api/ the API server as the signed-in
// founder may see it.
import type { SchemeRequest } from '@quorvane/desktop-platform'
import { APP_ORIGIN } from '@shared/addresses.ts'
import { type ApiForwardingSettings, createApiForwarding } from './api-forwarding.ts'
import { blocked } from './refusals.ts'
import { serveRendererFile } from './renderer-files.ts'

export interface AppProtocolHandler {
  (request: SchemeRequest): Promise<Response>
  /** Ends every forwarded call in flight. */
  abortSessionRequests(): void
}

export function createAppProtocolHandler(
  config: ApiForwardingSettings & { rendererFolder: string },
): AppProtocolHandler {
  const { forward, abortSessionRequests } = createApiForwarding(config)
  const initiators = new Set([null, APP_ORIGIN, config.developmentOrigin])

  async function handle(request: SchemeRequest): Promise<Response> {
    if (!URL.canParse(request.url)) return blocked()
    const url = new URL(request.url)
    const ours = url.protocol === 'quorvane-app:' && url.host === 'app' && !url.username && !url.password
    if (!ours || !initiators.has(request.initiator)) return blocked()
    return url.pathname.startsWith('/api/')
      ? forward(request, url)
      : serveRendererFile(config.rendererFolder, request)
  }
  return Object.assign(handle, { abortSessionRequests })
}
