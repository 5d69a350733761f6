import { screen, waitFor } from '@testing-library/react'
import { useLocation } from 'react-router'
import { expect, it } from 'vitest'
import type { Answers } from '../../testing/api-stub.ts'
import { actionRecord, buildRecord, missionSummary, READY_RUNTIMES } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Operations } from '../cases/Operations.tsx'
import { Cic } from './Cic.tsx'
import { newsSinceYesterday } from './news.ts'
import { buildCicOverview } from './overview.ts'

const design = { jobId: 'j/1', title: 'Map', status: 'review', summary: null }
const awaits = { latestRun: { status: 'AwaitingInput' as const, errorMessage: null } }
const failed = { latestRun: { status: 'Failed' as const, errorMessage: ' ' } }
const tasks = { total: 4, done: 0, waiting: 1, blocked: 2 }
const left = { total: 4, done: 3, waiting: 0, blocked: 0 }

it.each<[string, Parameters<typeof missionSummary>[0], string[]]>([
  ['a design', { designJobs: [design] }, ['Review design: Your design is ready']],
  ['a reply', awaits, ['Reply: Quorvane is waiting']],
  [
    'a reply to a Build',
    { buildsAwaitingReply: [{ id: 'b1', title: 'Prices' }], runningBuilds: 1 },
    ['Reply: This Build is waiting'],
  ],
  ['a prompt, which the queue shows', { ...awaits, pendingPrompts: 1 }, []],
  ['an action, which the queue shows', { ...awaits, id: 'decides' }, []],
  ['a design under way', { ...awaits, designJobs: [{ ...design, status: 'running' }] }, []],
  [
    'tasks and a failed turn',
    { ...failed, tasks },
    [
      'Review: A task is in review',
      'Retry in room: The latest turn failed before finishing. · 2 tasks are blocked.',
    ],
  ],
  [
    'a task that only the founder can do',
    { ownTasks: [{ id: 't1', title: 'Sign it' }] },
    ['Open task: The plan leaves this task to you'],
  ],
  [
    'a plan that nobody goes on with',
    { stage: 'Executing', latestRun: { status: 'Completed', errorMessage: null }, tasks: left },
    ['Go on: Nothing is under way here, and the plan has 1 task left'],
  ],
  [
    'a plan that they wanted to wait with, long ago',
    {
      stage: 'Executing',
      latestRun: { status: 'Completed', errorMessage: null },
      restsSince: '2020-01-01T00:00:00.000Z',
      tasks: left,
    },
    ['Go on: Nothing is under way here, and the plan has 1 task left'],
  ],
  [
    'a plan that rests since the founder stopped its agent',
    { stage: 'Executing', latestRun: { status: 'Stopped', errorMessage: null }, tasks: left },
    ['Go on: Nothing is under way here, and the plan has 1 task left'],
  ],
  [
    'a plan of which a part is being built',
    {
      stage: 'Executing',
      latestRun: { status: 'Completed', errorMessage: null },
      tasks: left,
      runningBuilds: 1,
    },
    [],
  ],
  ['a closed initiative', { ...failed, stage: 'Resolved' }, []],
  ['a discussion', { ...failed, surface: 'company_discussion' }, []],
])('asks for the founder over %s', (_, row, words) => {
  const { attention } = buildCicOverview(
    [missionSummary(row)],
    [actionRecord({ missionId: 'decides' })],
    null,
  )
  expect(attention.map(item => `${item.actionLabel}: ${item.detail}`)).toEqual(
    words.map(start => expect.stringMatching(new RegExp(`^${start}`))),
  )
})

const intake = { surface: 'company_setup' as const }
it.each([
  ['nothing known yet', [], null, undefined],
  ['no profile', [], { hasProfile: false }, '/connect'],
  ['a profile', [], { hasProfile: true }, undefined],
  ['an open intake', [intake], { hasProfile: false }, '/setup'],
  ['an intake that was begun after the setup', [intake], { hasProfile: true }, undefined],
  ['an abandoned one', [{ ...intake, stage: 'Abandoned' as const }], null, '/connect'],
  ['a completed one', [{ ...intake, intakeCompletedAt: 'now' }], { hasProfile: false }, undefined],
])('leads on with the setup: %s', (_, rows, company, href) => {
  expect(buildCicOverview(rows.map(missionSummary), [], company).attention[0]?.href).toBe(href)
})

