import type { CaseRecord, ListedCase } from '@quorvane/api-server'
import { CAME_WITH_FILE } from '@quorvane/operating-contracts'
import { screen, waitFor, within } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { comesForNews } from '../../components/news-place.ts'
import { refusal } from '../../testing/api-stub.ts'
import { renderScreen, WORKSPACE } from '../../testing/render-screen.tsx'
import { Operations } from './Operations.tsx'

const AT = '2026-03-01T08:00:00Z'
const shared = (id: string) => ({
  id,
  title: `Case ${id}`,
  customerRef: 'Ida',
  severity: null,
  reportedAt: AT,
  sourceStatus: { value: 'open', category: 'open' },
  investigation: null,
})
const listed = (id: string): ListedCase => ({
  ...shared(id),
  sources: [{ topic: 'Payments', messages: [{ content: 'Help' }] }],
  latestMessage: { author: 'customer', content: 'Help', at: AT },
  work: { lastUnansweredCustomerAt: AT },
})
const record = (id: string): CaseRecord => ({
  ...shared(id),
  missionId: null,
  triage: null,
  source: { topic: 'Payments', lastSyncedAt: AT, unavailableAt: null },
  sourceRevision: 'r1',
  work: {
    revision: 1,
    state: 'open',
    outcome: null,
    dueReason: null,
    dueAt: null,
    pendingWakeUpId: null,
    pendingDraftEventId: null,
  },
  messages: [{ id: 'm1', author: 'customer', content: 'Help', sourceCreatedAt: AT }],
  events: [],
  actions: [],
  actionRows: [],
  suggestions: [],
})
const STATUSES = [
  { value: 'open', category: 'open' },
  { value: 'closed', category: 'closed' },
]
const answers = {
  getCxConnection: null,
  listCases: { items: [listed('a'), listed('b')], total: 2, topics: ['Payments'] },
  getCase: ({ caseId }: { caseId: string }) => record(caseId),
  getCaseCapabilities: {
    available: true,
    reason: '',
    statuses: STATUSES,
    reply: { supported: true, maxLength: 100 },
  },
}
const at = (search = '') => ({ route: `/operations${search}` })

beforeEach(() => {
  // Not a part of jsdom.
  globalThis.ResizeObserver ??= class {
    observe() {}
    unobserve() {}
    disconnect() {}
  }
})

test('opens cases beside the queue, by pointer and arrows, and Escape leads back to the row', async () => {
  const { user, address } = renderScreen(<Operations />, answers, at())
  await user.click(await screen.findByRole('link', { name: /Case a/ }))
  expect(address()).toBe(`/operations?case=a&caseWorkspace=${WORKSPACE.id}`)
  await user.keyboard('{ArrowDown}')
  expect(address()).toContain('case=b')
  expect(await screen.findByRole('heading', { name: 'Case b' })).toBeVisible()
  await user.keyboard('{Escape}')
  expect(address()).toBe('/operations')
  expect(screen.getByRole('link', { name: /Case b/ })).toHaveFocus()
})

test('a case that the list doesn’t hold gives the focus to the list itself', async () => {
  const { user } = renderScreen(<Operations />, answers, at('?case=elsewhere'))
  await screen.findByRole('link', { name: /Case a/ })
  await user.click(await screen.findByRole('button', { name: 'Close case' }))
  expect(screen.getByRole('region', { name: 'Case list' })).toHaveFocus()
})

