// Every request of an offscreen page is asked about before it leaves. Answers come through the border like those of
// the window: over the debugging pipe a large one would end the browser.
import type { DevToolsSession } from '../browser/devtools.ts'
import type { OffscreenOptions, OffscreenRequest } from '../platform.ts'
import type { AddressTranslation } from '../schemes/addresses.ts'
import type { Border, BorderClient } from '../schemes/border.ts'
import { Signal } from '../signals.ts'

const TICKET = 'x-quorvane-ticket'
const LONGEST_OVER_PIPE = 8 * 1024 * 1024

export class OffscreenRequests {
  readonly failed = new Signal<[OffscreenRequest & { blocked: boolean }]>()
  readonly client: BorderClient
  readonly #addresses: AddressTranslation
  readonly #ask: OffscreenOptions['onRequest']
  readonly #answers = new Map<string, Response>()
  #document: { url: string; html: string } | undefined

  constructor(border: Border, addresses: AddressTranslation, ask: OffscreenOptions['onRequest']) {
    this.#addresses = addresses
    this.#ask = ask
    this.client = border.admit(async ({ headers }) => {
      const ticket = headers.get(TICKET) ?? ''
      const answer = this.#answers.get(ticket)
      this.#answers.delete(ticket)
      return answer ?? new Response('Blocked', { status: 403 })
    })
  }

  /** The one navigation that the page may make, until it is loaded; the browser may ask for it more than once. */
  expect(document: { url: string; html: string } | undefined): void {
    this.#document = document
  }

  /** `mainFrame` is known for the page's own session; frames of other sites have none in theirs. */
  async follow(devtools: DevToolsSession, mainFrame?: string): Promise<void> {
    const asked = new Map<string, OffscreenRequest>()
    devtools.on('Network.requestWillBeSent', ({ requestId, request, type }) => {
      asked.set(requestId, {
        url: this.#addresses.fromPage(request.url),
        kind: (type ?? 'Other').toLowerCase(),
      })
    })
    devtools.on('Network.loadingFinished', ({ requestId }) => void asked.delete(requestId))
    devtools.on('Network.loadingFailed', ({ requestId, blockedReason, canceled }) => {
      const request = asked.get(requestId)
      asked.delete(requestId)
      if (request && (blockedReason || !canceled))
        this.failed.emit({ ...request, blocked: Boolean(blockedReason) })
    })
    // A frame that the page's policy forbids never becomes a request.
    devtools.on('Audits.issueAdded', ({ issue: { details } }) => {
      const { blockedURL: url, violatedDirective } = details.contentSecurityPolicyIssueDetails ?? {}
      if (url && violatedDirective === 'frame-src')
        this.failed.emit({ url: this.#addresses.fromPage(url), kind: 'document', blocked: true })
    })
    devtools.on('Fetch.authRequired', ({ requestId }) => {
      const { username, password } = this.client
      devtools.tell('Fetch.continueWithAuth', {
        requestId,
        authChallengeResponse: { response: 'ProvideCredentials', username, password },
      })
    })
    devtools.on('Fetch.requestPaused', async ({ requestId, request, resourceType, frameId }) => {
      const url = this.#addresses.fromPage(request.url)
      const navigation = resourceType === 'Document' && frameId === mainFrame
      // The browser's own wish, not the page's.
      if (resourceType === 'Other' && url.endsWith('/favicon.ico'))
        return devtools.tell('Fetch.fulfillRequest', { requestId, responseCode: 204 })
      const answer = navigation ? this.#takeDocument(url) : await this.#answer(url, resourceType)
      if (answer === 'block')
        return devtools.tell('Fetch.failRequest', {
          requestId,
          errorReason: navigation ? 'Aborted' : 'BlockedByClient',
        })
      const short = this.#shortText(answer, navigation)
      if (short !== undefined)
        return devtools.tell('Fetch.fulfillRequest', {
          requestId,
          responseCode: answer.status,
          responseHeaders: [...answer.headers].map(([name, value]) => ({ name, value })),
          body: Buffer.from(this.#addresses.toPage(short)).toString('base64'),
        })
      this.#answers.set(requestId, answer)
      const headers = Object.entries(request.headers).map(([name, value]) => ({ name, value }))
      devtools.tell('Fetch.continueRequest', {
        requestId,
        headers: [...headers, { name: TICKET, value: requestId }],
      })
    })
    await Promise.all([
      devtools.send('Network.enable', {}),
      devtools.send('Audits.enable'),
      devtools.send('Fetch.enable', { handleAuthRequests: true, patterns: [{ urlPattern: '*' }] }),
    ])
  }

  #takeDocument(url: string): Response | 'block' {
    const document = this.#document
    if (document?.url !== url) return 'block'
    return new Response(document.html, { headers: { 'content-type': 'text/html; charset=utf-8' } })
  }

  /** Usual documents and empty answers go over the pipe: most pages then never open a connection. */
  #shortText(answer: Response, isDocument: boolean): string | undefined {
    if (!answer.body) return ''
    const html = isDocument ? this.#document?.html : undefined
    return html && html.length <= LONGEST_OVER_PIPE ? html : undefined
  }

  async #answer(url: string, kind: string): Promise<Response | 'block'> {
    // Only addresses of our schemes can be answered; no other ever leaves this machine.
    try {
      const answer = await this.#ask({ url, kind: kind.toLowerCase() })
      return this.#addresses.toPage(url) === url ? 'block' : answer
    } catch {
      return 'block'
    }
  }
}