it('leads to each customer’s case in which something is decided', () => {
  const { attention } = buildCicOverview(
    [],
    [actionRecord({ id: 'a1', caseId: 'c1', caseTitle: 'Berth 14' }), actionRecord()],
    null,
  )
  expect(attention).toMatchObject([
    {
      title: '1 customer support actions need review',
      parts: [{ title: 'Berth 14', href: '/operations/cases/c1?review=action-a1' }],
    },
  ])
})

const home = (answers: Answers) =>
  renderScreen(<Cic />, {
    listMissionBoard: [],
    listDecisionQueue: [],
    getCompanyContext: { artifacts: [{ type: 'company_profile' }] },
    ...answers,
  })

it('shows what waits, and five of what moves', async () => {
  home({
    listMissionBoard: Array.from({ length: 6 }, (_, n) =>
      missionSummary({ id: `m${n}`, title: `Goal ${n}` }),
    ),
  })
  expect(await screen.findByText('Nothing waiting on you.')).toBeVisible()
  expect(screen.getAllByRole('link', { name: /^Goal/ })).toHaveLength(5)
  expect(screen.getByRole('link', { name: 'View all 6 initiatives' })).toBeVisible()
})

it('names what lasts until it is mended', async () => {
  const trouble = {
    id: 'ad-1',
    title: '“Berths” runs on and spends money',
    detail: 'Pause it there.',
    route: '/growth?tab=ads',
    actionLabel: 'Open ads',
  }
  home({ listTroubles: [trouble] })
  expect(await screen.findByRole('heading', { name: trouble.title })).toBeVisible()
  expect(screen.getByRole('link', { name: 'Open ads' })).toHaveAttribute('href', '/growth?tab=ads')
})

it('does not say that nothing waits above a task that does', async () => {
  const tasks = { total: 2, done: 0, waiting: 2, blocked: 0 }
  const tasksInReview = [
    { id: 't1', title: 'Letter', buildId: null },
    { id: 't2', title: 'Page', buildId: 'b1' },
  ]
  home({ listMissionBoard: [missionSummary({ tasks, tasksInReview })] })
  expect(await screen.findByText('2 tasks are in review and wait on you.')).toBeVisible()
  expect(screen.getByRole('link', { name: 'Letter: Open task' })).toHaveAttribute('href', '/product/t1')
  expect(screen.getByRole('link', { name: 'Page: Open Build' })).toHaveAttribute('href', '/build/b1')
  await waitFor(() => expect(screen.queryByText('Loading decisions…')).toBeNull())
  expect(screen.queryByText('Nothing waiting on you.')).toBeNull()
})

it('does not say that nothing waits while customers do', async () => {
  home({ listCases: { items: [], total: 3, topics: [] } })
  const words = '3 customer cases waiting for you'
  expect(await screen.findByRole('link', { name: words })).toHaveAttribute('href', '/operations')
  expect(screen.getByRole('button', { name: words })).toBeVisible()
  await waitFor(() => expect(screen.queryByText('Loading decisions…')).toBeNull())
  expect(screen.queryByText('Nothing waiting on you.')).toBeNull()
})

it('opens the cases that wait, not all that are open', async () => {
  const Place = () => (useLocation().pathname === '/operations' ? <Operations /> : <Cic />)
  const { user, called } = renderScreen(<Place />, {
    listMissionBoard: [],
    listDecisionQueue: [],
    getCompanyContext: { artifacts: [] },
    listCases: { items: [], total: 3, topics: [] },
  })
  await user.click(await screen.findByRole('link', { name: '3 customer cases waiting for you' }))
  expect(await screen.findByText('3 need attention')).toBeVisible()
  expect(called('listCases').at(-1)?.input).toMatchObject({ filter: 'needs_me', limit: 50 })
})

it('names the Builds that failed, and those of closed initiatives that wait for a reply', () => {
  const initiative = { id: 'closed', title: 'Season' }
  const missions = [missionSummary({ id: 'closed', stage: 'Resolved' }), missionSummary({ id: 'open' })]
  // What a Build's agent proposed besides answers no question of it.
  const { attention } = buildCicOverview(missions, [actionRecord({ missionId: 'b1' })], null, [
    buildRecord({ id: 'b1', title: 'Prices', status: 'AWAITING_INPUT', initiative }),
    // Its initiative's own row names it.
    buildRecord({ id: 'b2', status: 'AWAITING_INPUT', initiative: { id: 'open', title: 'Goes on' } }),
    buildRecord({ id: 'b3', title: 'Letters', status: 'FAILED', failure: 'The disk is full.', initiative }),
    buildRecord({ id: 'b4', status: 'STOPPED' }),
  ])
  expect(attention).toMatchObject([
    { title: 'Prices', context: 'Season', href: '/build/b1', actionLabel: 'Reply' },
    { title: 'Letters', context: 'Season', detail: 'The disk is full.', href: '/build/b3' },
  ])
})

