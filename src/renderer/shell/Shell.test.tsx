import { act, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { Route, Routes } from 'react-router'
import { describe, expect, test, vi } from 'vitest'
import { setZen } from '../lib/zen.ts'
import { MenuNavigation } from '../MenuNavigation.tsx'
import { AppRoutes } from '../routes.tsx'
import type { Answers } from '../testing/api-stub.ts'
import { stubDesktop } from '../testing/desktop-stub.ts'
import { READY_RUNTIMES } from '../testing/records.ts'
import { renderScreen, WORKSPACE } from '../testing/render-screen.tsx'
import { initiative, SHELL_ANSWERS } from '../testing/shell-answers.ts'
import { founderInitials } from './AccountMenu.tsx'
import { Shell } from './Shell.tsx'

const open = (route = '/', answers: Answers = {}) =>
  renderScreen(<AppRoutes />, { ...SHELL_ANSWERS, ...answers }, { route })
const rail = () => screen.findByRole('navigation', { name: 'Screens' })

describe('the rail', () => {
  test('marks the screen, hides empty studios, and moves by the arrows', async () => {
    const { user, address } = open('/company/discussions', {
      listSurfaceCounts: { video: 0, assets: 0, growth: 3, sales: 0 },
      listMissionBoard: [initiative(), initiative({ id: 'i2', surface: 'company_discussion' })],
    })
    const links = within(await rail())
    expect(await links.findByRole('link', { name: 'Growth' })).toBeVisible()
    expect(links.queryByRole('link', { name: 'Sales' })).toBeNull()
    expect(links.getByRole('link', { current: 'page' })).toHaveTextContent('Discussions')
    expect(await screen.findByText('1 Initiative in motion')).toBeVisible()
    links.getByRole('link', { name: 'Discussions' }).focus()
    // A letter is for the screen.
    await user.keyboard('j{ArrowDown}{Enter}')
    await waitFor(() => expect(address()).toBe('/brief'))
  })

  test('stays collapsed for the next window', async () => {
    const first = open()
    await first.user.click(await screen.findByRole('button', { name: 'Collapse sidebar' }))
    expect(localStorage.getItem('qv-nav-collapsed')).toBe('1')
    first.unmount()
    const { user } = open()
    expect(await within(await rail()).findByRole('link', { name: 'Library' })).toHaveTextContent('')
    await user.click(screen.getByRole('button', { name: 'Expand sidebar' }))
    expect(localStorage.getItem('qv-nav-collapsed')).toBe('0')
  })

  test('gives way to a design canvas, and comes back on any other screen', async () => {
    const { user } = open('/design')
    await rail()
    act(() => setZen(true))
    expect(screen.queryByRole('navigation')).toBeNull()
    await user.keyboard('{Control>}i{/Control}')
    await rail()
  })
})

describe('a workspace whose setup is unfinished', () => {
  const listWorkspaces = [{ ...WORKSPACE, setupCompletedAt: null }]

  test('keeps to its setup screens', async () => {
    const { user, address } = open('/decisions', {
      listWorkspaces,
      getWorkspaceSetup: () => null,
      getNativeRuntimes: READY_RUNTIMES,
    })
    expect(await screen.findByRole('heading', { level: 1, name: 'Set up Northwind' })).toBeVisible()
    expect(address()).toBe('/connect')
    const entries = within(await rail())
    expect(entries.getAllByRole('link').map(link => link.getAttribute('aria-label'))).toEqual(['Setup'])
    expect(entries.getByRole('button', { name: 'Decisions' })).toBeDisabled()
    await user.keyboard('{Control>}ki{/Control}')
    expect(screen.queryByRole('dialog')).toBeNull()
    expect(address()).toBe('/connect')
  })
})

describe('the palette', () => {
  const listMissionBoard = [initiative({ id: 'i1', title: 'Settings that explain themselves' })]

  test('opens and goes by keyboard alone', async () => {
    const { user, address } = open('/', { listMissionBoard })
    await rail()
    await user.keyboard('{Control>}k{/Control}')
    expect(screen.getByRole('combobox', { name: 'Go to a screen or Initiative' })).toHaveFocus()
    await waitFor(() => expect(screen.getAllByRole('option')).toHaveLength(21))
    expect(screen.queryByRole('option', { selected: true })).toBeNull()
    await user.keyboard(' SETTINGS ')
    const found = screen.getAllByRole('option').map(option => option.firstChild?.textContent)
    expect(found).toEqual(['Settings', 'Working folders', 'Integrations', 'Settings that explain themselves'])
    await user.keyboard('{ArrowDown}{Enter}')
    await waitFor(() => expect(address()).toBe('/settings/codebases'))
    expect(screen.queryByRole('dialog')).toBeNull()
  })

  test('offers a new initiative for what it does not know', async () => {
    const { user, address } = open()
    await user.click(await screen.findByRole('button', { name: /Go to a screen/ }))
    await user.keyboard(' zebra ')
    expect(screen.getByText('Nothing is called “zebra”.')).toBeVisible()
    await user.keyboard('{Enter}')
    await waitFor(() => expect(address()).toBe('/initiatives/new'))
  })
})

test('a screen that throws leaves the rest running, and the next screen fresh', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  function Broken(): never {
    throw new TypeError('No such card')
  }
  const { user } = renderScreen(
    <Routes>
      <Route element={<Shell />}>
        <Route path="decisions" element={<p>Four decisions</p>} />
        <Route path="*" element={<Broken />} />
      </Route>
    </Routes>,
    SHELL_ANSWERS,
  )
  expect(await screen.findByRole('heading', { name: 'This screen stopped working' })).toBeVisible()
  expect(screen.getByText('No such card')).toBeVisible()
  expect(log).toHaveBeenCalledWith('[renderer] screen crashed', expect.any(TypeError), expect.any(String))
  await user.click(screen.getByRole('button', { name: 'Try again' }))
  expect(screen.getByText('No such card')).toBeVisible()
  await user.click(screen.getByRole('link', { name: 'Decisions' }))
  expect(await screen.findByText('Four decisions')).toBeVisible()
})

