import type { ActionRecord } from '@quorvane/api-server'
import { act, screen, waitFor, within } from '@testing-library/react'
import { Link } from 'react-router'
import { expect, it, vi } from 'vitest'
import { mapQueueItem, type QueueItem } from '../../../data/decision-queue.model.ts'
import { refusal } from '../../../testing/api-stub.ts'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { InitiativePlanReview } from './InitiativePlanReview.tsx'
import { PlanApprovalCard } from './PlanApprovalCard.tsx'
import { PlanReader } from './PlanReader.tsx'
import type { PlanProposal } from './plan-words.ts'

const entry = (fields: Partial<PlanProposal['plans'][number]>): PlanProposal['plans'][number] => ({
  artifactId: 'plan',
  versionId: 'v',
  title: 'Season opening',
  role: 'canonical',
  parentArtifactId: null,
  lane: null,
  content: 'Marinas first.\n\n## Order',
  contentHash: '0123456789abcdef',
  briefStamp: 'b1',
  ...fields,
})

const payload: PlanProposal = {
  initiativeTitle: 'Season opening',
  briefStamp: 'b1',
  contract: { target: 'All 61 marinas', closeCondition: 'A paid booking each' },
  plans: [entry({}), entry({ artifactId: 'letter', title: 'Letter', role: 'subplan', content: 'Ahoy!' })],
  trees: [{ rootId: 't1', title: 'Write', content: 'Tasks', tasksHash: 'h' }],
}

const row = {
  kind: 'action',
  id: 'a1',
  type: 'approve_initiative_plan',
  actionHash: 'hash-1',
  payload,
  risk: 'Authorize',
  missionId: 'm1',
  missionTitle: 'Season opening',
  caseId: null,
  caseTitle: null,
  createdAt: '2026-01-01T00:00:00Z',
  executionEnabled: true,
  failure: null,
} as unknown as ActionRecord & { kind: 'action' }

const page = (answers = {}, route = '/initiatives/m1/plan/a1') =>
  renderScreen(
    <InitiativePlanReview />,
    { listDecisionQueue: [row], ...answers },
    { route, path: '/initiatives/:missionId/plan/:actionId' },
  )

