import { PREPARING_RECORDS } from '@quorvane/operating-contracts'
import { useQuery } from '@tanstack/react-query'
import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { ownDrafts, useOwnDraft } from '../data/drafts/own-drafts.ts'
import { useTRPC } from '../lib/api.ts'
import { API_URL } from '../lib/server-address.ts'
import { WorkspaceProvider } from '../lib/workspace.tsx'
import { refusal } from '../testing/api-stub.ts'
import { FOUNDER, stubDesktop } from '../testing/desktop-stub.ts'
import { answerProof } from '../testing/own-server.ts'
import { missionSummary } from '../testing/records.ts'
import { renderScreen } from '../testing/render-screen.tsx'
import { AuthGate } from './AuthGate.tsx'
import { SessionGate } from './SessionGate.tsx'

/** A refusal as the bridge hands it to the page. */
const refusedRead = (sentence: string) =>
  new Error(`Error invoking remote method 'auth:getSession': Error: ${sentence}`)

const GRACE = { ...FOUNDER, user: { ...FOUNDER.user, id: 'account-2', name: 'Grace' } }

/** Records everything it ever shows, one frame long or not. */
function Board({ shown }: { shown: string[] }) {
  const { data, error } = useQuery(useTRPC().listMissionBoard.queryOptions({ workspaceSlug: 'northwind' }))
  const titles = data?.map(row => row.title).join() ?? (error ? 'refused' : 'nothing')
  shown.push(titles)
  return <p>{titles}</p>
}

const signedIn = (answers: Parameters<typeof renderScreen>[1], shown: string[] = []) =>
  renderScreen(
    <SessionGate>
      <AuthGate>
        <Board shown={shown} />
      </AuthGate>
    </SessionGate>,
    answers,
  )

it('never shows one account what another one read', async () => {
  const { push } = stubDesktop()
  const shown: string[] = []
  let title = 'Ada’s initiative'
  signedIn({ listMissionBoard: () => [missionSummary({ title })] }, shown)
  await screen.findByText('Ada’s initiative')

  shown.length = 0
  title = 'Grace’s initiative'
  act(() => push('auth:onChanged', GRACE))
  await screen.findByText('Grace’s initiative')
  expect(shown).not.toContain('Ada’s initiative')

  act(() => push('auth:onChanged', null))
  expect(screen.getByRole('heading', { name: 'Sign in' })).toBeVisible()
  shown.length = 0
  act(() => push('auth:onChanged', GRACE))
  await screen.findByText('Grace’s initiative')
  expect(shown[0]).toBe('nothing')
})

const notes = ownDrafts<string>('qv:test-notes')
function Notes() {
  const draft = useOwnDraft(notes, 'a')
  return (
    <>
      <input
        aria-label="Note"
        value={draft.value ?? ''}
        onChange={({ target }) => draft.write(target.value)}
      />
      {draft.key && <p>Ready</p>}
    </>
  )
}

it('gives unsaved texts back to their own account alone', async () => {
  const { push } = stubDesktop()
  const { user } = renderScreen(
    <AuthGate>
      <WorkspaceProvider>
        <Notes />
      </WorkspaceProvider>
    </AuthGate>,
  )
  await screen.findByText('Ready')
  await user.type(screen.getByLabelText('Note'), 'Ada’s draft')
  for (const [founder, text] of [
    [GRACE, ''],
    [FOUNDER, 'Ada’s draft'],
  ] as const) {
    act(() => push('auth:onChanged', null))
    act(() => push('auth:onChanged', founder))
    await screen.findByText('Ready')
    expect(screen.getByLabelText('Note')).toHaveValue(text)
  }
})

it('ignores a session answer that was on its way when the founder signed out', async () => {
  let answer = (_: typeof FOUNDER) => {}
  const { push } = stubDesktop({ auth: { getSession: () => new Promise(resolve => (answer = resolve)) } })
  signedIn({})
  expect(screen.getByText(/Connecting…/)).toBeVisible()
  act(() => push('auth:onChanged', null))
  await act(async () => answer(FOUNDER))
  expect(screen.getByRole('heading', { name: 'Sign in' })).toBeVisible()
})

it('keeps the half-typed sign-in while the window is away', async () => {
  stubDesktop({ auth: { getSession: async () => null } })
  signedIn({})
  await userEvent.type(await screen.findByLabelText('Email'), 'ada@')
  await act(async () => window.dispatchEvent(new Event('focus')))
  expect(screen.getByLabelText('Email')).toHaveValue('ada@')
})

it('says why the server has nothing to answer', async () => {
  const reason = 'The records in /data can’t be opened. The file is empty.'
  stubDesktop({ auth: { getSession: async () => Promise.reject(refusedRead(reason)) } })
  signedIn({})
  expect(await screen.findByText(reason)).toBeVisible()
})

