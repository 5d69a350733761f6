import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Agent, request } from 'undici'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { provenConnector } from '../own-server/client.ts'
import { keyFile } from '../own-server/key.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

let server: TestServer
let ahead = 0

beforeAll(async () => {
  server = await startTestServer({ now: () => new Date(Date.now() + ahead) })
})
afterAll(() => server.close())

const send = (email: string) =>
  server.post('/api/auth/email-otp/send-verification-otp', { email, type: 'sign-in' })
const enter = (email: string, otp: string) => server.post('/api/auth/sign-in/email-otp', { email, otp })
const getSession = (headers: Record<string, string>) =>
  fetch(`${server.address}/api/auth/get-session`, { headers })
const bearer = (token: string) => ({ authorization: `Bearer ${token}` })
const DOOR = '/at/b7e6ee3c-3e51-4c3c-9d0e-6f1f7f0f4a11'
const wrong = (code: string) => (code === '000000' ? '000001' : '000000')

describe('signing in by code', () => {
  it('gives a token that names its account, and ends it at sign-out', async () => {
    const token = await server.signIn('ada@example.com')
    expect(token).toMatch(/^[\w-]+\.[\w-]+$/)
    expect(await (await getSession(bearer(token))).json()).toMatchObject({
      user: { email: 'ada@example.com' },
    })
    await server.post('/api/auth/sign-out', {}, bearer(token))
    expect(await (await getSession(bearer(token))).json()).toBeNull()
  })

  it.each(['ada', 'a da@example.com', 'ada\u001b[2J@example.com', 'ada@example.com\u202e.x'])(
    'prints nothing into the terminal for %j',
    async email => {
      expect((await send(email)).status).toBe(400)
    },
  )

  it('takes a code once, and not after ten minutes', async () => {
    await send('once@example.com')
    const code = server.codes.get('once@example.com')!
    expect((await enter('once@example.com', code)).status).toBe(200)
    expect((await enter('once@example.com', code)).status).toBe(400)
    await send('once@example.com')
    ahead = 11 * MINUTE
    expect((await enter('once@example.com', server.codes.get('once@example.com')!)).status).toBe(400)
    ahead = 0
  })

  it('stops after five wrong codes, also when they come at once', async () => {
    await send('guess@example.com')
    const code = server.codes.get('guess@example.com')!
    const answers = await Promise.all(
      Array.from({ length: 9 }, () => enter('guess@example.com', wrong(code))),
    )
    expect(answers.filter(answer => answer.status === 429)).toHaveLength(4)
    expect((await enter('guess@example.com', code)).status).toBe(429)
  })

  it('stops sending codes to one address for a while', async () => {
    for (let sent = 0; sent < 5; sent++) expect((await send('often@example.com')).status).toBe(200)
    expect((await send('often@example.com')).status).toBe(429)
    ahead = 16 * MINUTE
    expect((await send('often@example.com')).status).toBe(200)
    ahead = 0
  })

  it('leaves a founder’s code alone, whatever others do with the same address', async () => {
    const email = 'victim@example.com'
    const from = (door: string) => ({
      send: () => server.post(`${door}/api/auth/email-otp/send-verification-otp`, { email, type: 'sign-in' }),
      enter: (otp: string) => server.post(`${door}/api/auth/sign-in/email-otp`, { email, otp }),
    })
    const founder = from(DOOR)
    await founder.send()
    const code = server.codes.get(email)!
    for (let tried = 0; tried < 8; tried++) {
      await send(email)
      await enter(email, wrong(code))
    }
    expect((await enter(email, code)).status).not.toBe(200)
    expect((await founder.enter(code)).status).toBe(200)
  })

  it('gives strangers only so many codes, and the founder’s browser and application theirs all the same', async () => {
    const flooded = await startTestServer()
    const email = 'ada@example.com'
    const send = '/api/auth/email-otp/send-verification-otp'
    await flooded.post(`${DOOR}${send}`, { email, type: 'sign-in' })
    await flooded.post(`${DOOR}/api/auth/sign-in/email-otp`, { email, otp: flooded.codes.get(email) })

    const printed = vi.spyOn(console, 'log').mockReturnValue()
    // They change their door and the address all the time, and would like the founder to come to their own port.
    const answers = await Promise.all(
      Array.from({ length: 120 }, (_, number) =>
        request(`${flooded.address}/at/stranger-door-number-${number}${send}`, {
          method: 'POST',
          headers: { host: 'localhost:6666' },
          body: JSON.stringify({
            email: number % 2 ? email : `stranger-${number}@example.com`,
            type: 'sign-in',
          }),
        }),
      ),
    )
    expect(answers.filter(answer => answer.statusCode === 200)).toHaveLength(100)
    expect((await flooded.post(`${DOOR}${send}`, { email, type: 'sign-in' })).status).toBe(200)
    const application = new Agent({ connect: provenConnector(keyFile(flooded.folder)) })
    const { statusCode } = await request(`${flooded.address}${send}`, {
      dispatcher: application,
      method: 'POST',
      body: JSON.stringify({ email: 'new@example.com', type: 'sign-in' }),
    })
    expect(statusCode).toBe(200)
    await application.destroy()

    // In a new browser, the address in the terminal helps.
    const [, address, ticket] = /(http\S+)\/\?ticket=(\S+)$/.exec(printed.mock.lastCall![0])!
    expect(address).toBe(flooded.address)
    const ask = (shown: object) =>
      flooded.post(`/at/another-browser-of-hers${send}`, { email, type: 'sign-in', ...shown })
    expect([(await ask({})).status, (await ask({ ticket })).status]).toEqual([429, 200])
    await flooded.close()
  })

  it('forgets what a clock that ran ahead has left', async () => {
    ahead = 90 * DAY
    for (let sent = 0; sent < 5; sent++) await send('ahead@example.com')
    const code = server.codes.get('ahead@example.com')!
    const token = await server.signIn('later@example.com')
    ahead = 0
    expect((await enter('ahead@example.com', code)).status).toBe(400)
    expect(await (await getSession(bearer(token))).json()).toBeNull()
    expect((await send('ahead@example.com')).status).toBe(200)
    expect((await enter('ahead@example.com', server.codes.get('ahead@example.com')!)).status).toBe(200)
  })

  it('keeps neither tokens nor codes', async () => {
    const token = await server.signIn('secret@example.com')
    await send('secret@example.com')
    const files = ['records.sqlite', 'records.sqlite-wal'].map(name => readFile(join(server.folder, name)))
    const stored = Buffer.concat(await Promise.all(files))
    expect(stored.includes('secret@example.com')).toBe(true)
    expect(stored.includes(token.split('.')[1]!)).toBe(false)
  })
})