it('shows each plan of the bundle and approves exactly what was read', async () => {
  let waiting = [row]
  const { user, called, queryClient } = page({
    listDecisionQueue: () => waiting,
    decideAction: { status: 'Executed' },
  })
  expect(await screen.findByText('Brief b1 · 1 canonical · 2 child plans')).toBeVisible()
  await user.click(screen.getByRole('button', { name: /Letter/ }))
  expect(screen.getByText('Ahoy!')).toBeVisible()
  expect(screen.getByText('Child sub-plan')).toBeVisible()
  await user.click(screen.getByRole('button', { name: /Tasks/ }))
  expect(screen.getByText('Tasks sub-plan')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Accept → Execute' }))
  expect(screen.getByText('✓ Plan accepted — moving to Execute')).toBeVisible()
  expect(called('decideAction')[0]?.input).toEqual({
    actionId: 'a1',
    decision: 'approve',
    expectedActionHash: 'hash-1',
  })
  waiting = []
  await act(() => queryClient.invalidateQueries())
  expect(await screen.findByText('Plan review closed')).toBeVisible()
  expect(screen.getByText('✓ Plan accepted — moving to Execute')).toBeVisible()
})

it('gives a refused revision back with its words', async () => {
  const { user } = page({
    decideAction: () => {
      throw refusal('CONFLICT', 'This was already decided.')
    },
  })
  await user.click(await screen.findByRole('button', { name: 'Revise' }))
  const send = screen.getByRole('button', { name: 'Request revision' })
  const words = screen.getByRole('textbox')
  await user.type(words, '   ')
  expect(send).toBeDisabled()
  await user.type(words, 'Earlier')
  await user.click(send)
  expect(await screen.findByRole('alert')).toHaveTextContent('This was already decided.')
  expect(screen.getByRole('textbox')).toHaveValue('   Earlier')
})

it('keeps the words for one plan from the next, and shows them to whoever comes back', async () => {
  const { user } = renderScreen(
    <>
      <Link to="/initiatives/m1/plan/a2">Next</Link>
      <Link to="/initiatives/m1/plan/a1">Back</Link>
      <InitiativePlanReview />
    </>,
    { listDecisionQueue: [row, { ...row, id: 'a2' }] },
    { route: '/initiatives/m1/plan/a1', path: '/initiatives/:missionId/plan/:actionId' },
  )
  await user.click(await screen.findByRole('button', { name: 'Reject' }))
  await user.type(screen.getByRole('textbox'), 'Too dear')
  await user.click(screen.getByRole('link', { name: 'Next' }))
  expect(await screen.findByRole('button', { name: 'Accept → Execute' })).toBeVisible()
  expect(screen.queryByRole('textbox')).toBeNull()
  await user.click(screen.getByRole('link', { name: 'Back' }))
  expect(await screen.findByRole('textbox', { name: 'Why it is rejected' })).toHaveValue('Too dear')
})

it('keeps the words for a plan that is proposed anew while they are written', async () => {
  let waiting = [row]
  const { user, queryClient } = renderScreen(
    <>
      <Link to="/initiatives/m1/plan/a2">Next</Link>
      <InitiativePlanReview />
    </>,
    { listDecisionQueue: () => waiting },
    { route: '/initiatives/m1/plan/a1', path: '/initiatives/:missionId/plan/:actionId' },
  )
  await user.click(await screen.findByRole('button', { name: 'Revise' }))
  await user.type(screen.getByRole('textbox'), 'Too dear')
  waiting = [{ ...row, id: 'a2', replaces: ['a1'] }]
  await act(() => queryClient.invalidateQueries())
  expect(await screen.findByText('Plan review closed')).toBeVisible()
  await user.click(screen.getByRole('link', { name: 'Next' }))
  expect(await screen.findByRole('textbox', { name: 'What must change' })).toHaveValue('Too dear')
})

it.each([
  ['of another initiative', '/initiatives/m2/plan/a1'],
  ['that is decided', '/initiatives/m1/plan/a2'],
])('closes the review of an action %s', async (_, route) => {
  page({}, route)
  expect(await screen.findByText('Plan review closed')).toBeVisible()
})

it('reads whichever plan is chosen on the card, and rejects without a reason that is blank', async () => {
  const onRead = vi.fn()
  const onReject = vi.fn()
  const { user } = renderScreen(
    <PlanApprovalCard
      actionId="a1"
      missionId="m1"
      proposal={payload}
      decided={undefined}
      deciding={false}
      onAccept={vi.fn()}
      onRevise={vi.fn()}
      onReject={onReject}
      onRead={onRead}
    />,
  )
  await user.click(screen.getByRole('button', { name: 'Tasks' }))
  expect(screen.getByText('Write')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Sub-plan 1' }))
  await user.click(screen.getByRole('button', { name: 'Read the whole plan →' }))
  expect(onRead).toHaveBeenCalledWith(
    expect.objectContaining({ label: 'Sub-plan 1', title: 'Letter', text: 'Ahoy!' }),
  )
  await user.click(screen.getByRole('button', { name: 'Reject' }))
  await user.type(screen.getByRole('textbox'), '  ')
  await user.click(screen.getByRole('button', { name: 'Reject plan' }))
  expect(onReject).toHaveBeenCalledWith('a1', undefined)
})

it.each<[string, Partial<PlanProposal>, string, string]>([
  [
    'changed',
    { plans: [entry({ content: 'Boaters first.' })] },
    'Boaters first.',
    'You see the new version.',
  ],
  ['as it was', {}, 'Marinas first.', 'This text is the same.'],
  ['without it', { plans: [entry({ artifactId: 'p2' })] }, 'Marinas first.', 'without this text'],
])('follows a plan that is proposed anew while it is read: %s', (_, changed, text, news) => {
  const read = vi.fn()
  const waits = mapQueueItem(row)
  const card = (
    <PlanApprovalCard
      actionId="a1"
      missionId="m1"
      proposal={payload}
      decided={undefined}
      deciding={false}
      onAccept={vi.fn()}
      onRevise={vi.fn()}
      onReject={vi.fn()}
      onRead={read}
    />
  )
  const first = renderScreen(card)
  act(() => screen.getByRole('button', { name: 'Read the whole plan →' }).click())
  first.unmount()
  const reader = (item: QueueItem) => (
    <PlanReader reading={read.mock.calls[0]![0]} waiting={[item]} onClose={vi.fn()} />
  )
  const opened = renderScreen(reader(waits))
  expect(screen.getByText('Marinas first.')).toBeVisible()
  expect(screen.queryByText(/anew/)).toBeNull()
  opened.unmount()
  const again = { ...row, id: 'a2', replaces: ['a1'], payload: { ...payload, ...changed } } as typeof row
  renderScreen(reader(mapQueueItem(again)))
  expect(screen.getByText(text)).toBeVisible()
  expect(screen.getByText(/anew/)).toHaveTextContent(news)
})

it('reads a draft whole, as it stands now, and closes by a press beside it', async () => {
  const onClose = vi.fn()
  const document = {
    id: 'd',
    title: 'Draft',
    type: 'plan',
    content: 'Words\n\n<!-- More words -->',
    updatedAt: '2026-01-01T00:00:00Z',
  }
  const { user } = renderScreen(
    <>
      <p>Beside</p>
      <PlanReader reading={{ artifactId: 'd' }} waiting={[]} onClose={onClose} />
    </>,
    { getArtifact: document },
  )
  const drawer = screen.getByRole('dialog', { name: 'Plan' })
  expect(await within(drawer).findByText('Words')).toBeVisible()
  expect(within(drawer).getByText('<!-- More words -->')).toBeVisible()
  await user.click(within(drawer).getByText('Words'))
  expect(onClose).not.toHaveBeenCalled()
  await user.click(screen.getByText('Beside'))
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
})
