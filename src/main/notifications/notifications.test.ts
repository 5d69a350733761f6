import { expect, test } from 'vitest'
import { ADA } from '../testing/fake-api.ts'
import { startApplication } from '../testing/start-application.ts'

const request = { id: 'n1', title: 't'.repeat(81), body: 'b'.repeat(241), route: '/decisions' }

test('a banner is cut to size, and its click leads back to the window', async () => {
  const { signIn, invoke, banners, windows, log } = await startApplication()
  await signIn(ADA)
  await invoke('notifications:show', request)
  expect([banners[0]!.title.length, banners[0]!.body.length]).toEqual([80, 240])
  const [window] = windows
  window!.state.minimized = true
  log.length = 0
  banners[0]!.clicked()
  expect(log).toEqual(['restore', 'show', 'focus'])
  expect(window!.pushed.at(-1)).toEqual({
    channel: 'notifications:onOpen',
    payload: { id: 'n1', route: '/decisions' },
  })
  window!.close()
  banners[0]!.clicked()
  expect(log).toHaveLength(3)
})

test('a refused banner is remembered', async () => {
  const { signIn, invoke, banners, windows } = await startApplication()
  await signIn(ADA)
  await invoke('notifications:show', request)
  banners[0]!.failed('Not allowed.')
  await invoke('notifications:show', request)
  expect(windows[0]!.pushed.at(-1)).toEqual({
    channel: 'notifications:onFailed',
    payload: { message: 'Not allowed.' },
  })
  expect(await invoke('notifications:status')).toEqual({ lastFailure: 'Not allowed.' })
})

test.each([
  [3, '3'],
  [1000, '1000'],
  [0, ''],
  [-1, ''],
  [Number.POSITIVE_INFINITY, ''],
  ['3', ''],
  [undefined, ''],
])('the unread count %s shows as "%s", signed in or not', async (count, badge) => {
  const { send, log } = await startApplication()
  send('notifications:setUnread', count)
  expect(log.at(-1)).toBe(`badge ${badge}`)
})
