/*
 * Renders the operation form, the review of a proposal and the operations of one tool server
 * against stubbed api answers, and checks both what is shown and what was sent. The stubs take
 * either a value or a function, and `called` gives back the recorded inputs of one procedure in
 * order. Fixtures tie the parts together: the form carries the ids of the default operation, the
 * prepared answer supplies the id that a proposal sends, and the proposal supplies the hash that
 * an approval sends. The last test leaves the screens and drives the hook behind the decisions
 * directly.
 */
import type { OperationProposal, PreparedOperation } from '@quorvane/api-server'
import { act, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { refusal } from '../../../testing/api-stub.ts'
import {
  CREDIT,
  DATABASE,
  execution,
  preparation,
  proposal,
  TOOL_SERVER,
  target,
  workspaceOperation,
} from '../../../testing/operations.ts'
import { renderAccessor, renderScreen, WORKSPACE } from '../../../testing/render-screen.tsx'
import { OperationActionReview } from './OperationActionReview.tsx'
import { OperationForm } from './OperationForm.tsx'
import { useOperatingActions } from './operations.data.ts'
import { ServerOperations } from './ServerOperations.tsx'

/**
 * Taken from the same fixture that the stubbed list returns, so the form finds its own version
 * there. The case with the version `newer` works by breaking this match.
 */
const { operationId, versionId } = workspaceOperation()
const form = <OperationForm operationId={operationId} versionId={versionId} initial={{}} />
const prepared: PreparedOperation = { preparationId: 'preparation-1', document: preparation() }
const NOT_PREPARED = /^This operation could not be prepared/

/**
 * Leaves Bonus blank on purpose and puts spaces around the account, so that the tests can tell an
 * absent value and a trimmed one from what was typed.
 */
async function fillIn(user: ReturnType<typeof renderScreen>['user']) {
  await user.type(await screen.findByLabelText('Account'), ' account-7 ')
  await user.type(screen.getByLabelText('Lessons'), '3')
  await user.click(screen.getByLabelText('Tell the customer'))
  await user.click(await screen.findByRole('option', { name: 'false' }))
}

test('prepares what was filled in, and proposes exactly that', async () => {
  const { user, called } = renderScreen(form, {
    listWorkspaceOperations: [workspaceOperation()],
    prepareWorkspaceOperation: prepared,
    proposeWorkspaceOperation: null as never,
  })
  await fillIn(user)
  // Looked for after `fillIn` has waited for the fields, since before that the absence would prove
  // nothing.
  expect(screen.queryByLabelText('Request')).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Prepare review' }))
  const review = await screen.findByRole('region', { name: 'Operation review' })
  // The typed text becomes typed values: ` account-7 ` loses its spaces, `3` becomes a number and
  // the option `false` a boolean. The blank Bonus must not turn into an empty string or a zero;
  // `toEqual` would accept it as undefined.
  expect(called('prepareWorkspaceOperation')[0]?.input).toEqual({
    workspaceId: WORKSPACE.id,
    operationId,
    versionId,
    arguments: { account: 'account-7', lessons: 3, tell: false },
  })
  // Searched within the review because the form has labels with the same words. Each value must be
  // the node right after its name, so markup put between the two breaks this check.
  for (const [name, value] of [
    ['Bonus', 'Not provided'],
    ['Tell the customer', 'false'],
    ['credit balance', '2'],
    ['note', 'Empty'],
  ])
    expect(within(review).getByText(name!).nextSibling).toHaveTextContent(value!)

  // An edit takes the review away: it is no longer what stands in the form.
  await user.type(screen.getByLabelText('Bonus'), '1')
  expect(screen.queryByRole('button', { name: 'Propose action' })).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Prepare review' }))
  await user.click(await screen.findByRole('button', { name: 'Propose action' }))
  await screen.findByText('Proposal ready for review. No business change has been made.')
  // No button may be left at all, so the same preparation can't be proposed twice from here.
  expect(screen.queryByRole('button')).toBeNull()
  // The id stands for the prepared arguments. `toEqual` fails if the form's values are sent along
  // with it, which would let a proposal differ from what was reviewed.
  expect(called('proposeWorkspaceOperation')[0]?.input).toEqual({
    workspaceId: WORKSPACE.id,
    preparationId: 'preparation-1',
  })
})

test('drops an answer to what was edited meanwhile, and a choice that is missing', async () => {
  // Holds the resolver of the pending request, so that the test decides when the answer comes.
  // Until the stub has been called it does nothing, which is why the call is awaited before it is
  // used.
  let answer: (prepared: PreparedOperation) => void = () => {}
  const { user, called } = renderScreen(form, {
    listWorkspaceOperations: [workspaceOperation()],
    prepareWorkspaceOperation: () =>
      new Promise(resolve => {
        answer = resolve
      }),
  })
  await user.type(await screen.findByLabelText('Account'), 'account-7')
  // Enter submits while the choice is still open. The refusal has to come from the form itself, as
  // the list of calls stays empty.
  await user.type(screen.getByLabelText('Lessons'), '3{Enter}')
  expect(await screen.findByRole('alert')).toHaveTextContent(NOT_PREPARED)
  expect(called('prepareWorkspaceOperation')).toEqual([])

  await user.click(screen.getByLabelText('Tell the customer'))
  await user.click(await screen.findByRole('option', { name: 'true' }))
  expect(screen.queryByRole('alert')).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Prepare review' }))
  await waitFor(() => expect(called('prepareWorkspaceOperation')).toHaveLength(1))
  // Typing appends, so the field now reads 30 while the pending request still asks about 3.
  await user.type(screen.getByLabelText('Lessons'), '0')
  answer(prepared)
  // The late answer must give the button back but show no review, as that would describe 3 lessons
  // beside a form that says 30.
  await waitFor(() => expect(screen.getByRole('button', { name: 'Prepare review' })).toBeEnabled())
  expect(screen.queryByRole('region')).toBeNull()
})

// Each row spoils one condition of an otherwise matching operation: the version the form was
// opened for, a definition to draw fields from, and availability. They share one message.
test.each([
  ['another version', workspaceOperation({ versionId: 'newer' })],
  ['no definition', workspaceOperation({ definition: null })],
  ['not available', workspaceOperation({ available: false })],
])('a form for %s says so', async (_what, operation) => {
  renderScreen(form, { listWorkspaceOperations: [operation] })
  expect(await screen.findByRole('alert')).toHaveTextContent('This operation changed or is unavailable.')
})

/**
 * With no answers given, a request made from the review fails, which some tests use to reach the
 * error text.
 */
const review = (action: OperationProposal, answers = {}, executionEnabled = true) =>
  renderScreen(<OperationActionReview action={action} executionEnabled={executionEnabled} />, answers)
/**
 * A function, so that the button is looked up afresh at each use and its current state is read.
 */
const approve = () => screen.getByRole('button', { name: 'Approve operation' })

// The first decision is refused and the second accepted, which shows that a refusal leaves the
// proposal open to another try. The path in the refusal is what the link to settle something first
// comes from.
test('approves exactly what is shown, by its hash', async () => {
  const decideAction = vi.fn().mockImplementationOnce(() => {
    throw refusal('CONFLICT', 'Say what you found.', undefined, '/settings/integrations')
  })
  // `mockReturnValue` returns the mock itself, so it can be passed on here. The one-time refusal
  // set above still goes first.
  const { user } = review(proposal(), { decideAction: decideAction.mockReturnValue({ status: 'Approved' }) })
  await user.click(approve())
  expect(await screen.findByRole('alert')).toHaveTextContent(
    /^This decision could not be saved.*Say what you found/,
  )
  expect(screen.getByRole('link', { name: 'Settle that first →' })).toBeVisible()
  await user.click(approve())
  await screen.findByText('Queued for execution.')
  // The hash must be the one the fixture proposal carries, 64 times `a`. Sending it ties the
  // approval to the content on screen and not merely to the id.
  expect(decideAction.mock.lastCall).toEqual([
    { actionId: proposal().id, decision: 'approve', expectedActionHash: 'a'.repeat(64) },
  ])
  expect(screen.queryByRole('button')).toBeNull()
  expect(screen.queryByText(/^Review expires/)).toBeNull()
})

// Approval is shut in each row while rejection stays open, so a proposal can be cleared away even
// when it can't be carried out. The row without a hash has no message of its own; its words merely
// show that the proposal is still displayed.
test.each<[string, Partial<OperationProposal>, boolean, string]>([
  ['paused', {}, false, 'Business operation execution is paused.'],
  ['unreadable', { preview: null }, true, 'This proposal could not be validated.'],
  ['without a hash', { actionHash: '' }, true, 'Grant credit'],
  [
    'expired',
    { preview: { preparation: preparation({ expiresAt: '2026-01-01T00:00:00Z' }) } },
    true,
    'This preparation expired. Prepare a new review.',
  ],
])('a proposal that is %s can only be rejected', (_what, own, enabled, words) => {
  review(proposal(own), {}, enabled)
  expect(screen.getByText(words)).toBeVisible()
  expect(approve()).toBeDisabled()
  expect(screen.getByRole('button', { name: 'Reject proposal' })).toBeEnabled()
})

// Renewal names the old proposal and sends no arguments. Matching against an array also compares
// its length, so a second request from the one press would fail here.
test.each<[string, Partial<OperationProposal>]>([
  ['an expired review', { preview: { preparation: preparation({ expiresAt: '2026-01-01T00:00:00Z' }) } }],
  ['one that changed nothing', { status: 'Failed', execution: execution({ state: 'failed' }) }],
])('%s is prepared anew by one press', async (_what, own) => {
  const { user, called } = review(proposal(own), { renewOperationProposal: null })
  await user.click(screen.getByRole('button', { name: 'Prepare a new review' }))
  const input = { workspaceId: WORKSPACE.id, actionId: proposal().id }
  expect(called('renewOperationProposal')).toMatchObject([{ input }])
})

// Fake timers replace the date as well and must be in place before rendering, or the component
// would start a real interval. A clock that ticks each second, as in `usePreparationExpired`, sees
// 1000 ms as still within the 1500 ms and 2000 ms as past it.
test('a review expires while it is looked at', () => {
  vi.useFakeTimers()
  const expiresAt = new Date(Date.now() + 1500).toISOString()
  review(proposal({ preview: { preparation: preparation({ expiresAt }) } }))
  expect(approve()).toBeEnabled()
  // Wrapped in `act` so that the state set by the tick is rendered before the next line looks.
  act(() => vi.advanceTimersByTime(2000))
  expect(approve()).toBeDisabled()
  expect(screen.getByText(/^This preparation expired/)).toBeVisible()
})

/**
 * The common ground of the outcome rows: a record read before, nothing read after and nothing
 * confirmed. Rows override single fields.
 */
const outcome = { reply: null, before: target({ credit: '2' }), after: null, confirmation: null }
// Rows give the overrides, whether execution is enabled, the words to show and the words to hide.
// An empty `after` is shown when the confirmation is `unchanged` and a `before` exists, yet hidden
// when it is `unavailable` and there is none.
test.each<[Partial<OperationProposal>, boolean, shown: string[], hidden: string[]]>([
  [{ status: 'Rejected' }, true, ['Rejected'], ['Approve operation']],
  [{ status: 'Approved' }, true, ['Awaiting execution status.'], []],
  [{ execution: execution({ state: 'queued' }) }, false, ['Queued', 'Execution is paused.'], []],
  [
    { execution: execution({ outcome: { ...outcome, confirmation: 'changed' } }) },
    true,
    ['Completed', 'Before'],
    ['After', 'The record looked unchanged afterward.'],
  ],
  [
    { execution: execution({ outcome: { ...outcome, after: target({}), confirmation: 'unchanged' } }) },
    true,
    ['After', 'The record looked unchanged afterward.'],
    [],
  ],
  [
    {
      execution: execution({
        outcome: { ...outcome, before: null, after: target({}), confirmation: 'unavailable' },
      }),
    },
    true,
    ['The record could not be read afterward.'],
    ['After'],
  ],
  [{ execution: execution({ resolvedBy: 'founder' }) }, true, ['You marked this applied.'], []],
  [
    { execution: execution({ state: 'failed', resolvedBy: 'founder' }) },
    true,
    ['Failed', 'You marked this not applied.'],
    ['Applied'],
  ],
])('shows what became of it, case %#', (own, enabled, shown, hidden) => {
  // `own` is spread last, so a row's status replaces `Executed`; rows without one keep it.
  review(proposal({ status: 'Executed', ...own }), {}, enabled)
  for (const words of shown) expect(screen.getByText(words)).toBeVisible()
  // A plain string has to match the whole text of an element, so `After` is not found in a
  // sentence that ends in "afterward".
  for (const words of hidden) expect(screen.queryByText(words)).toBeNull()
})

// The stub has no answer for the resolution, so the attempt fails and its error shows, while the
// input is recorded all the same. It names the execution and not the proposal.
test('the founder settles what is unconfirmed', async () => {
  const unconfirmed = proposal({
    status: 'Approved',
    execution: execution({ state: 'unconfirmed', resolvedBy: null }),
  })
  const { user, called } = review(unconfirmed)
  await user.click(screen.getByRole('button', { name: 'Not applied' }))
  expect(await screen.findByRole('alert')).toHaveTextContent(/^This outcome could not be saved/)
  expect(called('resolveWorkspaceOperation')[0]?.input).toEqual({
    workspaceId: WORKSPACE.id,
    executionId: unconfirmed.execution!.id,
    applied: false,
  })
})

/**
 * The revision and the schema hash must come back unchanged in the registration, as that says
 * which offer was accepted.
 */
const CATALOG = {
  connectionRevision: 'r'.repeat(64),
  operations: [{ contract: CREDIT, schemaHash: 's'.repeat(64) }],
}
/**
 * Gives the slug the state's name, so that the option text reveals which database it came from.
 */
const database = (id: string, state: 'ready' | 'failed', label: string) => ({
  id,
  slug: `slug-of-${state}`,
  state,
  configuration: { label, host: 'db', port: 5432, database: 'school', user: 'reader' },
  lastCheck: { at: '2026-03-02T12:00:00Z', error: null },
})

test('registers an offered contract, and verifies a registered one again', async () => {
  // Plays the server's store: listing returns it, and the first registration adds to it.
  const registered: ReturnType<typeof workspaceOperation>[] = []
  const { user, called } = renderScreen(<ServerOperations connectionId={TOOL_SERVER} />, {
    listWorkspaceOperations: () => registered,
    listWorkspaceOperationActions: { items: [], executionEnabled: true },
    listWorkspaceOperationCandidates: CATALOG,
    listPostgresConnections: [database(DATABASE, 'ready', ''), database('other', 'failed', 'Gone')],
    // The first call stores and answers null, so the verify button can appear only through a fresh
    // reading of the list. The next call finds an entry and is refused.
    registerWorkspaceOperation: () => {
      if (registered.length) throw refusal('CONFLICT', 'The contract changed.')
      registered.push(workspaceOperation())
      return null as never
    },
  })
  await user.click(screen.getByRole('button', { name: 'Add an operation' }))
  const query = await screen.findByLabelText('Target query')
  const register = screen.getByRole('button', { name: 'Register operation' })
  // Set in one step with spaces at both ends, which must reach the server as they are. Unlike the
  // account above, a statement is not trimmed.
  fireEvent.change(query, { target: { value: ' SELECT 1 ' } })
  expect(register).toBeDisabled()
  await user.click(screen.getByLabelText('Target database'))
  // The failed connection is left out, and the ready one, whose label is empty, goes by its slug.
  expect(screen.getAllByRole('option').map(option => option.textContent)).toEqual([
    'Choose a database',
    'slug-of-ready',
  ])
  await user.click(screen.getByRole('option', { name: 'slug-of-ready' }))
  await user.click(register)

  const verify = await screen.findByRole('button', { name: 'Verify current contract' })
  const first = {
    connectionId: TOOL_SERVER,
    connectionRevision: CATALOG.connectionRevision,
    key: 'grant_credit',
    schemaHash: CATALOG.operations[0]!.schemaHash,
    target: { connectionId: DATABASE, statement: ' SELECT 1 ' },
  }
  expect(called('registerWorkspaceOperation')[0]?.input).toEqual({
    workspaceId: WORKSPACE.id,
    registration: first,
  })
  await user.click(verify)
  expect(await screen.findByRole('alert')).toHaveTextContent('The contract changed.')
  // Verifying uses the same procedure with the same contract and target, adding the operation's id
  // and the version expected to be current. That makes it an update of the known operation instead
  // of a second registration.
  expect(called('registerWorkspaceOperation')[1]?.input).toMatchObject({
    registration: { ...first, operationId, expectedVersionId: versionId },
  })
})

// Holds back the registered operations so that the form appears before its target is known. A
// field that took its starting value once and never again would stay empty.
test('shows the registered target also when the offers come first', async () => {
  let answer: (registered: ReturnType<typeof workspaceOperation>[]) => void = () => {}
  const { user } = renderScreen(<ServerOperations connectionId={TOOL_SERVER} />, {
    listWorkspaceOperations: () =>
      new Promise(resolve => {
        answer = resolve
      }),
    listWorkspaceOperationActions: { items: [], executionEnabled: true },
    listWorkspaceOperationCandidates: CATALOG,
    listPostgresConnections: [database(DATABASE, 'ready', '')],
  })
  await user.click(screen.getByRole('button', { name: 'Add an operation' }))
  // A short real wait lets the offers and databases arrive first; answering at once would not
  // produce the order under test.
  await act(() => new Promise(resolve => setTimeout(resolve, 20)))
  await act(async () => answer([workspaceOperation()]))
  expect(await screen.findByLabelText('Target query')).toHaveValue(' SELECT 1 ')
})

test('lists what belongs to this server alone', async () => {
  // Differs in its id and, below, in the connection of its definition. The second is what must
  // keep it off this server's list.
  const other = workspaceOperation({ operationId: 'other' })
  const { user } = renderScreen(<ServerOperations connectionId={TOOL_SERVER} />, {
    listWorkspaceOperations: [
      workspaceOperation({ available: false }),
      { ...other, definition: { ...other.definition!, connectionId: DATABASE } },
    ],
    listWorkspaceOperationActions: { items: [proposal({ preview: null })], executionEnabled: true },
    listWorkspaceOperationCandidates: { ...CATALOG, operations: [] },
  })
  // Waits for the list before counting articles. The one left is this server's own operation,
  // which is shown as unavailable and so offers no action to prepare.
  await screen.findByText('Unavailable')
  expect(screen.getAllByRole('article')).toHaveLength(1)
  expect(screen.queryByText('Prepare an action')).toBeNull()
  expect(screen.queryByText(/could not be validated/)).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Disable operation' }))
  expect(await screen.findByRole('alert')).toHaveTextContent(/could not be disabled/)
  await user.click(screen.getByRole('button', { name: 'Add an operation' }))
  await screen.findByText('This server has no supported operation contracts.')
})

test('an answer that comes after the screen has gone counts for nobody', async () => {
  const { result, unmount } = renderAccessor(useOperatingActions, { decideAction: { status: 'Rejected' } })
  await waitFor(() => expect(result.current.reject).toBeDefined())
  // Repeats the call until one goes through, so the checks below start from a hook that is ready
  // and has no request running.
  await waitFor(async () => expect(await result.current.reject('one').then(() => 'done')).toBe('done'))
  const { reject } = result.current
  await act(async () => {
    // Both calls use the same function before React can render again, so the guard against a
    // second request can't rest on rendered state. `allSettled` keeps the refusal of the second
    // from hiding the result of the first.
    const [first, second] = await Promise.allSettled([reject('one'), reject('two')])
    expect(first.status).toBe('fulfilled')
    expect(second).toMatchObject({ reason: { message: 'Wait for the current request to finish.' } })
  })
  // Begun before the unmount and answered after it: the promise must reject, though the stub's
  // answer is a success. The call after it shows that a function kept from the old screen is
  // refused too.
  const late = reject('three')
  unmount()
  await expect(late).rejects.toThrow(/^Workspace changed/)
  await expect(reject('four')).rejects.toThrow(/^Workspace changed/)
})
