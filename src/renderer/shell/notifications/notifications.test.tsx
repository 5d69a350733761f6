import { CUT_OFF } from '@shared/studio/generation.ts'
import { act, screen, waitFor, within } from '@testing-library/react'
import { describe, expect, test, vi } from 'vitest'
import { newsAway } from '../../components/news-place.ts'
import { mapNotification } from '../../data/notifications.model.ts'
import { shownDesign } from '../../lib/shown-design.ts'
import { AppRoutes } from '../../routes.tsx'
import { type Answers, refusal } from '../../testing/api-stub.ts'
import { stubDesktop } from '../../testing/desktop-stub.ts'
import { renderScreen, WORKSPACE } from '../../testing/render-screen.tsx'
import { notification, SHELL_ANSWERS } from '../../testing/shell-answers.ts'
import { groupByDay } from './day-groups.ts'
import { age } from './display.ts'

const NOW = new Date(2026, 2, 8, 12).getTime()
const ago = (seconds: number, from = Date.now()) => new Date(from - seconds * 1000).toISOString()

function open(items: ReturnType<typeof notification>[], route = '/', answers: Answers = {}) {
  const unreadCount = items.filter(item => item.readAt === null).length
  return renderScreen(
    <AppRoutes />,
    {
      ...SHELL_ANSWERS,
      listNotifications: { items, unreadCount },
      markNotificationRead: null,
      markAllNotificationsRead: null,
      ...answers,
    } as Answers,
    { route },
  )
}

function stubBanners(focused: boolean) {
  vi.spyOn(document, 'hasFocus').mockReturnValue(focused)
  const show = vi.fn(async () => {})
  const setUnread = vi.fn()
  const bridge = stubDesktop({ notifications: { show, setUnread } })
  return { ...bridge, show, setUnread }
}

