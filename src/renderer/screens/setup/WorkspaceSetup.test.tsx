import { screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { stubDesktop } from '../../testing/desktop-stub.ts'
import { missionRecord, READY_RUNTIMES, runPrompt } from '../../testing/records.ts'
import { renderScreen, WORKSPACE } from '../../testing/render-screen.tsx'
import { ConnectSources } from './ConnectSources.tsx'
import { WorkspaceSetup } from './WorkspaceSetup.tsx'

const READY = { ...READY_RUNTIMES, default: { engine: 'claude' as const, model: 'claude-opus-5-5' } }
const NO_TOOL = { ...READY_RUNTIMES, default: null, claude: false, codex: false }
const UNFINISHED = { listWorkspaces: [{ ...WORKSPACE, setupCompletedAt: null }] }
const INTAKE = { conversationId: 'intake-1', intakeId: 'intake-1', completedAt: null, briefs: [], builds: [] }
const intake = (own: object) =>
  missionRecord({
    id: 'intake-1',
    engineOptions: { ...missionRecord().engineOptions, surface: 'company_setup' },
    ...own,
  })

test('starts the intake with what the founder lets it read', async () => {
  stubDesktop({ company: { chooseWorkingDirectory: async () => '/code/tea' } })
  const answers = {
    getNativeRuntimes: READY,
    getWorkspace: { ...WORKSPACE, workingDirectories: ['/notes'] },
    startWorkspaceSetup: { sessionId: 'intake-1' },
  }
  const first = renderScreen(<ConnectSources />, answers)
  await first.user.type(await screen.findByLabelText(/^Website/), 'harbour.example')
  await first.user.click(await screen.findByRole('button', { name: 'Leave out /notes' }))
  await first.user.click(screen.getByRole('button', { name: 'Add a folder…' }))
  await screen.findByText('/code/tea')
  // They look elsewhere before they start it.
  first.unmount()
  const { address, called, user } = renderScreen(<ConnectSources />, answers)
  await screen.findByText('/code/tea')
  await user.click(screen.getByRole('button', { name: 'Start intake' }))
  await waitFor(() => expect(address()).toBe('/initiatives/intake-1'))
  expect(called('startWorkspaceSetup')[0]?.input).toEqual({
    workspaceSlug: 'northwind',
    website: 'harbour.example',
    workingDirectories: ['/code/tea'],
  })
})

test('says why agents may not read a chosen folder', async () => {
  const refused =
    "Error invoking remote method 'company:chooseWorkingDirectory': Error: Choose a folder inside it."
  stubDesktop({ company: { chooseWorkingDirectory: async () => Promise.reject(new Error(refused)) } })
  const { user } = renderScreen(<ConnectSources />, { ...UNFINISHED, getNativeRuntimes: READY })
  await user.click(await screen.findByRole('button', { name: 'Add a folder…' }))
  expect(await screen.findByText('Choose a folder inside it.')).toBeVisible()
})

test('the company’s data is connected before the intake, as Settings can’t be reached yet', async () => {
  const { address, user } = renderScreen(<ConnectSources />, { ...UNFINISHED, getNativeRuntimes: READY })
  await user.click(await screen.findByRole('link', { name: /PostHog/ }))
  expect(address()).toBe('/connect?open=posthog')
  expect(await screen.findByRole('dialog', { name: 'PostHog' })).toBeVisible()
})

test('a founder without agent tools sets it up by hand, and loses no word to a refusal', async () => {
  let refused = true
  const { address, called, user } = renderScreen(<ConnectSources />, {
    ...UNFINISHED,
    getNativeRuntimes: NO_TOOL,
    finishWorkspaceSetup: () => {
      if (refused) throw refusal('CONFLICT', 'Not now.')
      return undefined as never
    },
  })
  await user.type(await screen.findByLabelText(/^What does the company offer/), 'Tea for offices')
  expect(screen.queryByRole('button', { name: 'Start intake' })).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Finish setup' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('Not now.')
  refused = false
  await user.click(screen.getByRole('button', { name: 'Finish setup' }))
  await waitFor(() => expect(address()).toBe('/initiatives/new'))
  expect(called('finishWorkspaceSetup').at(-1)?.input).toEqual({
    workspaceSlug: 'northwind',
    profile: '## What it offers, and to whom\n\nTea for offices',
  })
})

test('a folder that was added above one’s own words is kept with them', async () => {
  stubDesktop({ company: { chooseWorkingDirectory: async () => '/code/tea' } })
  const { address, called, user } = renderScreen(<ConnectSources />, {
    ...UNFINISHED,
    getNativeRuntimes: READY,
    finishWorkspaceSetup: () => null as never,
  })
  await user.click(await screen.findByRole('button', { name: 'Add a folder…' }))
  await user.type(screen.getByLabelText(/^What does the company offer/), 'Tea')
  await user.click(screen.getByRole('button', { name: 'Finish setup' }))
  await waitFor(() => expect(address()).toBe('/initiatives/new'))
  expect(called('finishWorkspaceSetup')).toMatchObject([{ input: { workingDirectories: ['/code/tea'] } }])
})

test('what was typed by hand is still there once an agent tool is ready, and after leaving', async () => {
  const offer = () => screen.findByLabelText(/^What does the company offer/)
  let runtimes: typeof READY | typeof NO_TOOL = NO_TOOL
  const answers = {
    ...UNFINISHED,
    getNativeRuntimes: () => runtimes,
    finishWorkspaceSetup: () => null as never,
  }
  const first = renderScreen(<ConnectSources />, answers)
  await first.user.type(await offer(), 'Tea')
  runtimes = READY
  await first.queryClient.invalidateQueries()
  await screen.findByRole('button', { name: 'Start intake' })
  await first.user.keyboard(' for offices')
  expect(await offer()).toHaveValue('Tea for offices')
  first.unmount()

  const { user, address } = renderScreen(<ConnectSources />, answers)
  expect(await offer()).toHaveValue('Tea for offices')
  await user.click(screen.getByRole('button', { name: 'Finish setup' }))
  await waitFor(() => expect(address()).toBe('/initiatives/new'))
  expect(await offer()).toHaveValue('')
})

test('a founder who left the intake finds where it stands, and may be content with what it wrote', async () => {
  let setupCompletedAt: string | null = null
  let profile = { id: 'profile', title: 'About us', content: 'We sell tea.', revision: 'r1', editable: true }
  const { address, called, user } = renderScreen(<WorkspaceSetup />, {
    listWorkspaces: () => [{ ...WORKSPACE, setupCompletedAt }],
    getWorkspaceSetup: INTAKE,
    getMission: intake({ pendingPrompts: [runPrompt()] }),
    listWorkspaceArtifacts: [{ id: 'profile', title: 'About us', type: 'company_profile' }] as never,
    getCompanyLibraryDocument: () => profile as never,
    saveCompanyLibraryDocument: ({ content }) => {
      profile = { ...profile, content, revision: 'r2' }
      return profile as never
    },
    finishWorkspaceSetup: () => {
      setupCompletedAt = '2026-03-01'
      return undefined as never
    },
  })
  expect(await screen.findByText('The agent has a question for you.')).toBeVisible()
  expect(screen.getByRole('link', { name: 'Continue the conversation' })).toHaveAttribute(
    'href',
    '/initiatives/intake-1',
  )
  // No other screen can be reached yet, so what the agent wrote is read and corrected here.
  expect(await screen.findByText('We sell tea.')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Edit' }))
  await user.type(screen.getByLabelText('Document content'), ' And cups.')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  expect(await screen.findByText('We sell tea. And cups.')).toBeVisible()
  expect(called('saveCompanyLibraryDocument')[0]?.input).toMatchObject({
    id: 'profile',
    expectedRevision: 'r1',
  })

  // A correction that is still open belongs to what the founder is content with.
  await user.click(screen.getByRole('button', { name: 'Edit' }))
  await user.type(screen.getByLabelText('Document content'), ' No coffee.')
  await user.click(screen.getByRole('button', { name: 'Finish setup' }))
  await waitFor(() => expect(address()).toBe('/initiatives/new'))
  expect(profile.content).toBe('We sell tea. And cups. No coffee.')
  expect(called('finishWorkspaceSetup')[0]?.input).toEqual({ workspaceSlug: 'northwind' })
})

test('what a founder writes while an agent saves its own profile stays, and goes into that', async () => {
  let profile: object | null = null
  const { called, queryClient, user } = renderScreen(<WorkspaceSetup />, {
    ...UNFINISHED,
    getWorkspaceSetup: INTAKE,
    getMission: intake({}),
    listWorkspaceArtifacts: () =>
      (profile ? [{ id: 'profile', title: 'About us', type: 'company_profile' }] : []) as never,
    getCompanyLibraryDocument: () => profile as never,
    saveCompanyLibraryDocument: ({ content }) => {
      profile = { ...profile, content, revision: 'r2' }
      return profile as never
    },
    finishWorkspaceSetup: () => null as never,
  })
  const field = () => screen.findByLabelText(/^What does the company offer/)
  await user.type(await field(), 'Tea')
  profile = { id: 'profile', title: 'About us', content: 'We sell.', revision: 'r1', editable: true }
  await queryClient.invalidateQueries()
  expect(await screen.findByText('We sell.')).toBeVisible()
  await user.keyboard(' for offices')
  expect(await field()).toHaveValue('Tea for offices')
  await user.click(screen.getByRole('button', { name: 'Finish setup' }))
  await waitFor(() => expect(called('finishWorkspaceSetup')).toHaveLength(1))
  expect(called('saveCompanyLibraryDocument')).toMatchObject([
    {
      input: {
        content: 'We sell.\n\n## What it offers, and to whom\n\nTea for offices',
        expectedRevision: 'r1',
      },
    },
  ])
})

test('open questions are answered where setup is reviewed, and its agents are switched there', async () => {
  const brief = {
    kind: 'scheduled',
    cronExpression: '0 7 * * *',
    brief: { cadence: 'daily', times: ['07:00'] },
  }
  const { called, user } = renderScreen(<WorkspaceSetup />, {
    ...UNFINISHED,
    getWorkspaceSetup: INTAKE,
    getMission: intake({ pendingPrompts: [runPrompt()] }),
    listAutomations: { automations: [{ id: 'brief', status: 'Active', config: brief }] } as never,
    listDecisionQueue: [
      { kind: 'prompt', prompt: runPrompt({ id: 'of-build', build: { id: 'b', title: 'Order reader' } }) },
    ] as never,
    answerRunPrompt: () => undefined as never,
    setAutomationEnabled: () => {
      throw refusal('CONFLICT', 'Not now.')
    },
  })
  // Its Builds can't ask anywhere else yet.
  await screen.findByText('Order reader')
  for (const deny of screen.getAllByRole('button', { name: 'Deny' })) {
    await user.click(deny)
    await waitFor(() => expect(deny).toBeEnabled())
  }
  expect(called('answerRunPrompt').map(({ input }) => input)).toMatchObject([
    { id: runPrompt().id },
    { id: 'of-build' },
  ])
  await user.click(await screen.findByRole('switch', { name: 'Writes your brief' }))
  expect(called('setAutomationEnabled')[0]?.input).toMatchObject({ id: 'brief', enabled: false })
  expect(await screen.findByText('Not now.')).toBeVisible()
})

test.each([
  ['was never started', null],
  ['was archived', INTAKE],
])('an intake that %s begins with what it may read', async (_, setup) => {
  const { address } = renderScreen(<WorkspaceSetup />, {
    ...UNFINISHED,
    getWorkspaceSetup: () => setup,
    getMission: intake({ stage: 'Resolved' }),
  })
  await waitFor(() => expect(address()).toBe('/connect'))
})

test('the answer to a finished setup leaves a founder where he has gone meanwhile', async () => {
  let answer = () => {}
  const { address, called, user } = renderScreen(<ConnectSources />, {
    ...UNFINISHED,
    getNativeRuntimes: NO_TOOL,
    finishWorkspaceSetup: () =>
      new Promise<never>(resolve => {
        answer = () => resolve(undefined as never)
      }),
  })
  const offer = await screen.findByLabelText(/^What does the company offer/)
  await user.type(offer, 'Tea for offices')
  await user.click(screen.getByRole('button', { name: 'Finish setup' }))
  await waitFor(() => expect(called('finishWorkspaceSetup')).toHaveLength(1))
  const before = address()
  window.location.hash = '/settings/general'
  answer()
  await waitFor(() => expect(offer).toHaveValue(''))
  expect(address()).toBe(before)
  window.location.hash = ''
})