test('refreshes the cases of the tool server and of the mailbox, both again after one failed', async () => {
  const source = (id: string) => ({
    id,
    status: 'Active' as const,
    importedCases: 0,
    sync: { paused: false, initialScanDone: true, lastCompletedAt: null, lastError: null },
  })
  let isDown = true
  const { user, called } = renderScreen(
    <Operations />,
    {
      ...answers,
      getCxConnection: ({ source: kind }: { source?: string }) =>
        source(kind === 'gmail' ? 'mailbox' : 'server'),
      syncCxConnection({ connectionId }: { connectionId: string }) {
        if (isDown && connectionId === 'mailbox') throw new Error('No connection.')
        return { imported: 2, more: false, skipped: false }
      },
    },
    at(),
  )
  const refresh = await screen.findByRole('button', { name: 'Refresh cases' })
  await expect.poll(() => refresh).toBeEnabled()
  await user.click(refresh)
  expect(await screen.findByText(/2 cases imported or updated/)).toBeVisible()
  isDown = false
  await user.click(refresh)
  expect(await screen.findByText(/Refresh complete. 4 cases/)).toBeVisible()
  expect(called('syncCxConnection').map(({ input }) => input)).toMatchObject([
    { connectionId: 'server' },
    { connectionId: 'mailbox' },
    { connectionId: 'server' },
    { connectionId: 'mailbox' },
  ])
})

test('shows why no letter comes, though the tool server works', async () => {
  const source = {
    importedCases: 0,
    sync: { paused: false, initialScanDone: true, lastCompletedAt: AT, lastError: null },
  }
  const refused = 'Gmail refused the app password. Connect the mailbox again.'
  renderScreen(
    <Operations />,
    {
      ...answers,
      getCxConnection: ({ source: kind }: { source?: string }) =>
        kind === 'gmail'
          ? { ...source, id: 'mailbox', status: 'Failed', sync: { ...source.sync, lastError: refused } }
          : { ...source, id: 'server', status: 'Active' },
    },
    at(),
  )
  expect(await screen.findByRole('alert')).toHaveTextContent(refused)
})

test('names who wrote besides the customer, and who gets the answer', async () => {
  const letter = {
    id: 'm2',
    author: 'customer',
    writer: 'Per (per@x.example)',
    content: 'Yes',
    sourceCreatedAt: AT,
  }
  const { messages } = record('a')
  renderScreen(
    <Operations />,
    { ...answers, getCase: { ...record('a'), messages: [...messages, letter] } },
    at('?case=a'),
  )
  const said = within(await screen.findByRole('region', { name: 'Customer conversation' }))
  expect(said.getAllByRole('article').map(one => one.querySelector('b')?.textContent)).toEqual([
    'Customer',
    'Per (per@x.example)',
  ])
  expect(within(screen.getByRole('region', { name: 'Reply to customer' })).getByText('To Ida')).toBeVisible()
})

test('leads from a letter with a photo to that letter in Gmail, where its mailbox is still connected', async () => {
  const letter = {
    id: '5e0c8c1e-4b1f-4a58-9d0e-2f4f7a0b6c11 <m3@x.example>',
    author: 'customer',
    content: `It broke.\n\n${CAME_WITH_FILE}`,
    sourceCreatedAt: AT,
  }
  const source = { topic: 'Email', lastSyncedAt: AT, unavailableAt: null }
  const { user } = renderScreen(
    <Operations />,
    {
      ...answers,
      getCase: ({ caseId }: { caseId: string }) => ({
        ...record(caseId),
        messages: [letter],
        source: { ...source, ...(caseId === 'b' && { unavailableAt: AT }) },
      }),
      getCxConnection: ({ source }: { source?: string | undefined }) =>
        source === 'gmail'
          ? {
              id: 'mailbox',
              status: 'Active',
              mailbox: 'us+a@b.example',
              importedCases: 1,
              sync: { paused: false, initialScanDone: true, lastCompletedAt: AT, lastError: null },
            }
          : null,
    },
    at('?case=a'),
  )
  expect(await screen.findByRole('link', { name: CAME_WITH_FILE })).toHaveAttribute(
    'href',
    'https://mail.google.com/mail/?authuser=us%2Ba%40b.example#search/rfc822msgid%3Am3%40x.example',
  )
  await user.click(screen.getByRole('link', { name: /Case b/ }))
  expect(await screen.findByRole('heading', { name: 'Case b' })).toBeVisible()
  expect(screen.queryByRole('link', { name: CAME_WITH_FILE })).toBeNull()
})