describe('system banners', () => {
  test('show what is new and elsewhere, once', async () => {
    const { show, setUnread } = stubBanners(true)
    const fresh = notification({ id: 'fresh', createdAt: ago(45), route: '/build/b1', title: 'Built' })
    const { stream, called } = open(
      [fresh, notification({ id: 'old', createdAt: ago(120) }), notification({ id: 'read', readAt: ago(1) })],
      '/decisions',
    )
    await waitFor(() =>
      expect(show).toHaveBeenCalledWith({ id: 'fresh', title: 'Built', body: '', route: '/build/b1' }),
    )
    expect(setUnread).toHaveBeenLastCalledWith(2)
    act(() => stream('onNotifications').emit({}))
    await waitFor(() => expect(called('listNotifications')).toHaveLength(2))
    expect(show).toHaveBeenCalledOnce()
  })

  test.each([
    ['/decisions', '/decisions'],
    ['/operations?case=a', `/operations?case=a&caseWorkspace=${WORKSPACE.id}`],
    ['/sales?lead=a', '/sales?tab=leads&lead=a'],
    ['/design', '/design?project=set-a'],
    ['/initiatives/a', '/initiatives/a?review=action-1'],
    ['/observe/a', '/observe/a?check=b'],
  ])('keep quiet about the open room %s, which counts as read', async (route, at) => {
    const { show } = stubBanners(true)
    const { called } = open([notification({ route })], at)
    await waitFor(() =>
      expect(called('markNotificationRead')).toEqual([
        expect.objectContaining({ input: { id: 'notification-1' } }),
      ]),
    )
    expect(show).not.toHaveBeenCalled()
  })

  test('tell whoever writes to a lead on their page what they answer meanwhile: there it is the last thing', async () => {
    const { show } = stubBanners(true)
    const { called } = open([notification({ id: 'answer', route: '/sales?lead=a' })], '/sales/a')
    await waitFor(() => expect(show).toHaveBeenCalledOnce())
    expect(called('markNotificationRead')).toEqual([])
  })

  test('an item of the open room stays unread until the window has the focus', async () => {
    const { show } = stubBanners(false)
    const { called } = open([notification({ route: '/decisions' })], '/decisions')
    await waitFor(() => expect(show).toHaveBeenCalledOnce())
    expect(called('markNotificationRead')).toEqual([])
    vi.mocked(document.hasFocus).mockReturnValue(true)
    act(() => void window.dispatchEvent(new Event('focus')))
    await waitFor(() => expect(called('markNotificationRead')).toHaveLength(1))
  })

  test('an item of the open room stays unread until what it tells of comes in sight', async () => {
    stubBanners(true)
    newsAway.set(true)
    const { called } = open([notification({ route: '/decisions' })], '/decisions')
    await screen.findByRole('button', { name: 'Notifications, 1 unread' })
    expect(called('markNotificationRead')).toEqual([])
    act(() => newsAway.set(false))
    await waitFor(() => expect(called('markNotificationRead')).toHaveLength(1))
  })

  test('lead to their item when clicked', async () => {
    const { push } = stubBanners(true)
    const { address, called } = open([])
    await screen.findByRole('navigation', { name: 'Screens' })
    act(() => push('notifications:onOpen', { id: 'n7', route: '/sales/r1' }))
    await waitFor(() => expect(address()).toBe('/sales/r1'))
    expect(called('markNotificationRead')[0]?.input).toEqual({ id: 'n7' })
  })

  test('lead back to the workspace that they came from, and nowhere in another account', async () => {
    const { push, show } = stubBanners(false)
    const other = { ...WORKSPACE, id: 'workspace-2', slug: 'halcyon', name: 'Halcyon' }
    const item = notification({ id: 'elsewhere', route: '/sales/r1' })
    const first = open([], '/', {
      listWorkspaces: [WORKSPACE, other],
      listNotifications: ({ workspaceId }: { workspaceId: string }) =>
        workspaceId === WORKSPACE.id ? { items: [item], unreadCount: 1 } : { items: [], unreadCount: 0 },
    })
    await waitFor(() => expect(show).toHaveBeenCalledOnce())
    await first.user.keyboard('{Control>}2{/Control}')
    await screen.findByRole('button', { name: /Halcyon/ })
    act(() => push('notifications:onOpen', { id: 'elsewhere', route: '/sales/r1' }))
    expect(await screen.findByRole('button', { name: /Northwind/ })).toBeVisible()
    expect(first.address()).toBe('/sales/r1')
    expect(show).toHaveBeenCalledOnce()
    first.unmount()

    const { address } = open([], '/decisions', { listWorkspaces: [other] })
    await screen.findByRole('button', { name: /Halcyon/ })
    act(() => push('notifications:onOpen', { id: 'elsewhere', route: '/sales/r1' }))
    expect(address()).toBe('/decisions')
  })
})

test.each([
  ['asks elsewhere', null, true, 'turn-1', { type: 'workspace-questions' }, ['asks']],
  ['is done elsewhere', null, true, 'turn-1', { type: 'workspace-done' }, ['done']],
  ['fails elsewhere', null, true, 'turn-1', { type: 'workspace-error', stage: 'author' }, ['failed']],
  ['is stopped', null, true, 'turn-1', { type: 'workspace-error', stage: 'cancelled' }, []],
  [
    'is cut off by a closed laptop',
    null,
    true,
    'turn-1',
    { type: 'workspace-error', stage: 'cancelled', message: CUT_OFF },
    ['failed'],
  ],
  ['works on', null, true, 'turn-1', { type: 'workspace-status' }, []],
  ['is done before the founder’s eyes', 'set-a', true, 'turn-1', { type: 'workspace-done' }, []],
  ['is done while another project is open', 'set-b', true, 'turn-1', { type: 'workspace-done' }, ['done']],
  ['is done behind another window', 'set-a', false, 'turn-1', { type: 'workspace-done' }, ['done']],
  ['works for an initiative', null, true, 'initiative-design-1', { type: 'workspace-done' }, []],
])('tells when the designer %s', async (_case, openDesign, focused, requestId, event, outcomes) => {
  const { push } = stubBanners(focused)
  const { called } = open([], '/', { tellOfDesignTurn: async () => undefined as never })
  await screen.findByRole('navigation', { name: 'Screens' })
  act(() => shownDesign.set(openDesign))
  act(() => push('studio:onStream', { ...event, projectId: 'set-a', requestId }))
  await waitFor(() =>
    expect(called('tellOfDesignTurn').map(({ input }) => input)).toEqual(
      outcomes.map(outcome => ({ workspaceId: WORKSPACE.id, outcome, projectId: 'set-a', requestId })),
    ),
  )
})