describe('a token that has served its time', () => {
  it('is replaced, and works until the new one was used and a minute has passed', async () => {
    const old = await server.signIn('rotate@example.com')
    expect((await getSession(bearer(old))).headers.get('set-auth-token')).toBeNull()
    ahead = 8 * DAY
    const answers = await Promise.all([getSession(bearer(old)), getSession(bearer(old))])
    const [next, again] = answers.map(answer => answer.headers.get('set-auth-token')!)
    // Answers that overtake each other must not leave the client with a dead token.
    expect(again).toBe(next)
    expect(next).not.toBe(old)

    ahead += DAY
    expect(await (await getSession(bearer(old))).json()).not.toBeNull()
    expect(await (await getSession(bearer(next!))).json()).not.toBeNull()
    expect(await (await getSession(bearer(old))).json()).not.toBeNull()
    ahead += 2 * MINUTE
    expect(await (await getSession(bearer(old))).json()).toBeNull()
    expect(await (await getSession(bearer(next!))).json()).not.toBeNull()
    ahead = 0
  })

  it('serves a device that is at work whenever it asks, for as long as that lasts', async () => {
    const old = await server.signIn('busy@example.com')
    let next: string | null = null
    for (ahead = 9 * DAY; ahead < 100 * DAY; ahead += 9 * DAY) {
      const answer = await getSession(bearer(old))
      expect(await answer.json()).not.toBeNull()
      next = answer.headers.get('set-auth-token')
    }
    expect(await (await getSession(bearer(next!))).json()).not.toBeNull()
    ahead = 0
  })
})

describe('a plain browser', () => {
  const rows: [string, Record<string, string>, number][] = [
    ['its own page', { origin: 'SELF' }, 200],
    ['a foreign site', { origin: 'https://evil.example' }, 403],
    ['a foreign page on this machine', { origin: 'http://localhost:5999' }, 403],
    ['no origin at all', {}, 403],
  ]
  it.each(rows)('may change things with its cookie from %s', async (_from, headers, status) => {
    const email = 'cookie@example.com'
    const page = { origin: server.address }
    await server.post(`${DOOR}/api/auth/email-otp/send-verification-otp`, { email, type: 'sign-in' }, page)
    const otp = server.codes.get(email)
    const answer = await server.post(`${DOOR}/api/auth/sign-in/email-otp`, { email, otp }, page)
    const setCookie = answer.headers.get('set-cookie')!
    // Other programs of this machine hear of no cookie below a path that they don't know.
    expect(setCookie).toContain(`; Path=${DOOR}/; HttpOnly; SameSite=Strict`)
    const cookie = setCookie.split(';')[0]!
    const origin = headers.origin === 'SELF' ? { origin: server.address } : headers
    const change = `${DOOR}/trpc/updateAccountTimezone`
    const call = await server.post(change, { timezone: 'UTC' }, { cookie, ...origin })
    expect(call.status).toBe(status)
    ahead += 16 * MINUTE
  })
})