test('loads the next page once it can be read, and keeps the first meanwhile', async () => {
  let isDown = true
  const { user } = renderScreen(
    <Operations />,
    {
      ...answers,
      listCases: ({ cursor }: { cursor?: string | undefined }) => {
        if (!cursor) return { items: [listed('a')], total: 2, topics: [], nextCursor: 'second' }
        if (isDown) throw new Error('No connection.')
        return { items: [listed('b')], total: 2, topics: [] }
      },
    },
    at(),
  )
  const more = await screen.findByRole('button', { name: 'Load more' })
  await user.click(more)
  expect(await screen.findByRole('alert')).toBeVisible()
  expect(screen.getByRole('link', { name: /Case a/ })).toBeVisible()
  isDown = false
  await user.click(more)
  expect(await screen.findByRole('link', { name: /Case b/ })).toBeVisible()
  expect(screen.queryByRole('alert')).toBeNull()
})

test('leads from a search that finds nothing here to where it does', async () => {
  const closed = { ...answers.listCases, items: [listed('a')], total: 1 }
  const { user } = renderScreen(
    <Operations />,
    {
      ...answers,
      getCxConnection: {
        id: 'mailbox',
        status: 'Active',
        importedCases: 1,
        sync: { paused: false, initialScanDone: true, lastCompletedAt: AT, lastError: null },
      },
      listCases: ({ filter }: { filter: string }) =>
        filter === 'resolved' ? closed : { items: [], total: 0, topics: [] },
    },
    at(),
  )
  await user.click(await screen.findByRole('button', { name: 'Needs attention' }))
  expect(await screen.findByText('No cases in this view.')).toBeVisible()
  expect(screen.queryByRole('button', { name: /^Show/ })).toBeNull()
  await user.type(screen.getByRole('textbox', { name: 'Search cases' }), 'ida')
  await user.click(await screen.findByRole('button', { name: 'Show 1 closed' }))
  expect(await screen.findByRole('link', { name: /Case a/ })).toBeVisible()
  expect(screen.getByRole('textbox', { name: 'Search cases' })).toHaveValue('ida')
  expect(screen.queryByRole('button', { name: /^Show/ })).toBeNull()
})

test('counts no cases that could not be read', async () => {
  let isAway = true
  const listCases = () => {
    if (isAway) throw new Error('The server is away.')
    return answers.listCases
  }
  const { user } = renderScreen(<Operations />, { ...answers, listCases }, at())
  expect(await screen.findByRole('alert')).toBeVisible()
  expect(screen.queryByText('0 open')).toBeNull()
  isAway = false
  await user.click(screen.getByRole('button', { name: 'Retry loading cases' }))
  expect(await screen.findByText('2 open')).toBeVisible()
})

test.each([
  ['though the details were put away', false],
  ['also where they lie over the conversation', true],
])('shows what support found to whoever comes for it, %s', async (_, matches) => {
  localStorage.setItem('qv:cx-case-rail-open', '0')
  const media = vi.spyOn(window, 'matchMedia')
  media.mockReturnValue(Object.assign(new EventTarget(), { matches }) as MediaQueryList)
  comesForNews.set(true)
  renderScreen(<Operations />, answers, at('?case=a'))
  expect(await screen.findByRole('region', { name: 'Case details' })).toBeVisible()
  media.mockRestore()
})

test('closes here what the source calls closed already, though the customer has written since', async () => {
  const reopened = { ...record('a'), sourceStatus: STATUSES[1]! }
  const { user, called } = renderScreen(<Operations />, { ...answers, getCase: reopened }, at('?case=a'))
  const rail = within(await screen.findByRole('region', { name: 'Case details' }))
  await user.click(await rail.findByRole('button', { name: 'Close case' }))
  expect(called('resolveCase')).toHaveLength(1)
})

