// Without a window nobody signs in here. The application works for whoever signed in to the server of this machine in a
// browser, and hears from that server, which has proven itself, when that changes.
import type { ReadableStream } from 'node:stream/web'
import { setTimeout as wait } from 'node:timers/promises'
import type { ApiFetch } from '../transport/api-fetch.ts'
import type { DesktopAuthService } from './sign-in.ts'

const RETRY_MS = 500

export function followBrowserSignIn({
  apiOrigin,
  auth,
  fetch,
}: {
  apiOrigin: string
  auth: DesktopAuthService
  fetch: ApiFetch
}) {
  async function listen() {
    const request = new Request(`${apiOrigin}/api/auth/application-session`)
    const token = auth.getToken()
    if (token) request.headers.set('authorization', `Bearer ${token}`)
    const answer = await fetch(request)
    if (!answer.ok || !answer.body) return
    let text = ''
    for await (const piece of (answer.body as ReadableStream).pipeThrough(new TextDecoderStream())) {
      const events = (text + piece).split('\n\n')
      text = events.pop()!
      for (const event of events) await auth.adopt(JSON.parse(event.slice('data: '.length)))
    }
  }

  /** The server may be starting, or gone for a moment: what is in hand goes on. */
  async function follow(): Promise<never> {
    for (;;) {
      await listen().catch(() => {})
      await wait(RETRY_MS)
    }
  }
  void follow()
}
