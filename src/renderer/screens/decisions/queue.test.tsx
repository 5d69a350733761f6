import type { ActionRecord } from '@quorvane/api-server'
import { screen, waitFor, within } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { operationAction } from '../../testing/operations.ts'
import { actionRecord, missionSummary, runPrompt } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { DecisionQueue } from './DecisionQueue.tsx'
import { Decisions } from './Decisions.tsx'
import type { QueueScope } from './queue-scope.ts'

const build = (own: Partial<ActionRecord> = {}) =>
  actionRecord({
    id: 'build-1',
    type: 'start_build',
    actionHash: 'b'.repeat(64),
    payload: {
      title: 'Letters',
      workItemId: 'task-1',
      description: 'Print **letters**',
      outcome: '',
      acceptanceCriteria: '- They fit',
      workingDirectory: '/code/shop',
    },
    ...own,
  })
const reply = actionRecord({ id: 'reply-1', payload: { z: 1, a: { d: 1, c: 2 } }, actionHash: 'r1' })

const rows = (...ids: string[]) => waitFor(() => expect(shown()).toEqual(ids))
const shown = () => screen.queryAllByRole('article').flatMap(row => /^action-(.+)/.exec(row.id)?.[1] ?? [])

test('shows exactly what each approval covers, and cites it', async () => {
  let listed = [build({ failure: 'No device' }), reply]
  const { called, user } = renderScreen(<Decisions />, {
    listDecisionQueue: () => listed,
    listMissionBoard: [],
    decideAction: () => {
      listed = [reply]
      return { status: 'Executed' }
    },
  })
  await rows('build-1', 'reply-1')
  const [first, second] = screen.getAllByRole('article')
  expect(first).toHaveTextContent('Did not start: No device')
  expect(within(first!).getByText('letters').tagName).toBe('STRONG')
  expect(first).toHaveTextContent('/code/shop')
  expect(within(second!).getByText(/^\{/).textContent).toBe(
    '{\n  "a": {\n    "c": 2,\n    "d": 1\n  },\n  "z": 1\n}',
  )
  await user.click(within(first!).getByRole('button', { name: 'Try again' }))
  await rows('reply-1')
  expect(called('decideAction')[0]?.input).toEqual({
    actionId: 'build-1',
    decision: 'approve',
    expectedActionHash: 'b'.repeat(64),
  })
})

test('doesn’t ask to try again what was decided, though its answer got lost', async () => {
  let listed = [build(), reply]
  let connected = false
  const { user } = renderScreen(<Decisions />, {
    listDecisionQueue: () => listed,
    listMissionBoard: [],
    decideAction: () => {
      if (connected) listed = [reply]
      throw new Error('Lost')
    },
  })
  await rows('build-1', 'reply-1')
  const approve = () =>
    user.click(within(screen.getAllByRole('article')[0]!).getByRole('button', { name: 'Approve' }))
  await approve()
  expect(await screen.findByRole('alert')).toHaveTextContent('could not reach its server')
  connected = true
  await approve()
  await rows('reply-1')
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull())
})

