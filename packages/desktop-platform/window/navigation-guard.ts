import type { DevToolsSession } from '../browser/devtools.ts'
import type { NavigationAttempt } from '../platform.ts'
import type { AddressTranslation } from '../schemes/addresses.ts'
import type { BorderClient } from '../schemes/border.ts'
import type { FrameTree } from './frames.ts'

export interface NavigationRules {
  /** Navigations of the application itself are not asked about. */
  isOwn(url: string): boolean
  attempted(where: 'main' | 'sub', attempt: NavigationAttempt): void
}

/**
 * Holds every document request of a session until the rules have spoken; a cancelled one leaves the frame as it is.
 * The proxy's password is given here too: the browser keeps it for everything else that it loads.
 */
export async function guardNavigation(
  devtools: DevToolsSession,
  frames: FrameTree,
  addresses: AddressTranslation,
  client: BorderClient,
  rules: NavigationRules,
): Promise<void> {
  // A download asks for a document too, but no frame starts to navigate for it.
  const starting = new Map<string, string>()
  let tellsStarts = false
  devtools.on('Page.frameStartedNavigating', ({ frameId, url }) => {
    tellsStarts = true
    starting.set(frameId, url)
  })
  devtools.on('Fetch.requestPaused', ({ requestId, request, frameId, redirectedRequestId }) => {
    const url = addresses.fromPage(request.url)
    const where = frames.isMain(frameId) ? 'main' : 'sub'
    const isDownload = tellsStarts && !redirectedRequestId && !starting.get(frameId)?.startsWith(request.url)
    starting.delete(frameId)
    if (where === 'main' && isDownload) return devtools.tell('Fetch.continueRequest', { requestId })
    let cancelled = false
    const cancel = () => {
      cancelled = true
    }
    if (where === 'sub' || !rules.isOwn(url)) {
      const initiator = frames.initiator(frameId, request.headers.Referer)
      rules.attempted(where, { url, initiator, cancel })
    }
    if (cancelled) devtools.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    else devtools.tell('Fetch.continueRequest', { requestId })
  })
  devtools.on('Fetch.authRequired', ({ requestId, authChallenge }) => {
    const { username, password } = client
    devtools.tell('Fetch.continueWithAuth', {
      requestId,
      authChallengeResponse:
        authChallenge.source === 'Proxy'
          ? { response: 'ProvideCredentials', username, password }
          : { response: 'CancelAuth' },
    })
  })
  await devtools.send('Fetch.enable', {
    handleAuthRequests: true,
    patterns: [{ urlPattern: '*', resourceType: 'Document' }],
  })
}