it('leads to a Build without an initiative that waits for a reply', async () => {
  const build = {
    workingDirectory: null,
    engine: 'claude',
    updatedAt: '2026-03-02',
    initiative: null,
  } as const
  home({
    listBuildSessions: [
      { ...build, id: 'b1', title: 'Prices', status: 'AWAITING_INPUT' },
      { ...build, id: 'b2', title: 'Letters', status: 'BUILDING' },
    ],
  })
  expect(await screen.findByRole('link', { name: /^Reply/ })).toHaveAttribute('href', '/build/b1')
  expect(screen.getByRole('button', { name: '1 thing for you to decide' })).toBeVisible()
})

it('reads everything again after a failure', async () => {
  let fails = true
  const { user } = home({
    listDecisionQueue: () => {
      if (fails) throw new Error('no')
      return []
    },
  })
  expect(await screen.findByRole('alert')).toHaveTextContent('Your overview couldn’t be loaded.')
  fails = false
  await user.click(screen.getByRole('button', { name: 'Retry' }))
  expect(await screen.findByRole('heading', { name: 'In progress' })).toBeVisible()
})

it('does not call the founder free over what they put off', async () => {
  const { user } = home({ listDecisionQueue: [actionRecord()] })
  await user.click(await screen.findByRole('button', { name: 'Later' }))
  expect(await screen.findByRole('button', { name: '1 decision put off for later' })).toBeVisible()
})

const writesBriefs = {
  status: 'active',
  config: { kind: 'scheduled', brief: { version: 1, cadence: 'daily', times: ['07:15'], email: false } },
}
const updates = { automations: [writesBriefs], latestBrief: null, latestReport: null, supportReviews: [] }
const result = { runId: 'r1', title: 'Late berths', summary: 'Two are late.' }
it('counts no changes while it does not know them', async () => {
  home({})
  expect(await screen.findByRole('button', { name: 'Nothing waits for you' })).toBeVisible()
  await screen.findByText('Nothing waiting on you.')
  expect(screen.queryByRole('button', { name: /since yesterday/ })).toBeNull()
})

it('promises no hour for a brief that no agent tool can write', async () => {
  home({ listAutomations: updates as never, getNativeRuntimes: { ...READY_RUNTIMES, claude: false } })
  expect(await screen.findByRole('link', { name: 'Set one up' })).toHaveAttribute('href', '/connect')
  expect(screen.queryByText(/Every morning/)).toBeNull()
})

it('brings what agents reported, and what to do without', async () => {
  const { unmount } = home({ listAutomations: updates as never })
  expect(await screen.findByText('Your first brief arrives at your scheduled time.')).toBeVisible()
  expect(screen.getByText(/Every morning at 7:15 AM/)).toBeVisible()
  expect(screen.getByRole('link', { name: 'Create an agent' })).toBeVisible()
  expect(screen.queryByRole('heading', { name: 'Support to review' })).toBeNull()
  unmount()
  const latestReport = { ...result, finishedAt: '2026-03-02T12:00:00.000Z' }
  home({
    listAutomations: {
      ...updates,
      latestReport,
      supportReviews: [{ ...result, runId: 'r2', title: 'Refund' }],
    } as never,
  })
  expect(await screen.findByRole('link', { name: /^Late berths/ })).toHaveAttribute(
    'href',
    '/automations/runs/r1',
  )
  expect(screen.getByRole('link', { name: /^Refund/ })).toHaveAttribute('href', '/automations/runs/r2')
})

it('shows the rest of the home without the agents’ updates', async () => {
  home({})
  expect(await screen.findByText('The latest agent update couldn’t be loaded.')).toBeVisible()
  expect(screen.getByText('Nothing waiting on you.')).toBeVisible()
})