it.each([
  ['Quorvane could not connect. Try again.', 'Quorvane can’t reach its server'],
  [PREPARING_RECORDS, 'Quorvane is getting ready'],
])('says about a server that answers “%s”: %s, and comes back by itself', async (reason, heading) => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const getSession = vi.fn().mockRejectedValue(refusedRead(reason))
  stubDesktop({ auth: { getSession } })
  signedIn({ listMissionBoard: [missionSummary()] })
  await screen.findByRole('heading', { name: heading })
  getSession.mockResolvedValue(FOUNDER)
  await act(() => vi.advanceTimersByTimeAsync(3_000))
  expect(await screen.findByText('Win back lapsed customers')).toBeVisible()
})

it.each([
  ['the same founder comes back to where they were', FOUNDER, '#/sales/lead-7'],
  ['another one starts at home', GRACE, '#/'],
])('after a sign-out %s', async (_, next, hash) => {
  const { push } = stubDesktop()
  signedIn({ listMissionBoard: [missionSummary()] })
  await screen.findByText('Win back lapsed customers')
  window.location.hash = '#/sales/lead-7'
  act(() => push('auth:onChanged', null))
  act(() => push('auth:onChanged', next))
  await screen.findByText('Win back lapsed customers')
  expect(window.location.hash).toBe(hash)
})

it('signs out once when the session has expired', async () => {
  const signOut = vi.fn(async () => {})
  stubDesktop({ auth: { signOut } })
  signedIn({
    listMissionBoard: () => {
      throw refusal('UNAUTHORIZED', 'Sign in again.')
    },
  })
  await screen.findByText('refused')
  expect(signOut).toHaveBeenCalledOnce()
})

const TOO_OLD = refusal('UNAUTHORIZED', 'Quorvane 0.1 is too old.', 'CLIENT_UPDATE_REQUIRED')
const tooOld = {
  listMissionBoard: () => {
    throw TOO_OLD
  },
}

it('updates a version that the server refuses', async () => {
  const updates = {
    status: vi.fn(async () => ({ status: 'idle' as const, version: '0.1.0', supported: true })),
    check: vi
      .fn()
      .mockResolvedValueOnce({ status: 'idle' })
      .mockResolvedValueOnce({ status: 'available', nextVersion: '0.2.0' }),
    download: vi.fn(async () => {}),
    install: vi
      .fn()
      .mockRejectedValue(
        new Error("Error invoking remote method 'updates:install': Error: Finish your work first."),
      ),
  }
  stubDesktop({ updates })
  const { user } = signedIn(tooOld)
  expect(await screen.findByRole('alert')).toHaveTextContent('Quorvane 0.1 is too old.')
  expect(screen.queryByText('refused')).toBeNull()

  await user.click(screen.getByRole('button', { name: 'Update Quorvane' }))
  await screen.findByText('No newer Quorvane is published yet. Try again in a few minutes.')
  await user.click(screen.getByRole('button', { name: 'Update Quorvane' }))
  await user.click(await screen.findByRole('button', { name: 'Install and restart' }))
  expect(updates.download).toHaveBeenCalledOnce()
  await screen.findByText('Finish your work first.')
  expect(screen.getByRole('button', { name: 'Update Quorvane' })).toBeEnabled()
})

it('goes straight to the installation of an update that is already here', async () => {
  stubDesktop({
    updates: { status: async () => ({ status: 'downloaded', version: '0.1.0', supported: true }) },
  })
  const { user } = signedIn(tooOld)
  await user.click(await screen.findByRole('button', { name: 'Update Quorvane' }))
  await screen.findByRole('button', { name: 'Install and restart' })
})

it('signs in through the server itself in a plain browser', async () => {
  delete window.desktop
  const asked: [string, unknown][] = []
  let session: typeof FOUNDER | null = null
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
    const proof = answerProof(address)
    if (proof) return proof
    asked.push([address, options.credentials])
    if (address.endsWith('/sign-in/email-otp')) session = FOUNDER
    if (address.endsWith('/get-session')) return Response.json(session)
    return Response.json({})
  })
  const { user } = signedIn({ listMissionBoard: [missionSummary()] })
  await user.type(await screen.findByLabelText('Email'), 'ada@example.com{Enter}')
  await user.type(await screen.findByLabelText(/Code sent to/), '123456')
  await screen.findByText('Win back lapsed customers')
  await waitFor(() => expect(asked.every(([, credentials]) => credentials === 'include')).toBe(true))
  expect(asked[0]).toEqual([`${API_URL}/api/auth/get-session`, 'include'])
})