test('tells of a design in the workspace in which it was asked for', async () => {
  const { push } = stubBanners(true)
  const listWorkspaces = [WORKSPACE, { ...WORKSPACE, id: 'workspace-2', slug: 'halcyon', name: 'Halcyon' }]
  const answers = { listWorkspaces, tellOfDesignTurn: async () => undefined as never }
  const { user, called } = open([], '/decisions', answers)
  await screen.findByRole('navigation', { name: 'Screens' })
  const tell = (type: string) =>
    act(() => push('studio:onStream', { type, projectId: 'set-a', requestId: 'turn-2' }))
  tell('workspace-accepted')
  await user.keyboard('{Meta>}2{/Meta}')
  await screen.findByRole('button', { name: /Halcyon/ })
  tell('workspace-done')
  await waitFor(() =>
    expect(called('tellOfDesignTurn')).toMatchObject([{ input: { workspaceId: WORKSPACE.id } }]),
  )
})

test('the bell counts, lists the newest, and opens one', async () => {
  const items = Array.from({ length: 120 }, (_, index) =>
    notification({
      id: `n${index}`,
      title: `Item ${index}`,
      route: `/build/${index}`,
      createdAt: ago(90 * 60 + index),
    }),
  )
  const { user, address, called } = open(items)
  const bell = await screen.findByRole('button', { name: 'Notifications, 120 unread' })
  expect(bell).toHaveTextContent('99+')
  await user.click(bell)
  const menu = within(screen.getByRole('dialog', { name: 'Notifications' }))
  expect(menu.getAllByRole('listitem')).toHaveLength(12)
  expect(menu.getAllByText('Build · 2h')).toHaveLength(12)
  await user.click(menu.getByRole('button', { name: /Item 3/ }))
  expect(address()).toBe('/build/3')
  expect(called('markNotificationRead')[0]?.input).toEqual({ id: 'n3' })
})

test('a list that cannot be read says so on its page, with a way to try again', async () => {
  let fails = true
  const { user } = open([], '/notifications', {
    listNotifications: () => {
      if (fails) throw new Error('The list is being repaired.')
      return { items: [notification()], unreadCount: 1 }
    },
  })
  const alert = await screen.findByRole('alert')
  fails = false
  await user.click(within(alert).getByRole('button', { name: 'Retry' }))
  expect(await screen.findByRole('button', { name: /The plan is ready/ })).toBeVisible()
})

test('a refused "Mark all read" says why', async () => {
  const { user } = open([notification()], '/notifications', {
    markAllNotificationsRead: () => {
      throw refusal('PRECONDITION_FAILED', 'The records are being moved.')
    },
  })
  await user.click(await screen.findByRole('button', { name: 'Mark all read' }))
  expect(await screen.findByText('The records are being moved.')).toBeVisible()
})

test('days come newest first, and what is unread leads its day', () => {
  const at = (id: string, day: number, hour: number, minute: number, read = false) =>
    mapNotification(
      notification({
        id,
        createdAt: new Date(2026, 2, day, hour, minute).toISOString(),
        readAt: read ? new Date(NOW).toISOString() : null,
      }),
    )
  const groups = groupByDay([at('b', 7, 9, 40, true), at('a', 7, 9, 5), at('c', 8, 8, 0, true)], NOW)
  expect(groups.map(({ day, items }) => [day, ...items.map(item => item.id)])).toEqual([
    ['Today', 'c'],
    ['Yesterday', 'a', 'b'],
  ])
})

test.each([
  [-60, 'now'],
  [29, 'now'],
  [30, '1m'],
  [90 * 60, '2h'],
  [23.5 * 3600, '1d'],
])('%d seconds ago reads %s', (seconds, text) => expect(age(ago(seconds, NOW), NOW)).toBe(text))
