/*
 * Checks the board and the form for new initiatives through their screens, with the API stubbed,
 * and the wording helpers directly. The board helper mounts the list from partial mission records,
 * and form mounts the start page with a query string. Several cases follow the address, because
 * the view and the sources of a new initiative are carried there. The rows pass through the real
 * mapping, so labels, order and stages are tested together with it.
 */
import { insightPeriodLabel } from '@quorvane/operating-contracts'
import { screen, within } from '@testing-library/react'
import { expect, it } from 'vitest'
import { mapBoardMission } from '../../../data/initiatives.model.ts'
import type { Answers } from '../../../testing/api-stub.ts'
import { missionSummary, READY_RUNTIMES } from '../../../testing/records.ts'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { purpose } from './board-row.ts'
import { Missions } from './Missions.tsx'
import { NewInitiative } from './NewInitiative.tsx'

const board = (rows: Parameters<typeof missionSummary>[0][], route = '/initiatives') =>
  renderScreen(<Missions />, { listMissionBoard: rows.map(row => missionSummary(row)) }, { route })

// "Going out" has no pending item in its record and yet comes before "Calm"; it keeps its place
// ahead of "Waits" because the order within a group is the given one. The company discussion gets
// no row at all.
it('puts first what needs the founder, with what it waits on', async () => {
  board([
    { id: 'calm', title: 'Calm' },
    { id: 'out', title: 'Going out', stage: 'RollingOut' },
    {
      id: 'waits',
      title: 'Waits',
      pendingDecisions: 1,
      pendingPrompts: 2,
      runningBuilds: 1,
      tasks: { total: 3, done: 2, waiting: 1, blocked: 1 },
      ownTasks: [{ id: 't', title: 'Sign it' }],
    },
    { id: 'talk', title: 'A discussion', surface: 'company_discussion' },
  ])
  const rows = within(await screen.findByRole('list')).getAllByRole('link')
  expect(rows.map(row => row.querySelector('b')?.textContent)).toEqual(['Going out', 'Waits', 'Calm'])
  // Each count has its own chip: one waiting task and no designs make "1 to review", and the
  // blocked task is counted apart. The meta line adds the 2 of 3 tasks done and the running build.
  for (const words of [
    '1 to approve',
    '2 to answer',
    '1 to review',
    '1 to do',
    '1 blocked',
    '2 of 3 tasks',
    '1 Build running',
  ])
    expect(within(rows[1]!).getByText(words)).toBeVisible()
})

