import { act, fireEvent, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { MenuNavigation } from './MenuNavigation.tsx'
import { AppRoutes } from './routes.tsx'
import { stubDesktop } from './testing/desktop-stub.ts'
import { READY_RUNTIMES } from './testing/records.ts'
import { renderScreen, WORKSPACE } from './testing/render-screen.tsx'
import { SHELL_ANSWERS } from './testing/shell-answers.ts'

const open = (route: string) => renderScreen(<AppRoutes />, SHELL_ANSWERS, { route })

test.each([
  ['/', 'CIC'],
  ['/initiatives/new', 'New initiative'],
  ['/initiatives/new-idea', 'Initiative'],
  ['/observe/new', 'New observation'],
  ['/product/backlog/7', 'Product'],
  ['/settings/agents', 'Agents'],
])('%s shows the screen %s', async (route, title) => {
  open(route)
  expect(await screen.findByRole('heading', { level: 1, name: title })).toBeVisible()
})

test.each([
  ['/missions/abc/plan/xyz?from=menu', '/initiatives/abc/plan/xyz?from=menu'],
  ['/missions', '/initiatives'],
  ['/settings', '/settings/general'],
  ['/insights/connect', '/settings/integrations?open=company-mcp'],
  ['/operations/connect', '/settings/integrations?open=company-mcp'],
  ['/operations/triage/old/7', '/operations'],
  ['/operations/cases/a%2Fb', '/operations?case=a%2Fb'],
  ['/nowhere', '/'],
])('%s leads to %s', async (from, to) => {
  const { address } = open(from)
  await waitFor(() => expect(address()).toBe(to))
})

test('an account without workspaces creates one, outside the shell', async () => {
  const { address, user, called } = renderScreen(
    <AppRoutes />,
    {
      ...SHELL_ANSWERS,
      listWorkspaces: [],
      getNativeRuntimes: { ...READY_RUNTIMES, default: { engine: 'claude', model: 'claude-opus-5-5' } },
      createWorkspace: () => Promise.reject(new Error('Name taken.')),
    },
    { route: '/decisions' },
  )
  await user.type(await screen.findByRole('textbox', { name: 'Company name' }), ' Northwind {Enter}')
  expect(await screen.findByRole('alert')).toBeVisible()
  expect(called('createWorkspace')[0]?.input).toMatchObject({ name: 'Northwind' })
  expect(address()).toBe('/workspaces/new')
  expect(screen.queryByRole('navigation')).toBeNull()
  expect(screen.getByText('Setup runs on Opus 5.5')).toBeVisible()

  const letter = new File(['%PDF'], 'letter.pdf', { type: 'application/pdf' })
  fireEvent.change(screen.getByLabelText('Company logo'), { target: { files: [letter] } })
  expect(await screen.findByText('Choose an image file.')).toBeVisible()
})

test('a company is made from its website, which its setup knows already', async () => {
  let website: (answer: object) => void = () => {}
  const created = { ...WORKSPACE, id: 'new', slug: 'harbour', setupCompletedAt: null }
  let workspaces: object[] = []
  const { user, called } = renderScreen(
    <AppRoutes />,
    {
      ...SHELL_ANSWERS,
      listWorkspaces: () => workspaces as never,
      getNativeRuntimes: { ...READY_RUNTIMES, default: { engine: 'claude', model: 'claude-opus-5-5' } },
      getWorkspaceSetup: null,
      lookupCompanyWebsite: () => new Promise(resolve => (website = resolve)) as never,
      createWorkspace: () => {
        workspaces = [created]
        return created
      },
    },
    { route: '/workspaces/new' },
  )
  await user.type(await screen.findByLabelText(/^Website/), 'harbour.example{Enter}')
  expect(called('createWorkspace')).toEqual([])
  await act(async () => website({ website: 'https://harbour.example', name: 'Harbour Tea', logo: null }))
  expect(await screen.findByLabelText('Company name')).toHaveValue('Harbour Tea')
  await user.click(screen.getByRole('button', { name: 'Create workspace' }))
  expect(await screen.findByRole('heading', { name: /^Set up/ })).toBeVisible()
  expect(await screen.findByLabelText(/^Website/)).toHaveValue('harbour.example')
})

test('the application menu opens routes, and nothing else', () => {
  const { push } = stubDesktop()
  const { address } = renderScreen(<MenuNavigation />)
  act(() => push('app:onNavigate', '/company/discussions?new=1'))
  act(() => push('app:onNavigate', 'https://example.com'))
  expect(address()).toBe('/company/discussions?new=1')
})