test('from a glance to a sure yes in two keys, and to a no with its reason', async () => {
  const { called, user } = renderScreen(<Decisions />, {
    listDecisionQueue: [build(), reply, actionRecord({ id: 'third' })],
    listMissionBoard: [],
    decideAction: ({ decision }) => {
      if (decision === 'reject') throw refusal('CONFLICT', 'This was decided elsewhere.')
      return { dispatch: null } as never
    },
  })
  await rows('build-1', 'reply-1', 'third')
  expect(screen.getByRole('list', { name: 'Keys' })).toHaveTextContent('A then Enter approve')
  await user.keyboard('a{Enter}')
  await rows('reply-1', 'third')
  // The approve button of the row before must not answer for the next one.
  await user.keyboard('aj{Enter}')
  await user.keyboard('r')
  await user.type(await screen.findByRole('textbox', { name: 'Rejection reason' }), '  ')
  expect(screen.getByRole('button', { name: 'Reject this' })).toBeDisabled()
  await user.keyboard('too dear ')
  await user.keyboard('{Tab}{Tab}{Enter}')
  expect(await screen.findByRole('alert')).toHaveTextContent('This was decided elsewhere.')
  expect(called('decideAction').map(({ input }) => input)).toEqual([
    { actionId: 'build-1', decision: 'approve', expectedActionHash: 'b'.repeat(64) },
    { actionId: 'third', decision: 'reject', reason: 'too dear' },
  ])
  await rows('reply-1', 'third')
  // It is open again where the refusal is read, with what was written.
  const row = screen.getByRole('article', { name: 'send reply', current: true })
  expect(row).toHaveTextContent('This was decided elsewhere.')
  expect(within(row).getByRole('textbox', { name: 'Rejection reason' })).toHaveValue('  too dear ')
  await user.keyboard('{Escape}l')
  await rows('reply-1')
})

test('the first press of a key goes on from the row at hand', async () => {
  const { user } = renderScreen(<Decisions />, { listDecisionQueue: [build(), reply], listMissionBoard: [] })
  await rows('build-1', 'reply-1')
  const [first, second] = screen.getAllByRole('article')
  expect(first).toHaveAttribute('aria-current', 'true')
  await user.keyboard('j')
  expect(second).toHaveFocus()
  await user.keyboard('k')
  expect(first).toHaveFocus()
})

test('a refusal stands at its row, and leads to what must be settled first', async () => {
  const { user } = renderScreen(<Decisions />, {
    listDecisionQueue: [build(), reply],
    listMissionBoard: [],
    decideAction: () => {
      throw refusal('CONFLICT', 'Say first what you found.', undefined, '/operations?case=c1')
    },
  })
  await rows('build-1', 'reply-1')
  await user.keyboard('a{Enter}')
  const row = await screen.findByRole('article', { current: true })
  await waitFor(() => expect(row).toHaveFocus())
  expect(row).toHaveTextContent('Build — Letters')
  expect(within(row).getByRole('link', { name: 'Settle that first →' })).toHaveAttribute(
    'href',
    '/operations?case=c1',
  )
})

test('an action that failed after its approval waits anew, and one without its hash can’t be approved', async () => {
  let listed = [build(), actionRecord({ id: 'bare', actionHash: null as never })]
  const { called, user } = renderScreen(<Decisions />, {
    listDecisionQueue: () => listed,
    listMissionBoard: [],
    decideAction: () => {
      listed = [build({ failure: 'No device' }), ...listed.slice(1)]
      return { status: 'Pending' } as never
    },
  })
  await rows('build-1', 'bare')
  expect(within(screen.getAllByRole('article')[1]!).queryByRole('button', { name: 'Approve' })).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Approve' }))
  await user.click(await screen.findByRole('button', { name: 'Try again' }))
  expect(called('decideAction')).toHaveLength(2)
})

test('a read that fails after a decision keeps the rest at hand', async () => {
  let fails = false
  const { user } = renderScreen(<Decisions />, {
    listDecisionQueue: () => {
      if (fails) throw refusal('INTERNAL_SERVER_ERROR', 'Out of reach.')
      return [build(), reply]
    },
    listMissionBoard: [],
    decideAction: () => {
      fails = true
      return { status: 'Executed' }
    },
  })
  await rows('build-1', 'reply-1')
  await user.keyboard('a{Enter}')
  expect(await screen.findByRole('alert')).toHaveTextContent('Out of reach.')
  await rows('reply-1')
})