test('closes here what the agent advises to close, where the source keeps no status', async () => {
  const groups = [{ caseIds: ['a'], summary: 'Refunded.', disposition: 'ready_to_close' }]
  const triage = { groups, reports: [{ caseId: 'a', sourceRevision: null }] }
  const getCaseCapabilities = { ...answers.getCaseCapabilities, statuses: [] }
  const { user, called } = renderScreen(
    <Operations />,
    { ...answers, getCase: { ...record('a'), sourceRevision: null, triage }, getCaseCapabilities },
    at('?case=a'),
  )
  const advice = within(await screen.findByRole('region', { name: 'Recommended status change' }))
  await user.click(await advice.findByRole('button', { name: 'Close report' }))
  expect(called('resolveCase')).toHaveLength(1)
})

test('leads from a case that was written on a network to the thread in which it is answered', async () => {
  const source = { topic: 'Instagram', lastSyncedAt: AT, unavailableAt: null, threadId: 'thread-1' }
  const capabilities = { ...answers.getCaseCapabilities, available: false, reason: 'Answer it in the inbox.' }
  renderScreen(
    <Operations />,
    {
      ...answers,
      getCase: { ...record('a'), source },
      getCaseCapabilities: { ...capabilities, statuses: [] },
    },
    at('?case=a'),
  )
  const reply = within(await screen.findByRole('region', { name: 'Reply to customer' }))
  expect(await reply.findByRole('link', { name: 'Open the thread' })).toHaveAttribute(
    'href',
    '/growth/inbox/thread-1',
  )
})

test('opens no case of another workspace', async () => {
  renderScreen(<Operations />, answers, at('?case=a&caseWorkspace=other'))
  await screen.findByRole('link', { name: /Case a/ })
  expect(screen.getByText('Select a case to read the conversation.')).toBeVisible()
})

test('sends through the gate with the hash of what was proposed, and warns when the answer is lost', async () => {
  const { user, called } = renderScreen(
    <Operations />,
    {
      ...answers,
      updateCaseDraft: { workflowRevision: 2, draftEventId: 'd1' },
      proposeCaseAction: { id: 'action', actionHash: 'hash' },
      decideAction: () => {
        throw refusal('CONFLICT', 'This was already decided.')
      },
    },
    at('?case=a'),
  )
  await screen.findByRole('link', { name: /Case a/ })
  await user.type(await screen.findByRole('textbox', { name: 'Reply draft' }), 'On its way')
  await waitFor(() => expect(screen.getByRole('button', { name: 'Send reply' })).toBeEnabled())
  await user.click(screen.getByRole('button', { name: 'Send reply' }))
  expect(await screen.findByText(/already decided. Completion is not confirmed/)).toBeVisible()
  expect(called('proposeCaseAction')[0]!.input).toMatchObject({
    expectedWorkflowRevision: 2,
    draftEventId: 'd1',
  })
  expect(called('decideAction')[0]!.input).toMatchObject({ actionId: 'action', expectedActionHash: 'hash' })
  expect(called('getCase').length).toBeGreaterThan(1)
  expect(screen.getByRole('textbox', { name: 'Reply draft' })).toBeDisabled()
})

test('lets the founder say what became of an action whose answer got lost', async () => {
  const lost: CaseRecord = {
    ...record('a'),
    actions: [
      { actionId: 'x', dispatchState: 'reconciling', createdAt: AT, errorMessage: null, executionId: 'run' },
    ],
    actionRows: [{ id: 'x', status: 'Approved', payload: {} }],
  }
  const { user, called } = renderScreen(<Operations />, { ...answers, getCase: lost }, at('?case=a'))
  await screen.findByRole('link', { name: /Case a/ })
  const box = within(await screen.findByRole('region', { name: 'Reply to customer' }))
  await user.click(box.getByRole('button', { name: 'It happened' }))
  expect(called('resolveWorkspaceOperation')[0]!.input).toMatchObject({ executionId: 'run', applied: true })
  expect(await screen.findByRole('textbox', { name: 'Reply draft' })).toBeDisabled()
})
