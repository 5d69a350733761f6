import { randomUUID } from 'node:crypto'
import { Agent, fetch as send } from 'undici'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { provenConnector } from '../own-server/client.ts'
import { keyFile } from '../own-server/key.ts'
import type { NativeRuntimes } from '../runner/records.ts'
import { SAMPLE_FOUNDER } from '../sample/sample-founder.ts'
import { connect, connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'
import { accountFor } from './sessions.ts'
import { terminalMailer } from './terminal-mailer.ts'

type RuntimesAnswer = { result: { data: NativeRuntimes } }

const DAY = 24 * 60 * 60 * 1000
const ADA = 'ada@example.com'
const BEN = 'ben@example.com'

let server: TestServer
let ahead = 0
const codes = new Map<string, string>()
// Who is told that agents work for another needn't wait for a device.
const options = { mailer: terminalMailer, now: () => new Date(Date.now() + ahead), runnerGraceMs: 600_000 }
const closing: (() => unknown)[] = []

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(line => {
    const [, email, code] = /^Sign-in code for (\S+): (\d+)$/.exec(line) ?? []
    if (email && code) codes.set(email, code)
  })
  server = await startTestServer(options)
})
afterEach(async () => {
  ahead = 0
  for (const close of closing.splice(0)) await close()
  await server.close()
})

/** A founder's own browser, signed in. */
async function browser(email: string) {
  const door = `/at/${randomUUID()}`
  const post = (path: string, body: object, cookie = '') =>
    server.post(`${door}/api/auth/${path}`, body, { origin: server.address, cookie })
  await post('email-otp/send-verification-otp', { email, type: 'sign-in' })
  const otp = server.codes.get(email) ?? codes.get(email)
  const answer = await post('sign-in/email-otp', { email, otp })
  const cookie = answer.headers.get('set-cookie')!.split(';')[0]!
  const read = (path: string) => fetch(`${server.address}${door}/${path}`, { headers: { cookie } })
  return {
    look: () => read('api/auth/get-session'),
    runtimes: async () =>
      ((await (await read('trpc/getNativeRuntimes')).json()) as RuntimesAnswer).result.data,
    signOut: () => post('sign-out', {}, cookie),
  }
}

/** The application on this machine, and every token that it was told to work with. */
async function application(held?: string) {
  const dispatcher = new Agent({ connect: provenConnector(keyFile(server.folder)) })
  const headers = held ? { authorization: `Bearer ${held}` } : {}
  const { body } = await send(`${server.address}/api/auth/application-session`, { dispatcher, headers })
  const told: (string | null)[] = []
  const listen = async () => {
    for await (const piece of body!.pipeThrough(new TextDecoderStream()))
      for (const [, token] of piece.matchAll(/^data: (.*)$/gm)) told.push(JSON.parse(token!))
  }
  listen().catch(() => {})
  closing.unshift(() => dispatcher.destroy())
  return { told, hears: (times: number) => until(() => told.length === times, `${times} tokens`) }
}

async function accountOf(token: string | null | undefined): Promise<string | undefined> {
  const headers = { authorization: `Bearer ${token}` }
  const answer = await fetch(`${server.address}/api/auth/get-session`, { headers })
  return ((await answer.json()) as { user: { email: string } } | null)?.user.email
}

it('works for whoever signed in last in a browser, one account at a time, and until they sign out', async () => {
  const { told, hears } = await application()
  await hears(1)
  const [adas, atHome] = [await browser(ADA), await browser(ADA)]
  await hears(2)
  expect([told[0], await accountOf(told[1])]).toEqual([null, ADA])

  const bens = await browser(BEN)
  await hears(3)
  expect([await accountOf(told[1]), await accountOf(told[2])]).toEqual([undefined, BEN])
  // Looking takes it from nobody.
  await atHome.look()
  const device = await connectDevice(connect(server.address, told[2]!))
  expect(await atHome.runtimes()).toMatchObject({ availability: 'offline', worksForAnother: 'last' })
  expect(await bens.runtimes()).toMatchObject({ availability: 'online' })
  device.disconnect()
  await bens.signOut()
  await hears(4)
  expect([told[3], await accountOf(told[2])]).toEqual([null, undefined])

  await adas.look()
  await hears(5)
  expect(await accountOf(told[4])).toBe(ADA)
  // A second browser of the same founder leaves the work that is in hand alone, and is the one that ends it.
  const again = await browser(ADA)
  await adas.signOut()
  expect(await accountOf(told[4])).toBe(ADA)
  await again.signOut()
  await hears(6)
  expect([told[5], await accountOf(told[4])]).toEqual([null, undefined])
})

it('goes on after a restart of either side', async () => {
  const adas = await browser(ADA)
  const first = await application()
  await first.hears(1)
  const token = first.told[0]!

  await server.server.close()
  server = await startTestServer({ ...options, folder: server.folder })
  const same = await application(token)
  expect(await accountOf(token)).toBe(ADA)
  const restarted = await application()
  await restarted.hears(1)
  expect([await accountOf(token), await accountOf(restarted.told[0])]).toEqual([undefined, ADA])
  await adas.signOut()
  await same.hears(1)
  expect(same.told).toEqual([null])
})

it('lives as long as the founder’s own sign-in', async () => {
  const adas = await browser(ADA)
  const { told, hears } = await application()
  await hears(1)
  ahead = 50 * DAY
  await adas.look()
  ahead = 100 * DAY
  expect(await accountOf(told[0])).toBe(ADA)
  ahead = 111 * DAY
  expect(await accountOf(told[0])).toBeUndefined()
})

it('is handed to nobody who can’t read the data folder', async () => {
  await browser(ADA)
  const answer = await fetch(`${server.address}/api/auth/application-session`)
  expect([answer.status, await answer.text()]).toEqual([404, expect.not.stringContaining('data:')])
})

describe('where anybody gets a code by mail', () => {
  it.each([
    ['the first account', {}, ADA, BEN],
    ['whom the machine’s settings name', { agentsFor: BEN }, BEN, ADA],
  ])('runs agents for %s alone', async (_, settings, served, other) => {
    await server.close()
    server = await startTestServer({
      ...settings,
      // Nobody signs in to the sample's own account.
      prepare: async ({ store }) => void accountFor(store, SAMPLE_FOUNDER),
    })
    const { told, hears } = await application()
    await browser(ADA)
    const bens = await browser(BEN)
    await hears(2)
    expect([await accountOf(told[1]), told.length]).toEqual([served, 2])
    const device = await connectDevice(connect(server.address, told[1]!))
    const others = other === BEN ? bens : await browser(other)
    expect(await others.runtimes()).toMatchObject({ worksForAnother: 'only' })
    device.disconnect()
  })

  it('takes agents from an account when the settings name another', async () => {
    await server.close()
    server = await startTestServer()
    const { told, hears } = await application()
    await browser(ADA)
    const bens = await browser(BEN)
    await hears(2)
    await server.server.close()
    server = await startTestServer({ folder: server.folder, agentsFor: BEN })
    const now = await application(told[1]!)
    await now.hears(1)
    await bens.look()
    await now.hears(2)
    expect([now.told[0], await accountOf(now.told[1])]).toEqual([null, BEN])
  })
})
