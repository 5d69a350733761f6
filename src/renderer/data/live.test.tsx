import { act, screen, waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useWorkspaceSwitcher } from '../lib/workspace.tsx'
import { NotificationsProvider, useNotificationsContext } from '../shell/notifications/notifications.data.tsx'
import { refusal } from '../testing/api-stub.ts'
import { missionRecord, missionSummary, notification } from '../testing/records.ts'
import { renderScreen, WORKSPACE } from '../testing/render-screen.tsx'
import { useScheduleZone } from './account.data.ts'
import { useMission } from './initiatives.data.ts'
import { useLatestReadings } from './insights.data.ts'
import { useMissionBoard, useMissionDetail } from './mission-board.data.ts'
import { usePlanUsage, useSurfaceCounts } from './usage.data.ts'

const QUIET = { items: [], unreadCount: 0 }
const ANSWERS = {
  listMissionBoard: [missionSummary()],
  getMission: ({ sessionId }: { sessionId: string }) => missionRecord({ id: sessionId }),
  listNotifications: QUIET,
  getPlanUsage: { claude: null, codex: null },
  listSurfaceCounts: { video: 0, assets: 0, growth: 0, sales: 0 },
}
const change = (id: string, entity: string, own: object = {}) => ({
  id,
  data: { entity, id: null, missionId: null, ...own },
})

function Screen() {
  const { missions } = useMissionBoard()
  useMissionDetail('mission-1')
  useMissionDetail('mission-2')
  usePlanUsage()
  useSurfaceCounts()
  const { streamState, unreadCount } = useNotificationsContext()
  return (
    <p>
      {missions.length} missions, {unreadCount} unread, {streamState}
    </p>
  )
}

async function openScreen(answers: Parameters<typeof renderScreen>[1] = {}) {
  const opened = renderScreen(
    <NotificationsProvider>
      <Screen />
    </NotificationsProvider>,
    { ...ANSWERS, ...answers },
  )
  await screen.findByText('1 missions, 0 unread, live')
  const reads = async (cause: () => void) => {
    const before = opened.calls.length
    await act(async () => cause())
    await waitFor(() => expect(opened.queryClient.isFetching()).toBe(0))
    return opened.calls.slice(before).map(({ path, input }) => {
      const { sessionId } = (input ?? {}) as { sessionId?: string }
      return sessionId ? `${path} ${sessionId}` : path
    })
  }
  return { ...opened, reads }
}

it('reads again exactly what a change touches', async () => {
  const { reads, stream } = await openScreen()
  const emit = (entity: string, own?: object) =>
    reads(() => stream('onWorkspaceUpdate').emit(change('1', entity, own)))
  expect(await emit('mission', { id: 'mission-2' })).toEqual([
    'getMission mission-2',
    'listMissionBoard',
    'listSurfaceCounts',
  ])
  expect(await emit('action')).toEqual([])
  expect(await emit('action', { missionId: 'mission-1' })).toEqual(['getMission mission-1'])
  expect(await emit('notification')).toEqual(['listNotifications'])
  // An agent may have just finished the setup that keeps the other screens shut.
  expect(await emit('workspace')).toEqual(['listWorkspaces'])
  // The rail shows a studio as soon as it holds something.
  for (const entity of ['sales', 'social', 'video']) expect(await emit(entity)).toEqual(['listSurfaceCounts'])
  for (const entity of ['connected', 'constructor', '__proto__']) expect(await emit(entity)).toEqual([])
  expect((await emit('resync')).toSorted()).toEqual([
    'getMission mission-1',
    'getMission mission-2',
    'getPlanUsage',
    'listMissionBoard',
    'listNotifications',
    'listSurfaceCounts',
    'listWorkspaces',
  ])
})

it('reads the numbers again that an agent recorded while the founder looks at them', async () => {
  let value = 3
  const reading = {
    metricId: 'calls',
    metric: 'Calls',
    format: 'count',
    currency: null,
    unit: null,
    days: null,
    isPartial: false,
  }
  const Numbers = () => <p>{useLatestReadings().readings.map(latest => latest.value)}</p>
  const { stream } = renderScreen(
    <NotificationsProvider>
      <Numbers />
    </NotificationsProvider>,
    {
      ...ANSWERS,
      listLatestReadings: () => [
        { ...reading, id: `${value}`, value, source: 'Phone bill', observedAt: '2026-03-02T08:00:00Z' },
      ],
    },
  )
  await screen.findByText('3')
  value = 4
  act(() => stream('onWorkspaceUpdate').emit(change('1', 'metric')))
  expect(await screen.findByText('4')).toBeVisible()
})

it('follows the time zone that the founder chooses in another window', async () => {
  let timezone = 'Europe/Copenhagen'
  const Zone = () => <p>{useScheduleZone()}</p>
  const { stream } = renderScreen(
    <NotificationsProvider>
      <Zone />
    </NotificationsProvider>,
    { ...ANSWERS, getAccountSettings: () => ({ timezone }) },
  )
  await screen.findByText(timezone)
  timezone = 'Asia/Kolkata'
  act(() => stream('onWorkspaceUpdate').emit(change('1', 'workspace')))
  expect(await screen.findByText(timezone)).toBeVisible()
})

it('counts every change, however many come at once', async () => {
  const { reads, stream } = await openScreen()
  const all = await reads(() => {
    for (const id of ['mission-1', 'mission-2', 'mission-1'])
      stream('onWorkspaceUpdate').emit(change('1', 'mission', { id }))
  })
  expect(new Set(all)).toEqual(
    new Set(['getMission mission-1', 'getMission mission-2', 'listMissionBoard', 'listSurfaceCounts']),
  )
  // One read each, and one more of those that changed again while they were read.
  expect(all).toHaveLength(7)
})

