import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesktopGate } from '../security/gate.ts'
import { fakePlatform } from '../testing/fake-platform.ts'
import { ApplicationWindow } from '../window/application-window.ts'
import { registerDesktopUpdates } from './updates.ts'

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
})

function setUp({ supported = true, feedUrl = 'https://updates.example/feed' } = {}) {
  const desktop = fakePlatform({ userData: '/nowhere' })
  const gate = createDesktopGate(desktop.platform.bridge)
  gate.configureIpcAuthorization(
    async () => {},
    () => 'ada',
  )
  const client = {
    supported,
    check: vi.fn(
      async (): Promise<{ available: boolean; version?: string }> => ({ available: true, version: '2.0.0' }),
    ),
    download: vi.fn(async () => {}),
    quitAndInstall: vi.fn(),
  }
  const work = { busy: false }
  const updates = registerDesktopUpdates({
    gate,
    client,
    feedUrl,
    appVersion: '1.2.3',
    window: new ApplicationWindow(),
    mayInstall: () => !work.busy,
    now: Date.now,
  })
  return { ...updates, client, work, invoke: desktop.invoke }
}

test('a build that cannot update itself says so and schedules nothing', async () => {
  const { invoke, start, client } = setUp({ supported: false })
  start()
  await vi.advanceTimersByTimeAsync(20_000_000)
  expect(await invoke('updates:status')).toEqual({ status: 'idle', version: '1.2.3', supported: false })
  expect(await invoke('updates:check')).toEqual({
    status: 'error',
    message: 'Updates apply to the installed app, not a development or local test build.',
  })
  expect(client.check).not.toHaveBeenCalled()
})

test('the founder checks, downloads and installs, each in its turn', async () => {
  const { invoke, client, work } = setUp()
  await expect(invoke('updates:download')).rejects.toThrow('Check for an available update first.')
  await expect(invoke('updates:install')).rejects.toThrow('Download the update first.')
  const found = { checkedAt: '1970-01-01T00:00:00.000Z', nextVersion: '2.0.0' }
  expect(await invoke('updates:check')).toEqual({ status: 'available', ...found })
  expect(client.download).not.toHaveBeenCalled()
  await invoke('updates:download')
  expect(await invoke('updates:check')).toEqual({ status: 'downloaded', ...found })
  expect(client.check).toHaveBeenCalledTimes(1)
  work.busy = true
  await expect(invoke('updates:install')).rejects.toThrow(
    'Finish or stop your active work before installing the update.',
  )
  expect(client.quitAndInstall).not.toHaveBeenCalled()
  work.busy = false
  await invoke('updates:install')
  expect(client.quitAndInstall).toHaveBeenCalled()
})

test('a check that ends after a download leaves the download', async () => {
  const { check, invoke, client, state } = setUp()
  await check()
  let answer = (_: { available: boolean }) => {}
  client.check.mockReturnValueOnce(
    new Promise(resolve => {
      answer = resolve
    }),
  )
  let downloaded = () => {}
  client.download.mockReturnValueOnce(
    new Promise(resolve => {
      downloaded = resolve
    }),
  )
  const download = invoke('updates:download')
  const late = check()
  downloaded()
  await download
  answer({ available: false })
  expect((await late).status).toBe('downloaded')
  expect(state().status).toBe('downloaded')
})

test('failures are sentences, and the next check starts over', async () => {
  const { check, invoke, client } = setUp()
  await check()
  client.download.mockRejectedValueOnce(new Error('disk full'))
  await expect(invoke('updates:download')).rejects.toThrow('The update could not be downloaded.')
  client.check.mockRejectedValueOnce(new Error('no route'))
  expect(await check()).toEqual({
    status: 'error',
    message: 'Could not check for an update. Try again.',
    checkedAt: '1970-01-01T00:00:00.000Z',
  })
  expect((await check()).status).toBe('available')
})

test.each([['http://updates.example/'], ['https://ada:pw@updates.example/']])(
  'never asks the feed %s',
  async feedUrl => {
    const { check, client } = setUp({ feedUrl })
    expect((await check()).status).toBe('error')
    expect(client.check).not.toHaveBeenCalled()
  },
)

test('scheduled checks download what they find', async () => {
  const { start, client } = setUp()
  const stop = start()
  await vi.advanceTimersByTimeAsync(29_999)
  expect(client.check).not.toHaveBeenCalled()
  client.check.mockResolvedValueOnce({ available: false })
  await vi.advanceTimersByTimeAsync(1)
  expect(client.download).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(14_400_000)
  expect(client.download).toHaveBeenCalledTimes(1)
  stop()
})