it('tells what changed since yesterday, each place once, without what waits', () => {
  const at = (day: number, hour: number) => new Date(2026, 2, day, hour).toISOString()
  const row = (id: string, own: object) =>
    ({ id, kind: 'run_finished', title: id, body: '', route: `/build/${id}`, readAt: null, ...own }) as never
  const news = newsSinceYesterday(
    [
      row('newest', { createdAt: at(3, 9), route: '/build/b1?review=x' }),
      row('older of the same', { createdAt: at(3, 8), route: '/build/b1' }),
      row('a case', { createdAt: at(3, 8), route: '/operations?case=a' }),
      row('another case', { createdAt: at(3, 8), route: '/operations?case=b' }),
      row('asks', { createdAt: at(3, 8), kind: 'approval_pending' }),
      // Nothing above tells of them.
      row('a lead', { createdAt: at(3, 8), kind: 'reply_pending', route: '/sales?lead=a' }),
      row('another lead', { createdAt: at(3, 8), kind: 'reply_pending', route: '/sales?lead=b' }),
      row('read', { createdAt: at(3, 8), kind: 'reply_pending', route: '/growth/inbox/a', readAt: '' }),
      row('a message', { createdAt: at(3, 8), kind: 'reply_pending', route: '/growth/inbox/b' }),
      row('one before it', { createdAt: at(3, 8), kind: 'reply_pending', route: '/growth/inbox/c' }),
      row('a design', { createdAt: at(3, 8), route: '/design?project=a' }),
      row('the designer asks', { createdAt: at(3, 8), kind: 'prompt_pending', route: '/design?project=b' }),
      row('yesterday morning', { createdAt: at(2, 0) }),
      row('the day before', { createdAt: at(1, 23) }),
    ],
    new Date(2026, 2, 3, 10),
  )
  expect(news.map(({ title }) => title)).toEqual([
    'newest',
    'a case',
    'another case',
    'a lead',
    'another lead',
    'a message',
    'a design',
    'the designer asks',
    'yesterday morning',
  ])
})

it('hides no failure behind what another thing on the same screen brought', () => {
  const row = (title: string, route: string, kind: string) =>
    ({ id: title, title, route, kind, body: '', createdAt: new Date().toISOString() }) as never
  const news = newsSinceYesterday([
    row('Second film', '/assets?generation=2', 'media_finished'),
    row('First film', '/assets?generation=1', 'media_failed'),
    row('Digest', '/automations/runs/r', 'run_finished'),
    row('Digest, before', '/automations/runs/r', 'run_failed'),
  ])
  expect(news.map(({ title }) => title)).toEqual(['Second film', 'First film', 'Digest'])
})

const check = {
  runId: 'check-1',
  checkedAt: '2026-03-02T12:00:00.000Z',
  overall: 'needs_attention',
  attention: { reason: '' },
}
const failedRun = {
  id: 'run-9',
  status: 'Failed',
  createdAt: '2026-03-03T12:00:00.000Z',
  errorMessage: 'No catalogue.',
}
it.each([
  [
    'a finding',
    { latestCheck: { ...check, headline: 'Refunds rise' } },
    'check-1',
    'needs attention · Refunds rise',
  ],
  ['a later failure', { latestCheck: check, latestRun: failedRun }, 'run-9', 'No catalogue.'],
  ['nothing yet', {}, null, 'No completed check'],
])('leads to what an observation found: %s', async (_, own, run, words) => {
  const observation = {
    id: 'o1',
    config: { name: 'Refunds' },
    latestCheck: null,
    latestRun: null,
    currentRun: null,
  }
  home({ listObservations: { observations: [{ ...observation, ...own }] } as never })
  const row = await screen.findByRole('link', { name: /^Refunds/ })
  expect(row).toHaveAttribute('href', `/observe/o1${run ? `?check=${run}` : ''}`)
  expect(row).toHaveTextContent(words)
})

it('shows the first six readings, each as it is counted', async () => {
  const reading = { currency: null, unit: null, source: 'Books', observedAt: '2026-03-02T12:00:00.000Z' }
  home({
    listLatestReadings: Array.from({ length: 7 }, (_, n) => ({
      ...reading,
      id: `r${n}`,
      metric: `Metric ${n}`,
      value: 1234.5,
      format: n ? 'percentage' : 'currency',
      currency: n ? null : 'EUR',
    })) as never,
  })
  expect(await screen.findByText('€1,234.50')).toBeVisible()
  expect(screen.getAllByText('1,234.5%')).toHaveLength(5)
})