it('re-reads the notifications on a signal and a reconnection, not on the first start', async () => {
  const { reads, stream, called } = await openScreen()
  expect(called('listNotifications')).toHaveLength(1)
  expect(await reads(() => stream('onNotifications').emit({}))).toEqual(['listNotifications', 'getPlanUsage'])
  await reads(() => stream('onNotifications').drop())
  expect(screen.getByText(/disconnected/)).toBeVisible()
  expect(await reads(() => stream('onNotifications').restore())).toEqual(['listNotifications'])
  await reads(() => stream('onWorkspaceUpdate').drop())
  expect(screen.getByText(/disconnected/)).toBeVisible()
})

it('reads again what the lost server left unanswered, and nothing that was refused', async () => {
  let away = true
  function Board() {
    useMissionDetail('mission-1')
    return <p>{useMissionBoard().missions.length} missions</p>
  }
  const { stream, called, queryClient } = renderScreen(
    <NotificationsProvider>
      <Board />
    </NotificationsProvider>,
    {
      ...ANSWERS,
      listMissionBoard: () => {
        if (away) throw new TypeError('Failed to fetch')
        return [missionSummary()]
      },
      getMission: () => {
        throw refusal('NOT_FOUND', 'This conversation was not found.')
      },
    },
  )
  await waitFor(() => expect(called('listMissionBoard')).toHaveLength(1))
  await waitFor(() => expect(queryClient.isFetching()).toBe(0))
  act(() => stream('onWorkspaceUpdate').drop())
  away = false
  act(() => stream('onWorkspaceUpdate').restore())
  expect(await screen.findByText('1 missions')).toBeVisible()
  expect(called('getMission')).toHaveLength(1)
})

it('resumes each workspace after the last change it was told', async () => {
  const second = { ...WORKSPACE, id: 'workspace-2', slug: 'tailwind' }
  let switchTo = (_: string) => {}
  function Shell() {
    const { active, ...switcher } = useWorkspaceSwitcher()
    switchTo = switcher.switchTo
    return (
      active && (
        <NotificationsProvider key={active.workspaceSlug}>{active.workspaceSlug}</NotificationsProvider>
      )
    )
  }
  const { stream, called } = renderScreen(<Shell />, { ...ANSWERS, listWorkspaces: [WORKSPACE, second] })
  await screen.findByText('northwind')
  act(() => stream('onWorkspaceUpdate').emit(change('41', 'unheard_of')))
  act(() => switchTo('tailwind'))
  act(() => stream('onWorkspaceUpdate').emit(change('7', 'mission')))
  act(() => switchTo('northwind'))
  expect(called('onWorkspaceUpdate').map(call => call.input)).toEqual([
    { workspaceSlug: 'northwind' },
    { workspaceSlug: 'tailwind' },
    { workspaceSlug: 'northwind', lastEventId: '41' },
  ])
  expect(stream('onWorkspaceUpdate').open()).toBe(1)
})

it('reads an open room again on each signal and after each interruption', async () => {
  function Room() {
    return <p>{useMission('mission-1').mission?.title}</p>
  }
  const { stream, called } = renderScreen(<Room />, ANSWERS)
  await screen.findByText('Win back lapsed customers')
  expect(called('getMission')).toHaveLength(1)
  act(() => stream('onMissionUpdate').emit({}))
  await waitFor(() => expect(called('getMission')).toHaveLength(2))
  act(() => stream('onMissionUpdate').drop())
  act(() => stream('onMissionUpdate').restore())
  await waitFor(() => expect(called('getMission')).toHaveLength(3))
})

it('reads an open room once for a change that both streams tell', async () => {
  function Room() {
    return <p>{useMission('mission-1').mission?.title}</p>
  }
  const { stream, called } = renderScreen(
    <NotificationsProvider>
      <Room />
    </NotificationsProvider>,
    ANSWERS,
  )
  await screen.findByText('Win back lapsed customers')
  const byRoom = (seq: number) => act(() => stream('onMissionUpdate').emit({ changed: 'mission', seq }))
  const byWorkspace = (seq: number) =>
    act(() => stream('onWorkspaceUpdate').emit(change(`${seq}.workspace-1`, 'mission', { id: 'mission-1' })))
  byRoom(7)
  await waitFor(() => expect(called('getMission')).toHaveLength(2))
  byWorkspace(7)
  byWorkspace(8)
  await waitFor(() => expect(called('getMission')).toHaveLength(3))
  byRoom(8)
  byRoom(9)
  await waitFor(() => expect(called('getMission')).toHaveLength(4))
  expect(called('getMission')).toHaveLength(4)
})

it('marks notifications read and shows what remains', async () => {
  let list = { items: [notification()], unreadCount: 1 }
  function Bell() {
    const { unreadCount, markAllRead } = useNotificationsContext()
    return (
      <button type="button" onClick={() => void markAllRead()}>
        {unreadCount}
      </button>
    )
  }
  const { user, called } = renderScreen(
    <NotificationsProvider>
      <Bell />
    </NotificationsProvider>,
    {
      listNotifications: () => list,
      markAllNotificationsRead: () => {
        list = QUIET
        return undefined as never
      },
    },
  )
  await user.click(await screen.findByRole('button', { name: '1' }))
  await screen.findByRole('button', { name: '0' })
  expect(called('markAllNotificationsRead')[0]?.input).toEqual({ workspaceId: 'workspace-1' })
})