it('keeps closed initiatives in a view of their own', async () => {
  const { user, address } = board([{ title: 'Done', stage: 'Resolved' }])
  expect(await screen.findByText('No active initiatives.')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Closed' }))
  expect(address()).toBe('/initiatives?view=closed')
  expect(screen.getByRole('link', { name: /Done/ })).toBeVisible()
})

// A turn that awaits input and a build that awaits a reply both come out as "to answer", while a
// design in review counts as "to review".
it('shows broken turns, waiting designs, agents that wait for a reply and how an initiative ended', async () => {
  const first = board([
    { id: 'a', title: 'Broken', latestRun: { status: 'Failed', errorMessage: null } as never },
    { id: 'c', title: 'Asks', latestRun: { status: 'AwaitingInput', errorMessage: null } as never },
    { id: 'q', title: 'Builds', buildsAwaitingReply: [{ id: 'b1', title: 'Prices' }] },
    { id: 'b', title: 'Drawn', designJobs: [{ jobId: 'j', status: 'review', title: 'Map' }] as never },
  ])
  expect(await screen.findByRole('link', { name: /Broken.*Failed/ })).toBeVisible()
  expect(screen.getByRole('link', { name: /Drawn.*1 to review/ })).toBeVisible()
  expect(screen.getByRole('link', { name: /Asks.*1 to answer/ })).toBeVisible()
  expect(screen.getByRole('link', { name: /Builds.*1 to answer/ })).toBeVisible()
  // Removes the first board, so that the queries below can't find its rows.
  first.unmount()
  // The same kinds of open work that gave chips above, now on an abandoned initiative.
  const left = {
    latestRun: { status: 'AwaitingInput', errorMessage: null } as never,
    designJobs: [{ jobId: 'j', status: 'review', title: 'Map' }] as never,
    tasks: { total: 3, done: 1, waiting: 1, blocked: 1 },
    ownTasks: [{ id: 't', title: 'Sign it' }],
  }
  board([{ title: 'Given up', stage: 'Abandoned', ...left }], '/initiatives?view=closed')
  const row = await screen.findByRole('link', { name: /Given up.*Abandoned/ })
  // Nobody goes on with what it left open.
  expect(row).not.toHaveTextContent(/to (answer|review|do)|blocked/)
})

it('hands a measurement on to the form', async () => {
  const { address } = board([], '/initiatives?measurement=s1&intent=experiment&metric=m')
  await expect.poll(address).toBe('/initiatives/new?measurement=s1&intent=experiment&metric=m')
})

// "Fewer calls…" loses its ellipsis and then begins the objective, so there is nothing to add;
// "Calls" does not begin "Fewer calls", so the objective is shown. An outcome goes before the
// objective, and a summary before both.
it.each([
  [{ title: 'Fewer calls…', objective: 'Fewer calls from marinas' }, null],
  [{ title: null, objective: 'Fewer calls' }, null],
  [{ title: 'Calls', objective: 'Fewer calls' }, 'Fewer calls'],
  [{ title: 'Calls', objective: 'x', outcome: 'None left' }, 'None left'],
  [{ title: 'Calls', objective: 'x', outcome: 'None left', summary: 'One button' }, 'One button'],
])('says what an initiative is for unless its title does: %j', (row, words) => {
  expect(purpose(mapBoardMission(missionSummary(row)))).toBe(words)
})

const answers: Answers = {
  getNativeRuntimes: READY_RUNTIMES,
  getWorkspace: { workingDirectories: [] } as never,
  startMission: { sessionId: 'new-one' },
}
/**
 * Anything in more replaces the shared answer of the same name, which lets a case make the start
 * fail.
 */
const form = (query: string, more = {}) =>
  renderScreen(<NewInitiative />, { ...answers, ...more }, { route: `/initiatives/new?${query}` })
const objective = () => screen.findByRole<HTMLTextAreaElement>('textbox', { name: 'Initiative objective' })

const snapshot = {
  id: 's1',
  definitions: [{ id: 'm1', label: 'Paid bookings' }],
  source: { label: 'Harbour books' },
  query: { period: { start: '2026-01-05T00:00:00Z', end: '2026-01-12T00:00:00Z', timezone: 'UTC' } },
}

// The brief gives the opening words even though a measurement is attached too, and the request
// carries the ids of both. The version id comes from the fetched brief, not from the address.
it('starts from a brief and a measurement together, and names both', async () => {
  const { user, called, address } = form('discussionHandoffId=h1&measurement=s1', {
    getDiscussionHandoff: { content: 'Raise the price.', sourceDiscussionId: 'd1', sourceVersionId: 'v1' },
    getInsightSnapshot: snapshot,
  })
  expect(await objective()).toHaveValue('Raise the price.')
  expect(screen.getByText(/Attached: Harbour books · Jan 5/)).toBeVisible()
  await user.click(await screen.findByRole('button', { name: 'Start planning' }))
  await expect.poll(address).toBe('/initiatives/new-one')
  expect(called('startMission')[0]?.input).toMatchObject({
    objective: 'Raise the price.',
    discussionHandoffId: 'h1',
    discussionHandoffVersionId: 'v1',
    discussionRequestId: expect.any(String),
    measurementSnapshotId: 's1',
  })
})

// A failed fetch does not tell whether the server got the request. The second try must therefore
// equal the first in full, its request id included; a new id for each click would fail here.
it('asks for the same initiative again when no answer came', async () => {
  let isLost = true
  const { user, called, address } = form('', {
    startMission: () => {
      if (isLost) throw new Error('Failed to fetch')
      return { sessionId: 'new-one' }
    },
  })
  await user.type(await objective(), 'Fewer calls')
  await user.click(await screen.findByRole('button', { name: 'Start planning' }))
  await screen.findByRole('alert')
  isLost = false
  await user.click(screen.getByRole('button', { name: 'Start planning' }))
  await expect.poll(address).toBe('/initiatives/new-one')
  const [first, second] = called('startMission').map(({ input }) => input)
  expect(first).toMatchObject({ discussionRequestId: expect.any(String) })
  expect(second).toEqual(first)
})

// The metric m1 is found among the snapshot's definitions and named by its label, while "gone" is
// not, so the general words are used. In a query, + stands for a space, which makes "Late refund".
// A case without an objective leaves the field empty.
it.each([
  [
    'measurement=s1&intent=experiment&metric=m1',
    /^Plan an experiment to improve Paid bookings\. Use the attached/,
  ],
  ['measurement=s1&metric=gone', /^Investigate these business measurements\. Check data quality/],
  ['caseId=c1&objective=Late+refund', /^Resolve the customer case: Late refund$/],
  ['caseId=c1', /^$/],
])('begins %s with its own words', async (query, words) => {
  form(query, { getInsightSnapshot: snapshot })
  expect((await objective()).value).toMatch(words)
})

// No answer is given for the brief, so its read fails: the alert stands alone and the form stays
// away.
it('offers no form when its source can’t be read', async () => {
  form('discussionHandoffId=h1')
  expect(await screen.findByRole('alert')).toHaveTextContent(/^Could not attach this brief: /)
  expect(screen.queryByRole('textbox')).toBeNull()
})

it('names the days of a period in its own zone', () => {
  // Copenhagen is one hour ahead of UTC in January, so 23:00 on the 4th is midnight on the 5th.
  // The end is midnight on the 12th and is not part of the period, which makes the 11th the last
  // day.
  const period = { start: '2026-01-04T23:00:00Z', end: '2026-01-11T23:00:00Z', timezone: 'Europe/Copenhagen' }
  // Date formatting may put special spaces around the dash, so all white space is made plain
  // before comparing.
  expect(insightPeriodLabel(period).replace(/\s/g, ' ')).toBe('Jan 5 – 11, 2026')
})