test('a business operation is read and decided in its own review, by keyboard', async () => {
  const operation = { type: 'execute_workspace_mcp', payload: { ...operationAction() }, actionHash: 'o1' }
  const { called, user } = renderScreen(<DecisionQueue />, {
    listDecisionQueue: [
      actionRecord({ id: 'unreadable', ...operation, payload: {} }),
      actionRecord({ id: 'operation', ...operation }),
    ],
    decideAction: () => ({ status: 'Approved' }) as never,
  })
  await rows('unreadable', 'operation')
  const [unreadable, row] = screen.getAllByRole('article')
  expect(within(unreadable!).getByText(/^Business operation execution is paused or/)).toBeVisible()
  expect(within(unreadable!).queryByRole('button', { name: 'Approve' })).toBeNull()
  expect(
    within(row!)
      .getAllByRole('button')
      .map(button => button.textContent),
  ).toEqual(['Reject proposal', 'Approve operation'])
  await user.keyboard('jjar')
  expect(screen.queryByRole('textbox')).toBeNull()
  await user.tab()
  await user.tab()
  await user.keyboard('{Enter}')
  await waitFor(() =>
    expect(called('decideAction')[0]?.input).toEqual({
      actionId: 'operation',
      decision: 'approve',
      expectedActionHash: 'o1',
    }),
  )
  await user.keyboard('l')
  await rows('unreadable')
})

test.each<[string, QueueScope | undefined, string[], boolean]>([
  ['everything', undefined, ['build-1', 'reply-1'], true],
  ['an initiative', { missionId: 'mission-1' }, ['reply-1'], true],
  ['a task', { workItemId: 'task-1' }, ['build-1'], false],
  ['a kind of action', { actionType: 'start_build' }, ['build-1'], false],
])('lists what belongs to %s', async (_what, scope, ids, showsPrompts) => {
  renderScreen(<DecisionQueue {...(scope && { scope })} />, {
    listDecisionQueue: [
      { kind: 'prompt', prompt: runPrompt({ missionId: 'mission-1' }) },
      build({ missionId: 'mission-2' }),
      reply,
    ],
  })
  await rows(...ids)
  expect(screen.queryAllByRole('region', { name: /^Waiting for you/ })).toHaveLength(showsPrompts ? 1 : 0)
})

test('says that nothing waits, but not inside something else', async () => {
  const { unmount } = renderScreen(<DecisionQueue />, { listDecisionQueue: [] })
  await screen.findByText('Nothing waiting on you.')
  unmount()
  const narrow = renderScreen(<DecisionQueue scope={{ actionType: 'run_ad' }} />, { listDecisionQueue: [] })
  await waitFor(() => expect(narrow.called('listDecisionQueue')).toHaveLength(1))
  expect(narrow.container).toBeEmptyDOMElement()
})

test('leads to the work in which an agent asks', async () => {
  const asks = (own: Parameters<typeof runPrompt>[0]) => ({ kind: 'prompt' as const, prompt: runPrompt(own) })
  renderScreen(<DecisionQueue />, {
    listDecisionQueue: [
      asks({ id: 'p1', build: { id: 'b1', title: 'Clean up' } }),
      asks({ id: 'p2', build: { id: 'b2', title: 'Drag a boat' }, missionId: 'm1', missionTitle: 'Map' }),
      asks({ id: 'p3', missionId: 'm1', missionTitle: 'Map' }),
    ],
    listMissionBoard: [],
  })
  await screen.findByText('Clean up')
  const links = screen.getAllByRole('link')
  expect(links.map(link => [link.textContent, link.getAttribute('href')])).toEqual([
    ['Clean up', '/build/b1'],
    ['Drag a boat', '/build/b2'],
    ['Map', '/initiatives/m1'],
    ['Map', '/initiatives/m1'],
  ])
})

test('leads from an empty queue to what waits elsewhere', async () => {
  renderScreen(<Decisions />, {
    listDecisionQueue: [],
    listCases: { items: [], total: 3, topics: [] },
    listMissionBoard: [missionSummary({ latestRun: { status: 'AwaitingInput', errorMessage: null } })],
  })
  expect(await screen.findByRole('link', { name: '3 customer cases waiting for you' })).toBeVisible()
  expect(await screen.findByRole('link', { name: '1 thing for you under CIC' })).toBeVisible()
})
