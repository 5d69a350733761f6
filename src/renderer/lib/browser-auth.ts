// In a plain browser the page signs in against the API server itself and the browser's cookies carry the
// session. Same shape as the desktop's `auth` group, so that nothing above needs to know which one it has.
import type { DesktopBridge } from '@shared/bridge.ts'
import { codePlace, type PublicSession } from '@shared/session.ts'

export function createBrowserAuth(
  origin: string,
  request: typeof fetch = (...args) => fetch(...args),
): DesktopBridge['auth'] {
  const listeners = new Set<(session: PublicSession | null) => void>()
  const push = (session: PublicSession | null) => {
    for (const listener of listeners) listener(session)
  }

  async function ask(path: string, body?: object): Promise<unknown> {
    const response = await request(`${origin}/api/auth/${path}`, {
      credentials: 'include',
      ...(body && {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(body),
      }),
    }).catch(() => {
      throw new Error('Quorvane could not connect. Try again.')
    })
    const answer: unknown = await response.json().catch(() => null)
    if (response.ok) return answer
    const message = (answer as { message?: unknown } | null)?.message
    throw new Error(typeof message === 'string' ? message : '')
  }

  const getSession = async () => (await ask('get-session')) as PublicSession | null
  return {
    getSession,
    async sendOtp(email) {
      // Stands in the address that the server's terminal shows while others ask for too many codes.
      const ticket = new URLSearchParams(window.location.search).get('ticket') ?? undefined
      return codePlace(await ask('email-otp/send-verification-otp', { email, type: 'sign-in', ticket }))
    },
    async verifyOtp(email, otp) {
      await ask('sign-in/email-otp', { email, otp })
      const session = await getSession()
      if (!session) throw new Error('')
      push(session)
      return session
    },
    async signOut() {
      try {
        await ask('sign-out', {})
        push(null)
      } catch (cause) {
        // Not signed out, unless the session had already ended.
        await getSession().then(push, () => {})
        throw cause
      }
    },
    onChanged(listener) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
  }
}
