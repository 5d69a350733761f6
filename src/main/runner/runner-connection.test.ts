import { beforeEach, describe, expect, test, vi } from 'vitest'
import { fakeRuntime } from '../testing/start-application.ts'
import { createRunnerConnection } from './runner-connection.ts'

function setUp() {
  const state = {
    account: null as string | null,
    token: null as string | null,
    studioStops: 0,
    forgotten: 0,
    catalog: async () => {},
  }
  const { runtime, runners, running, stopping } = fakeRuntime()
  const connection = createRunnerConnection({
    session: () =>
      state.account === null
        ? null
        : { user: { id: state.account, email: '', name: '' }, session: { expiresAt: '' } },
    token: () => state.token,
    studio: {
      isBusy: () => false,
      async stop() {
        state.studioStops++
      },
    },
    refreshCatalog: () => state.catalog(),
    forgetAccount: () => state.forgotten++,
    start: (sessionToken, onStatus) =>
      runtime.startDesktopRunner({ sessionToken, onStatus } as Parameters<
        typeof runtime.startDesktopRunner
      >[0]),
    onConnected: () => {},
    onReport: () => {},
  })
  /** A session change, and everything it leads to. */
  async function become(account: string | null, token: string | null) {
    Object.assign(state, { account, token })
    connection.connectRunner()
    await settle()
  }
  const settle = () => new Promise(done => setTimeout(done))
  const tokens = () => running().map(runner => runner.options.sessionToken)
  return { ...connection, state, runners, stopping, become, settle, tokens }
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

describe('the runner', () => {
  test('starts once for a burst of changes, with the last token', async () => {
    const runner = setUp()
    Object.assign(runner.state, { account: 'ada', token: 'a' })
    runner.connectRunner()
    runner.connectRunner()
    await runner.become('ada', 'b')
    expect(runner.runners).toHaveLength(1)
    expect(runner.tokens()).toEqual(['b'])
  })

  test('follows a rotated token and a sign-out', async () => {
    const runner = setUp()
    await runner.become('ada', 'a')
    await runner.become('ada', 'b')
    expect(runner.tokens()).toEqual(['b'])
    await runner.become(null, null)
    expect(runner.tokens()).toEqual([])
    expect(runner.state.forgotten).toBe(1)
  })

  test('sleeps with the device', async () => {
    const runner = setUp()
    await runner.become('ada', 'a')
    runner.suspend()
    await runner.settle()
    expect(runner.tokens()).toEqual([])
    runner.resume()
    await runner.settle()
    expect(runner.tokens()).toEqual(['a'])
  })

  test.each<[string, (runner: ReturnType<typeof setUp>) => unknown]>([
    ['the application quits', runner => runner.shutDown()],
    ['the founder signs out', ({ state }) => Object.assign(state, { token: null })],
    ['another account signs in', ({ state }) => Object.assign(state, { account: 'ben' })],
    ['the device is suspended', runner => runner.suspend()],
  ])('does not start when %s while the catalog is read', async (_name, interrupt) => {
    const runner = setUp()
    runner.state.catalog = async () => void interrupt(runner)
    await runner.become('ada', 'a')
    expect(runner.runners).toEqual([])
  })

  test('a failed start is reported, and the next attempt works', async () => {
    const runner = setUp()
    runner.state.catalog = async () => {
      throw new Error('Could not verify workspace access.')
    }
    await runner.become('ada', 'a')
    expect([runner.status(), runner.tokens()]).toEqual(['disconnected', []])
    runner.state.catalog = async () => {}
    await runner.become('ada', 'a')
    expect(runner.tokens()).toEqual(['a'])
  })
})

describe('running design work', () => {
  test('survives every attempt that changes nothing, also while no runner can start', async () => {
    const runner = setUp()
    runner.state.catalog = async () => {
      throw new Error('offline')
    }
    await runner.become('ada', 'a')
    const stops = runner.state.studioStops
    await runner.become('ada', 'a')
    await runner.become('ada', 'a')
    expect(runner.state.studioStops).toBe(stops)
  })

  test('ends with its token, its account, and on suspension', async () => {
    const runner = setUp()
    await runner.become('ada', 'a')
    const stopsAfter = async (change: Promise<void>) => {
      const before = runner.state.studioStops
      await change
      return runner.state.studioStops - before
    }
    expect(await stopsAfter(runner.become('ada', 'b'))).toBe(1)
    expect(await stopsAfter(runner.become('ben', 'c'))).toBe(1)
    runner.suspend()
    expect(await stopsAfter(runner.settle() as Promise<void>)).toBe(1)
  })
})
