import { describe, expect, test, vi } from 'vitest'
import { ADA, BEN, CODE, fakeApi } from '../testing/fake-api.ts'
import { createDesktopAuthService } from './sign-in.ts'

/** A stored token whose writes the test can hold back. */
function memoryStore(token: string | null = null) {
  const store = {
    token,
    writes: [] as (string | null)[],
    read: async () => store.token,
    async write(value: string | null) {
      store.writes.push(value)
      store.token = value
    },
  }
  return store
}

async function setUp({ saved, isAtWork = () => false }: { saved?: string; isAtWork?(): boolean } = {}) {
  const api = fakeApi(ADA, BEN)
  const store = memoryStore(saved ?? null)
  const auth = createDesktopAuthService({ apiOrigin: 'http://api.test', store, fetch: api.fetch, isAtWork })
  const heard: (string | null)[] = []
  auth.subscribe(session => heard.push(session?.user.email ?? null))
  await auth.initialize()
  return { api, store, auth, heard }
}

const SESSION = '/api/auth/get-session'
const sessionOf = (email: string, headers: Record<string, string> = {}) =>
  Response.json({ user: { id: 'user_ada', email }, session: { expiresAt: 'later' } }, { headers })

/** An answer that waits until the test lets it go. */
function held() {
  let give: (answer: Response) => void = () => {}
  const answer = new Promise<Response>(resolve => {
    give = resolve
  })
  return { answer: () => answer, give: (response: Response) => give(response) }
}

describe('signing in', () => {
  test('keeps the token, tells the listeners, and never shows the token', async () => {
    const { auth, store, heard } = await setUp()
    const session = await auth.verifyOtp(ADA.email, CODE)
    expect(session).toEqual({
      user: { id: 'user_ada', email: ADA.email, name: 'Someone' },
      session: { expiresAt: '' },
    })
    expect(heard).toEqual([null, ADA.email])
    expect(store.token).toBe(auth.getToken())
    expect(store.writes).toEqual([null, 'token.1'])
  })

  test.each([
    ['ada@example', CODE],
    ['ada at@example.com', CODE],
    [`${'a'.repeat(243)}@example.com`, CODE],
    [ADA.email, '12345'],
    [ADA.email, '1234567'],
    [ADA.email, '123 56'],
    [ADA.email, '١٢٣٤٥٦'],
  ])('refuses %s with %s before anything changes', async (email, code) => {
    const { auth, api } = await setUp({ saved: 'saved.token' })
    await expect(auth.verifyOtp(email, code)).rejects.toThrow('Enter your email and six-digit code.')
    expect(auth.getToken()).toBe('saved.token')
    expect(api.calls).toEqual([])
  })

  test.each([
    [429, 'Too many attempts. Try again shortly.'],
    [503, 'Quorvane could not connect. Try again.'],
    [403, 'Sign-in could not be completed. Check the code and try again.'],
  ])('a %i leaves the founder signed out with a sentence', async (status, sentence) => {
    const { auth, api, store } = await setUp({ saved: 'saved.token' })
    api.instead.set('/api/auth/sign-in/email-otp', () => new Response(null, { status }))
    await expect(auth.verifyOtp(ADA.email, CODE)).rejects.toThrow(sentence)
    expect([auth.getToken(), auth.snapshot(), store.token]).toEqual([null, null, null])
  })

  test.each([
    ['no token', {}],
    ['a token without a dot', { 'set-auth-token': 'plain' }],
  ])('refuses an answer with %s', async (_name, headers: Record<string, string>) => {
    const { auth, api } = await setUp()
    api.instead.set('/api/auth/sign-in/email-otp', () => sessionOf(ADA.email, headers))
    await expect(auth.verifyOtp(ADA.email, CODE)).rejects.toThrow(
      'The server did not return a signed desktop session.',
    )
  })

  test('the second of two overlapping sign-ins wins', async () => {
    const { auth, api } = await setUp()
    const slow = held()
    api.instead.set('/api/auth/sign-in/email-otp', slow.answer)
    const first = auth.verifyOtp(ADA.email, CODE)
    const refused = expect(first).rejects.toThrow('Sign-in changed. Try again.')
    await vi.waitFor(() => expect(api.called('/api/auth/sign-in/email-otp')).toBe(1), 60_000)
    api.instead.clear()
    await auth.verifyOtp(BEN.email, CODE)
    slow.give(sessionOf(ADA.email, { 'set-auth-token': 'late.token' }))
    await refused
    expect(auth.snapshot()?.user.email).toBe(BEN.email)
  })
})

