// Every invocation of the channel table meets every hostile caller here: a new channel is covered at birth.
import { readdirSync } from 'node:fs'
import type { BridgeEvent } from '@quorvane/desktop-platform'
import { BRIDGE } from '@shared/bridge.ts'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ADA, BEN } from '../testing/fake-api.ts'
import { startApplication } from '../testing/start-application.ts'

interface Operation {
  channel: string
  group: string
  /** The arguments that name a workspace. */
  scopes: number[]
}

/**
 * Flattens the bridge table into one entry for each invocation, named "group:name" as the gate's
 * channels are. The scopes are the positions of the 'scope' checks: checks of 'scope', something
 * else and 'scope' give [0, 2].
 */
const OPERATIONS: Operation[] = Object.entries(BRIDGE).flatMap(([group, members]) =>
  Object.entries(members).flatMap(([name, entry]) =>
    entry.kind === 'invoke'
      ? [
          {
            channel: `${group}:${name}`,
            group,
            scopes: entry.checks.flatMap((check: unknown, position: number) =>
              check === 'scope' ? [position] : [],
            ),
          },
        ]
      : [],
  ),
)
const MESSAGES = Object.entries(BRIDGE).flatMap(([group, members]) =>
  Object.entries(members).flatMap(([name, entry]) => (entry.kind === 'send' ? [`${group}:${name}`] : [])),
)
/**
 * The gate lets the auth channels run without an account, so the tests below, which expect a
 * refusal or a signed-in account, leave them out.
 */
const PRIVILEGED = OPERATIONS.filter(({ group }) => group !== 'auth')

const PAGE = 'quorvane-app://app/index.html'
/**
 * Without a parent the frame counts as a main frame, so the address alone decides whether it is
 * accepted.
 */
const frame = (url: string, parent: BridgeEvent['senderFrame'] = null): BridgeEvent => ({
  senderFrame: { url, parent },
})
/**
 * Each sender misses the trusted page in its own way. The embedded frame has the right address but
 * a parent, the web page has the right host and path but another protocol, and the empty address
 * cannot be parsed at all.
 */
const FOREIGN: [string, BridgeEvent][] = [
  ['no frame', { senderFrame: null }],
  ['a frame of the page', frame(PAGE, { url: PAGE, parent: null })],
  ['a studio document', frame('quorvane-studio://set-1/index.html')],
  ['another page of the application', frame('quorvane-app://app/other.html')],
  ['another host of the scheme', frame('quorvane-app://elsewhere/index.html')],
  ['a web page', frame('https://app/index.html')],
  ['no address', frame('')],
]

type Application = Awaited<ReturnType<typeof startApplication>>
let application: Application

/** Three arguments of the same kind: whichever of them the operation reads, it reads this. */
const everywhere = (value: unknown) => [value, value, value]

// A new application for each test keeps sign-ins, recorded calls and files from carrying over to
// the next one.
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  application = await startApplication()
})

test('every operation and message of the table is served', () => {
  // Comparing the whole lists works in both directions: an operation without a handler fails, and
  // so does a handler that the table does not name. Sorting makes the order of registration
  // irrelevant.
  expect([...application.handlers.keys()].sort()).toEqual(OPERATIONS.map(({ channel }) => channel).sort())
  expect([...application.messages.keys()].sort()).toEqual([...MESSAGES].sort())
})

test.each(OPERATIONS)('$channel refuses every other sender', async ({ channel }) => {
  await application.signIn(ADA)
  // Counted after the sign-in, so that only calls caused by the refused invocations would change
  // the number.
  const calls = application.api.calls.length
  for (const [name, sender] of FOREIGN) {
    const call = application.invokeFrom(sender, channel, ...everywhere('x'))
    await expect(call, name).rejects.toThrow('Untrusted desktop frame.')
  }
  expect(application.api.calls).toHaveLength(calls)
})

test.each(MESSAGES)('%s refuses every other sender', channel => {
  // A copy, because a log compared with itself would match whatever had been added to it.
  const before = [...application.log]
  for (const [name, sender] of FOREIGN) {
    // Messages have no answer to reject, so the gate's refusal is thrown straight out of the send.
    // That is why a function is expected to throw here, where the invocations expect a rejection.
    expect(() => application.send(channel, 'dark', sender), name).toThrow('Untrusted desktop frame.')
  }
  expect(application.log).toEqual(before)
})

describe.each(PRIVILEGED)('$channel', ({ channel, scopes }) => {
  test('refuses while signed out, without asking the server', async () => {
    await expect(application.invoke(channel, ...everywhere('northwind'))).rejects.toThrow('Sign in first.')
    // Holds for the whole life of this application, so its start must not have called the server
    // either.
    expect(application.api.calls).toEqual([])
  })

  test('gives nothing to the account that signed in while it ran', async () => {
    await application.signIn(ADA)
    // Whatever the operation waits for, the other account is there when it comes back.
    const operation = application.invoke(channel, ...everywhere('northwind'))
    // The expectation is attached before the second sign-in, because the operation may reject
    // while that is still going on and would then count as an unhandled rejection. No message is
    // named, since the refusal can come from the gate, the catalog or the operation itself.
    const outcome = expect(operation).rejects.toThrow()
    await application.signIn(BEN)
    await outcome
  })

  test('never leaves the folders of the account', async () => {
    await application.signIn(ADA)
    const files = () => readdirSync(application.userData, { recursive: true }).map(String)
    const before = files()
    const attempts = [
      'bens-bakery',
      '../../ws_ben',
      '..',
      '/etc',
      'northwind/../../x',
      '\0',
      'x'.repeat(5_000_000),
    ]
    for (const attempt of attempts) {
      const args = everywhere(attempt)
      const outcome = await application.invoke(channel, ...args).then(
        () => 'answered',
        (error: Error) => error.message,
      )
      // Operations that name a workspace must refuse each of these values with one of the two
      // messages. The others may answer, and are held only to the limits below.
      if (scopes.length > 0)
        expect(outcome).toMatch(/unavailable to the signed-in account|^Invalid workspace slug$/)
      // The attempt of five million characters would break this limit if an error message repeated
      // its argument.
      expect(String(outcome).length).toBeLessThan(500)
    }
    const created = files().filter(file => !before.includes(file))
    // The settings file is the one new file allowed, whichever operation ran.
    expect(created.filter(file => file !== 'desktop-settings.json')).toEqual([])
  })

  test('survives arguments of the wrong kind', async () => {
    await application.signIn(ADA)
    for (const value of [undefined, null, 7, {}, [], { toString: null }, { workspaceSlug: 'northwind' }]) {
      // Answering and refusing are both accepted. A rejection becomes a plain value here, and an
      // error among them must at least carry a message.
      const outcome = await application.invoke(channel, ...everywhere(value)).catch(error => error)
      if (outcome instanceof Error) expect(outcome.message).not.toBe('')
    }
  })
})
