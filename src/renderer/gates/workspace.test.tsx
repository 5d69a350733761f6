import { act, fireEvent, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { Link, Route, Routes, useNavigate } from 'react-router'
import { expect, it } from 'vitest'
import { useWorkspace } from '../lib/workspace.tsx'
import { refusal } from '../testing/api-stub.ts'
import { renderScreen, WORKSPACE } from '../testing/render-screen.tsx'
import { RequireWorkspace } from './RequireWorkspace.tsx'

const CHOICE = 'qv-active-workspace'
const SECOND = { ...WORKSPACE, id: 'workspace-2', slug: 'tailwind', name: 'Tailwind', setupCompletedAt: null }

/** Records each pair of place and workspace that ever stood on the screen. */
function open(answers: Parameters<typeof renderScreen>[1], route = '/decisions', beside: ReactNode = null) {
  const shown: string[] = []
  function Place({ name }: { name: string }) {
    const workspace = useWorkspace()
    const text = `${name} of ${workspace?.workspaceName ?? 'nobody'}`
    shown.push(text)
    return (
      <p>
        {text} <Link to="/decisions">Decisions</Link>
      </p>
    )
  }
  const result = renderScreen(
    <>
      {beside}
      <Routes>
        <Route path="workspaces/new" element={<Place name="Create" />} />
        <Route element={<RequireWorkspace />}>
          <Route index element={<Place name="Home" />} />
          <Route path="*" element={<Place name="Screen" />} />
        </Route>
      </Routes>
    </>,
    answers,
    { route },
  )
  return { ...result, shown }
}

const press = (key: string, held: object) => !fireEvent.keyDown(window, { key, ...held })

it('goes home with the new workspace, never showing it on the old route', async () => {
  const { shown, address, user } = open({ listWorkspaces: [WORKSPACE, SECOND] }, '/decisions?open=1')
  await screen.findByText(/Screen of Northwind/)
  expect(address()).toBe('/decisions?open=1')

  expect(press('2', { metaKey: true })).toBe(true)
  await screen.findByText(/Home of Tailwind/)
  expect(address()).toBe('/')
  expect(window.localStorage.getItem(CHOICE)).toBe('tailwind')

  await user.click(screen.getByRole('link', { name: 'Decisions' }))
  press('1', { ctrlKey: true })
  await screen.findByText(/Home of Northwind/)
  await user.click(screen.getByRole('link', { name: 'Decisions' }))
  press('2', { ctrlKey: true })
  await screen.findByText(/Home of Tailwind/)
  expect(new Set(shown)).toEqual(
    new Set([
      'Screen of nobody',
      'Screen of Northwind',
      'Home of Tailwind',
      'Screen of Tailwind',
      'Home of Northwind',
    ]),
  )
})

it('finds a place again in its own workspace: by going back, and after a reload', async () => {
  function Back() {
    const navigate = useNavigate()
    return (
      <button type="button" onClick={() => navigate(-1)}>
        Back
      </button>
    )
  }
  const both = { listWorkspaces: [WORKSPACE, SECOND] }
  const { shown, user, unmount } = open(both, '/initiatives', <Back />)
  await user.click(await screen.findByRole('link', { name: 'Decisions' }))
  press('2', { ctrlKey: true })
  await screen.findByText(/Home of Tailwind/)
  await user.click(screen.getByRole('button', { name: 'Back' }))
  await screen.findByText(/Screen of Northwind/)
  expect(shown).not.toContain('Screen of Tailwind')

  window.dispatchEvent(new Event('pagehide'))
  unmount()
  // Another window switched meanwhile.
  window.localStorage.setItem(CHOICE, 'tailwind')
  const reloaded = open(both, '/initiatives')
  await screen.findByText(/Screen of Northwind/)
  expect(reloaded.shown).not.toContain('Screen of Tailwind')
})

it('shows an address that is typed anew in the workspace where the founder is', async () => {
  const both = { listWorkspaces: [WORKSPACE, SECOND] }
  const { unmount } = open(both, '/initiatives')
  await screen.findByText(/Screen of Northwind/)
  press('2', { ctrlKey: true })
  await screen.findByText(/Home of Tailwind/)
  window.dispatchEvent(new Event('pagehide'))
  unmount()

  window.history.replaceState(null, '')
  const typed = open(both, '/initiatives')
  await screen.findByText(/Screen of Tailwind/)
  expect(typed.shown).not.toContain('Screen of Northwind')
})

it.each([
  ['3', { metaKey: true }],
  ['2', { metaKey: true, shiftKey: true }],
  ['2', { metaKey: true, altKey: true }],
  ['2', {}],
  ['0', { ctrlKey: true }],
])('leaves the key %s with %j to others', async (key, held) => {
  open({ listWorkspaces: [WORKSPACE, SECOND] })
  await screen.findByText(/Northwind/)
  expect(press(key, held)).toBe(false)
  expect(screen.getByText(/Northwind/)).toBeVisible()
})

it('forgets a stored choice that the account does not have', async () => {
  window.localStorage.setItem(CHOICE, 'someone-elses')
  open({})
  await screen.findByText(/Screen of Northwind/)
  expect(window.localStorage.getItem(CHOICE)).toBeNull()
})

it('sends an account without workspaces to make one, once that is known', async () => {
  const { shown } = open({ listWorkspaces: [] })
  await screen.findByText(/Create of nobody/)
  expect(shown[0]).toBe('Screen of nobody')
})

it('says when the workspaces cannot be read, and only while none is known', async () => {
  let fails = true
  const { user, queryClient, shown } = open({
    listWorkspaces: () => {
      if (fails) throw refusal('INTERNAL_SERVER_ERROR', 'The database rests.')
      return [WORKSPACE]
    },
  })
  expect(await screen.findByRole('alert')).toHaveTextContent('The database rests.')
  const before = shown.length
  await user.click(screen.getByRole('button', { name: 'Try again' }))
  await waitFor(() => expect(screen.getByRole('button', { name: 'Try again' })).toBeEnabled())
  expect(shown.slice(before)).toEqual([])
  fails = false
  await user.click(screen.getByRole('button', { name: 'Try again' }))
  await screen.findByText(/Screen of Northwind/)

  fails = true
  await act(() => queryClient.invalidateQueries())
  expect(screen.getByText(/Screen of Northwind/)).toBeVisible()
})