describe('refreshing', () => {
  test('without a token asks nobody', async () => {
    const { auth, api } = await setUp()
    expect(await auth.refresh()).toBeNull()
    expect(api.calls).toEqual([])
  })

  test('a server that can’t open its records says why', async () => {
    const { auth, api } = await setUp({ saved: 'old.token' })
    api.instead.set(SESSION, () => Response.json({ message: 'The file is empty.' }, { status: 503 }))
    await expect(auth.refresh()).rejects.toThrow('The file is empty.')
  })

  test('overlapping refreshes share one request, so no older token comes back', async () => {
    const { auth, api, store, heard } = await setUp({ saved: 'old.token' })
    api.instead.set(SESSION, () => sessionOf(ADA.email, { 'set-auth-token': 'new.token' }))
    await Promise.all([auth.refresh(), auth.refresh()])
    expect(api.called(SESSION)).toBe(1)
    expect([auth.getToken(), store.token]).toEqual(['new.token', 'new.token'])
    expect(heard).toEqual([ADA.email])
  })

  test.each([['x.'.padEnd(4097, 'x')], ['nodot']])('ignores an unacceptable rotation', async token => {
    const { auth, api } = await setUp({ saved: 'old.token' })
    api.instead.set(SESSION, () => sessionOf(ADA.email, { 'set-auth-token': token }))
    expect((await auth.refresh())?.user.email).toBe(ADA.email)
    expect(auth.getToken()).toBe('old.token')
  })

  test('an answer that arrives after a sign-out changes nothing', async () => {
    const { auth, api, store } = await setUp({ saved: 'old.token' })
    const slow = held()
    api.instead.set(SESSION, slow.answer)
    const refreshed = auth.refresh()
    await auth.signOut()
    slow.give(sessionOf(ADA.email, { 'set-auth-token': 'new.token' }))
    expect(await refreshed).toBeNull()
    expect([auth.getToken(), auth.snapshot(), store.token]).toEqual([null, null, null])
  })

  test('a sign-out while a rotated token is being written still leaves no token', async () => {
    const { auth, api, store } = await setUp({ saved: 'old.token' })
    api.instead.set(SESSION, () => sessionOf(ADA.email, { 'set-auth-token': 'new.token' }))
    const write = store.write
    store.write = async value => {
      if (value === 'new.token') void auth.clear()
      await write(value)
    }
    expect(await auth.refresh()).toBeNull()
    await vi.waitFor(() => expect(store.token).toBeNull(), 60_000)
  })

  test('a rotated token that cannot be written is not adopted', async () => {
    const { auth, api, store } = await setUp({ saved: 'old.token' })
    api.instead.set(SESSION, () => sessionOf(ADA.email, { 'set-auth-token': 'new.token' }))
    store.write = async () => {
      throw new Error('Unlock your system keychain to sign in to Quorvane.')
    }
    await expect(auth.refresh()).rejects.toThrow('Unlock your system keychain')
    expect(auth.getToken()).toBe('old.token')
  })

  test.each([
    ['a refused token', () => new Response(null, { status: 401 }), 'Sign-in could not be completed.'],
    ['an ended session', () => Response.json(null), null],
  ])('%s signs out', async (_name, answer, sentence) => {
    const { auth, api, store, heard } = await setUp({ saved: 'old.token' })
    api.instead.set(SESSION, answer)
    const refreshed = auth.refresh()
    if (sentence) await expect(refreshed).rejects.toThrow(sentence)
    else expect(await refreshed).toBeNull()
    expect(heard).toEqual([null])
    expect(store.token).toBeNull()
  })

  test('a refusal of a token that has been replaced signs nobody out', async () => {
    const { auth, api } = await setUp({ saved: 'old.token' })
    const slow = held()
    api.instead.set('/api/auth/email-otp/send-verification-otp', slow.answer)
    const sent = expect(auth.sendOtp(ADA.email)).rejects.toThrow()
    api.instead.set(SESSION, () => sessionOf(ADA.email, { 'set-auth-token': 'new.token' }))
    await auth.refresh()
    slow.give(new Response(null, { status: 401 }))
    await sent
    expect(auth.getToken()).toBe('new.token')
  })
})

test('signing out works without a connection', async () => {
  const { auth, api, store } = await setUp({ saved: 'old.token' })
  api.instead.set('/api/auth/sign-out', () => {
    throw new TypeError('fetch failed')
  })
  await auth.signOut()
  expect([auth.getToken(), store.token]).toEqual([null, null])
})

test('no answer within ten seconds is a failed connection', async () => {
  vi.useFakeTimers()
  try {
    const { auth, api } = await setUp()
    api.instead.set('/api/auth/email-otp/send-verification-otp', () => {
      const { signal } = api.calls.at(-1)!.request
      return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
    })
    const sent = expect(auth.sendOtp(ADA.email)).rejects.toThrow('Quorvane could not connect. Try again.')
    await vi.advanceTimersByTimeAsync(10_000)
    await sent
  } finally {
    vi.useRealTimers()
  }
})
