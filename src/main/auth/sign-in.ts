// Signs the founder in by e-mail code and holds the session token, which never leaves the main process.
// Every local sign-out raises the epoch: whatever an operation of an older epoch still receives is dropped.
import { type CodePlace, codePlace, type PublicSession } from '@shared/session.ts'
import type { ProtectedTokenStore } from '../storage/protected-token-store.ts'
import type { ApiFetch } from '../transport/api-fetch.ts'
import { publicSession } from './public-session.ts'
import { createSignInRequests, handedToken } from './sign-in-requests.ts'

export type DesktopAuthService = ReturnType<typeof createDesktopAuthService>
type Listener = (session: PublicSession | null) => void

const isEmail = (value: string) => value.length <= 254 && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(value)

export function createDesktopAuthService({
  apiOrigin,
  store,
  fetch,
  isAtWork,
}: {
  apiOrigin: string
  store: ProtectedTokenStore
  fetch: ApiFetch
  /** While this device works with the token that is held. */
  isAtWork(): boolean
}) {
  const request = createSignInRequests(apiOrigin, fetch)
  const listeners = new Set<Listener>()
  let token: string | null = null
  let current: PublicSession | null = null
  let epoch = 0
  let writes: Promise<unknown> = Promise.resolve()
  let refreshing: { epoch: number; session: Promise<PublicSession | null> } | null = null

  const announce = () => {
    for (const listener of listeners) listener(current)
  }

  /** Writes run one at a time; one queued before a sign-out no longer touches the file. */
  function save(value: string | null): Promise<void> {
    const queuedAt = epoch
    const turn = writes.then(() => (epoch === queuedAt ? store.write(value) : undefined))
    writes = turn.catch(() => {})
    return turn
  }

  function clear(): Promise<void> {
    epoch++
    token = null
    current = null
    announce()
    return save(null)
  }

  /** Signs out when the server refuses the very token that is still held. */
  function signOutUnlessReplaced(sent: string | null) {
    const sentAt = epoch
    return async () => {
      // The refusal is what the caller hears; a file that cannot be deleted is refused again at the next start.
      if (sent && sent === token && epoch === sentAt) await clear().catch(() => {})
    }
  }

  async function readSession(sent: string): Promise<PublicSession | null> {
    const startedAt = epoch
    const answer = await request('get-session', { token: sent, onRefusedToken: signOutUnlessReplaced(sent) })
    const body = await answer.json()
    if (epoch !== startedAt) return current
    if (body === null) {
      await clear()
      return null
    }
    const session = publicSession(body)
    // A new token ends what works with the old one. That stays good until the new one is used, so it can wait.
    const rotated = isAtWork() ? null : handedToken(answer)
    if (rotated) await save(rotated)
    if (epoch !== startedAt) return current
    token = rotated ?? sent
    current = session
    announce()
    return session
  }

  return {
    getToken: () => token,
    snapshot: () => current,
    clear,

    subscribe(listener: Listener) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },

    async initialize() {
      const startedAt = epoch
      const saved = await store.read()
      if (epoch === startedAt) token = saved
    },

    /** One refresh at a time, shared by all who ask: two answers could otherwise put an older token back. */
    async refresh(): Promise<PublicSession | null> {
      if (!token) return null
      if (refreshing?.epoch !== epoch) {
        const started = { epoch, session: readSession(token) }
        refreshing = started
        const done = () => {
          if (refreshing === started) refreshing = null
        }
        started.session.then(done, done)
      }
      return refreshing.session
    },

    /** Goes on with a session that was opened for this application, or with none. */
    async adopt(given: string | null) {
      await clear()
      if (given) await readSession(given)
    },

    async sendOtp(email: string): Promise<CodePlace> {
      if (!isEmail(email)) throw new Error('Enter a valid email.')
      const answer = await request('email-otp/send-verification-otp', {
        token,
        body: { email, type: 'sign-in' },
        onRefusedToken: signOutUnlessReplaced(token),
      })
      return codePlace(await answer.json().catch(() => null))
    },

    async verifyOtp(email: string, otp: string): Promise<PublicSession> {
      if (!isEmail(email) || !/^[0-9]{6}$/.test(otp)) {
        throw new Error('Enter your email and six-digit code.')
      }
      const deleted = clear()
      const startedAt = epoch
      /** Waits for a step and gives up when another sign-in or sign-out came between. */
      const step = async <T>(waiting: Promise<T>): Promise<T> => {
        const value = await waiting
        if (epoch !== startedAt) throw new Error('Sign-in changed. Try again.')
        return value
      }

      await step(deleted)
      const answer = await step(request('sign-in/email-otp', { body: { email, otp } }))
      const signedIn = handedToken(answer)
      if (!signedIn) throw new Error('The server did not return a signed desktop session.')
      publicSession(await step(answer.json()))
      const confirmed = await step(request('get-session', { token: signedIn }))
      const session = publicSession(await step(confirmed.json()))
      await step(save(signedIn))

      token = signedIn
      current = session
      announce()
      return session
    },

    async signOut() {
      const given = token
      const deleted = clear()
      const revoked = given ? request('sign-out', { token: given, body: {} }) : undefined
      const [deletion] = await Promise.allSettled([deleted, revoked])
      if (deletion.status === 'rejected') throw deletion.reason
    },
  }
}