test('a switch of workspace makes the shell anew at home', async () => {
  const other = { ...WORKSPACE, id: 'workspace-2', slug: 'halcyon', name: 'Halcyon' }
  const { user, called } = open('/decisions', { listWorkspaces: [WORKSPACE, other] })
  const button = await screen.findByRole('button', { name: /Northwind/ })
  button.focus()
  await user.keyboard('{Enter}{ArrowDown}{Enter}')
  expect(await screen.findByRole('heading', { level: 1, name: 'CIC' })).toBeVisible()
  expect(screen.getByRole('button', { name: /Halcyon/ })).not.toBe(button)
  expect(called('listMissionBoard').at(-1)?.input).toEqual({ workspaceSlug: 'halcyon' })
})

test('an update shows only once it is downloaded', async () => {
  const bridge = stubDesktop({
    updates: { status: async () => ({ status: 'available', version: '1', supported: true }) },
  })
  open()
  await rail()
  const pill = () => screen.queryByRole('link', { name: 'Update ready' })
  expect(pill()).toBeNull()
  act(() => bridge.push('updates:onChanged', { status: 'downloaded', nextVersion: '2.0.0' }))
  expect(pill()).toHaveAttribute('title', 'Quorvane 2.0.0 is ready to install.')
  act(() => bridge.push('updates:onChanged', { status: 'error' }))
  expect(pill()).toBeNull()
})

test('the way back to setup shows for the conversation that sent the founder', async () => {
  const id = '0b1a6e0e-6a3c-4f7e-9a45-3b1f0c9d2e11'
  const setup = { conversationId: id, intakeId: id, completedAt: null }
  const answers = { getWorkspaceSetup: setup } as unknown as Answers
  const first = open(`/settings/integrations?setupReturn=${id}`, answers)
  expect(await screen.findByRole('link', { name: 'Return to workspace setup' })).toHaveAttribute(
    'href',
    `/initiatives/${id}`,
  )
  first.unmount()
  const { called } = open(`/decisions?setupReturn=${id}`, answers)
  await screen.findByRole('heading', { level: 1, name: 'Decisions' })
  expect(called('getWorkspaceSetup')).toEqual([])
})

test('no key leads away from a form that stands over the window', async () => {
  const { push } = stubDesktop()
  const other = { ...WORKSPACE, id: 'workspace-2', slug: 'halcyon', name: 'Halcyon' }
  const { user, address } = renderScreen(
    <>
      <MenuNavigation />
      <AppRoutes />
    </>,
    { ...SHELL_ANSWERS, listWorkspaces: [WORKSPACE, other], listVideoProjects: [] },
    { route: '/video' },
  )
  await user.click(await screen.findByRole('button', { name: 'Manual project' }))
  const name = screen.getByRole('textbox', { name: 'Project name' })
  await user.type(name, 'Opening{Control>}ik2{/Control}')
  act(() => push('app:onNavigate', '/decisions'))
  expect(name).toBeVisible()
  expect(name).toHaveValue('Opening')
  expect(address()).toBe('/video')
  expect(screen.queryByRole('combobox', { name: /^Go to a screen/ })).toBeNull()
})

test('typing never triggers a shortcut by itself', async () => {
  open()
  await rail()
  fireEvent.keyDown(window, { key: 'k', metaKey: true, isComposing: true })
  expect(screen.queryByRole('dialog')).toBeNull()
})

test.each([
  ['Ada King Love', 'a@b.c', 'AK'],
  ['ada', 'x@b.c', 'AD'],
  ['  ', 'zoe@b.c', 'ZO'],
])('%j <%s> is drawn as %s', (name, email, letters) => expect(founderInitials(name, email)).toBe(letters))
