import type {
  AutomationConversation,
  AutomationList,
  AutomationRecord,
  AutomationRun,
} from '@quorvane/api-server'
import { act, screen, waitFor, within } from '@testing-library/react'
import { Link } from 'react-router'
import { expect, it } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { runPrompt } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { AutomationEditor } from './AutomationEditor.tsx'
import { AutomationRoom } from './AutomationRoom.tsx'
import { Automations } from './Automations.tsx'

const common = { version: 2, engine: 'claude', model: 'claude-opus-5-5', guidance: 'Write it.' } as const
const automation = (id: string, more: Partial<AutomationRecord> = {}): AutomationRecord => ({
  id,
  config: { ...common, name: id, kind: 'scheduled', cronExpression: '0 9 1 * *' },
  revision: 1,
  status: 'Active',
  nextRunAt: null,
  latestRun: null,
  recentRuns: [],
  ...more,
})
const brief = { version: 1 as const, cadence: 'daily' as const, times: ['07:15'], email: true }
const briefAgent = automation('Brief', {
  config: { ...common, name: 'Brief', kind: 'scheduled', cronExpression: '15 7 * * *', brief },
})
const list = (...automations: AutomationRecord[]): AutomationList => ({
  automations,
  templates: { postProgram: { name: 'Posts', prompt: 'Prepare posts.' } },
  sources: [],
  metricCatalog: [],
  latestReport: null,
  latestBrief: null,
  mailsBriefs: false,
  supportReviews: [],
})
const button = (name: string) => screen.findByRole('button', { name })

it('lists the founder’s own agents and opens the run that it starts', async () => {
  const { user, address } = renderScreen(<Automations />, {
    listAutomations: list(briefAgent, automation('Digest')),
    runAutomation: { runId: 'r1' },
  })
  const card = await screen.findByRole('listitem', { name: 'Digest' })
  expect(within(card).getByText('Custom schedule')).toBeVisible()
  expect(within(card).getByText('No runs')).toBeVisible()
  expect(screen.queryByRole('listitem', { name: 'Brief' })).toBeNull()
  await user.click(within(card).getByRole('button', { name: 'Run now' }))
  await waitFor(() => expect(address()).toBe('/automations/runs/r1'))
})

it('tells when an agent runs, and when next, by one clock that is named where this device shows another', async () => {
  const weekdays = automation('Digest', {
    config: { ...common, name: 'Digest', kind: 'scheduled', cronExpression: '0 8 * * 1-5' },
    nextRunAt: '2030-03-04T18:00:00Z',
  })
  renderScreen(<Automations />, {
    listAutomations: list(weekdays),
    getAccountSettings: { timezone: 'Pacific/Honolulu' },
  })
  expect(await screen.findByText('Weekdays at 8:00 AM, Honolulu time')).toBeVisible()
  expect(screen.getByText('Mar 4, 2030 at 8:00 AM')).toBeVisible()
})

const run = (id: string, more: Partial<AutomationRun> = {}): AutomationRun => ({
  id,
  createdAt: '2026-03-02T12:00:00Z',
  finishedAt: null,
  status: 'Completed',
  errorMessage: null,
  objective: 'Write it.',
  artifactIds: ['a', 'a'],
  artifactTitles: { a: 'Weekly report' },
  earlierVersions: { a: 'v1' },
  transcript: {
    messages: [{ role: 'agent', text: 'Done', at: '2026-03-02T12:01:00Z' }],
    activity: '',
    evidenceIds: ['a'],
  },
  ...more,
})

function openRoom(answers = {}, prompts: AutomationConversation['prompts'] = []) {
  const runs = [run('r1')]
  const talk = (): AutomationConversation => ({
    automation: { id: 'Digest', config: automation('Digest').config },
    conversationId: 'c1',
    caseId: null,
    prompts,
    runs,
  })
  const room = renderScreen(
    <AutomationRoom />,
    {
      getAutomationConversation: talk,
      replyToAutomation: () => {
        runs.push(run('r2', { status: 'Running' }))
        return { runId: 'r2' }
      },
      ...answers,
    },
    { route: '/automations/runs/r1', path: '/automations/runs/:runId' },
  )
  return room
}
const field = () => screen.findByRole('textbox', { name: 'Follow up on this automation' })

it('follows up on a finished run and goes on in the new turn', async () => {
  const { user, address } = openRoom()
  await user.type(await field(), ' And Sweden? ')
  expect(screen.getByRole('link', { name: 'Evidence 1 · Weekly report' })).toHaveAttribute(
    'href',
    '/artifacts/a?v=v1',
  )
  await user.click(await button('Send follow-up'))
  await waitFor(() => expect(address()).toBe('/automations/runs/r2'))
  expect(await screen.findByRole('region', { name: 'Turn 2' })).toBeVisible()
  expect(await field()).toHaveValue('')
  expect(await button('Steer')).toBeDisabled()
  expect(await button('Stop')).toBeEnabled()
})

it('shows no refusal over the run of another agent', async () => {
  const { user } = renderScreen(
    <>
      <Link to="/automations/runs/r1">First</Link>
      <Link to="/automations/runs/r2">Second</Link>
      <AutomationRoom />
    </>,
    {
      getAutomationConversation: ({ runId }) => ({
        automation: { id: runId, config: { ...automation('Digest').config, name: `Agent ${runId}` } },
        conversationId: `c-${runId}`,
        caseId: null,
        prompts: [],
        runs: [run(runId)],
      }),
      replyToAutomation: () => {
        throw refusal('CONFLICT', 'The agent is paused.')
      },
    },
    { route: '/automations/runs/r2', path: '/automations/runs/:runId' },
  )
  // Read before, the second run shows at once.
  await screen.findByRole('heading', { name: 'Agent r2' })
  await user.click(screen.getByRole('link', { name: 'First' }))
  await screen.findByRole('heading', { name: 'Agent r1' })
  await user.type(await field(), 'And Sweden?')
  await user.click(await button('Send follow-up'))
  expect(await screen.findByRole('alert')).toHaveTextContent('The agent is paused.')
  await user.click(screen.getByRole('link', { name: 'Second' }))
  await screen.findByRole('heading', { name: 'Agent r2' })
  expect(screen.queryByRole('alert')).toBeNull()
})

it('shows what its agent asks, and sends along what was picked there', async () => {
  const asked = [{ question: 'Which Saturday?', options: [{ label: 'The 9th' }] }, { question: 'When?' }]
  const { user, called } = openRoom({}, [
    runPrompt({ kind: 'question', request: { input: { questions: asked } } }),
  ])
  await user.click(await button('The 9th'))
  await user.type(await field(), 'At noon')
  await user.click(await button('Send follow-up'))
  await waitFor(() => expect(called('replyToAutomation')).toHaveLength(1))
  const message = '> Which Saturday?\n\nThe 9th\n\nAt noon'
  expect(called('replyToAutomation')[0]?.input).toMatchObject({ message })
})

it('keeps a refused follow-up and says why', async () => {
  const { user } = openRoom({
    replyToAutomation: () => {
      throw refusal('CONFLICT', 'This agent is still at its last run.')
    },
  })
  await user.type(await field(), 'More')
  await user.click(await button('Send follow-up'))
  expect(await screen.findByRole('alert')).toHaveTextContent('still at its last run')
  expect(await field()).toHaveValue('More')
})

const edit = (record: AutomationRecord, answers = {}) =>
  renderScreen(
    <AutomationEditor />,
    { listAutomations: list(record), saveAutomation: { id: record.id, revision: 2 }, ...answers },
    { route: `/automations/${record.id}`, path: '/automations/:automationId' },
  )

it('keeps a custom schedule until another is chosen', async () => {
  const { user, called } = edit(automation('Digest'))
  expect(await screen.findByText(/Custom schedule set earlier/)).toBeVisible()
  await user.click(await button('Custom'))
  expect(screen.getByText('Pick at least one day.')).toBeVisible()
  expect(await button('Save')).toBeDisabled()
  await user.click(await button('Tue'))
  await user.click(await button('Save'))
  await waitFor(() => expect(called('saveAutomation')).toHaveLength(1))
  expect(called('saveAutomation')[0]?.input).toMatchObject({ config: { cronExpression: '0 8 * * 2' } })
})

it('says on which days an agent runs once one of all is pressed', async () => {
  const { user } = edit(
    automation('Digest', {
      config: { ...common, name: 'Digest', kind: 'scheduled', cronExpression: '0 8 * * *' },
    }),
  )
  await user.click(await button('Custom'))
  await user.click(await button('Fri'))
  expect(screen.getByText('Every day except Fridays')).toBeVisible()
})

it('keeps edits while the founder looks elsewhere, and never turns a paused agent on again', async () => {
  const first = edit(automation('Digest'))
  await first.user.type(await screen.findByRole('textbox', { name: 'Prompt' }), ' Twice.')
  first.unmount()
  const { user, called } = edit(automation('Digest', { revision: 2, status: 'Paused' }))
  expect(await screen.findByRole('textbox', { name: 'Prompt' })).toHaveValue('Write it. Twice.')
  expect(await button('Save')).toBeDisabled()
  await user.click(await button('Keep mine'))
  await user.click(await button('Save'))
  await waitFor(() => expect(called('saveAutomation')).toHaveLength(1))
  expect(called('saveAutomation')[0]?.input).toMatchObject({
    expectedRevision: 2,
    enabled: false,
    config: { guidance: 'Write it. Twice.' },
  })
})

it('drops the edits that the founder cancels', async () => {
  const first = edit(automation('Digest'))
  await first.user.type(await screen.findByRole('textbox', { name: 'Prompt' }), ' Twice.')
  await first.user.click(screen.getByRole('link', { name: 'Cancel' }))
  first.unmount()
  edit(automation('Digest'))
  expect(await screen.findByRole('textbox', { name: 'Prompt' })).toHaveValue('Write it.')
})

it('starts without the audience that it was opened for when that can’t be read', async () => {
  renderScreen(
    <AutomationEditor />,
    { listAutomations: list() },
    { route: '/automations/new?template=post-program&salesRecordId=a1', path: '/automations/new' },
  )
  expect(await screen.findByRole('textbox', { name: 'Name' })).toHaveValue('Posts')
})

it('shows the days that another window chose', async () => {
  const daily = (cronExpression: string, revision: number) =>
    list(
      automation('Digest', {
        config: { ...common, name: 'Digest', kind: 'scheduled', cronExpression },
        revision,
      }),
    )
  let saved = daily('0 9 * * *', 1)
  const { queryClient, user } = edit(automation('Digest'), { listAutomations: () => saved })
  expect(await button('Every day')).toHaveAttribute('aria-pressed', 'true')
  saved = daily('0 9 * * 2,3,4,5', 2)
  await act(() => queryClient.invalidateQueries())
  expect(await button('Tue')).toHaveAttribute('aria-pressed', 'true')
  // Chosen one by one, they stay in sight.
  await user.click(await button('Mon'))
  expect(await button('Custom')).toHaveAttribute('aria-pressed', 'true')
})

it('gives a brief a second time at the same minute', async () => {
  const { user, called } = edit(briefAgent)
  expect(await screen.findByRole('checkbox', { name: 'Morning' })).toBeDisabled()
  await user.click(screen.getByRole('checkbox', { name: 'Evening' }))
  // It is wanted by mail, and none goes out from here.
  expect(screen.getByText(/^No mail is set up/)).toBeVisible()
  await user.click(await button('Save'))
  await waitFor(() => expect(called('saveAutomation')).toHaveLength(1))
  expect(called('saveAutomation')[0]?.input).toMatchObject({
    config: { cronExpression: '15 7,18 * * *', brief: { times: ['07:15', '18:15'] } },
  })
})

it('shows a new signing key once, and then saves the same agent', async () => {
  const { user, called } = renderScreen(
    <AutomationEditor />,
    { listAutomations: list(), saveAutomation: { id: 'new', revision: 1, signingSecret: 'k3y' } },
    { route: '/automations/new', path: '/automations/new' },
  )
  await user.type(await screen.findByRole('textbox', { name: 'Name' }), 'Orders')
  await user.type(screen.getByRole('textbox', { name: 'Prompt' }), 'Look at it.')
  await user.click(await button('When an event arrives'))
  expect(await button('Create agent')).toBeDisabled()
  await user.type(screen.getByRole('textbox', { name: 'Source name' }), 'shop')
  await user.type(screen.getByRole('textbox', { name: 'Event types' }), 'a.b , c.d,, a.b')
  await user.click(await button('Create agent'))
  expect(await screen.findByLabelText('Signing key')).toHaveValue('k3y')
  await user.click(await button('Save'))
  await waitFor(() => expect(called('saveAutomation')).toHaveLength(2))
  expect(called('saveAutomation')[1]?.input).toMatchObject({
    id: 'new',
    config: { eventTypes: ['a.b', 'c.d'] },
  })
})

it('runs on what customers write, where a support source is chosen', async () => {
  const sources = [{ id: 's1', label: 'Harbour desk', status: 'Active' }]
  const { user, called } = renderScreen(
    <AutomationEditor />,
    { listAutomations: { ...list(), sources }, saveAutomation: { id: 'new', revision: 1 } },
    { route: '/automations/new', path: '/automations/new' },
  )
  const choose = async (option: RegExp) => {
    await user.click(screen.getByRole('combobox', { name: 'Event source' }))
    await user.click(screen.getByRole('option', { name: option }))
  }
  await user.type(await screen.findByRole('textbox', { name: 'Name' }), 'Tally')
  await user.type(screen.getByRole('textbox', { name: 'Prompt' }), 'Count it.')
  await user.click(await button('When an event arrives'))
  await choose(/Harbour desk/)
  await user.click(screen.getByRole('checkbox', { name: 'A report is created' }))
  await user.click(screen.getByRole('checkbox', { name: 'A customer replies' }))
  expect(await button('Create agent')).toBeDisabled()
  await choose(/Custom signed events/)
  expect(screen.getByRole('textbox', { name: 'Source name' })).toHaveValue('')
  await choose(/Harbour desk/)
  await user.click(await button('Create agent'))
  await waitFor(() => expect(called('saveAutomation')).toHaveLength(1))
  expect(called('saveAutomation')[0]?.input).toMatchObject({
    config: {
      eventSource: 'cx:s1',
      connectionId: 's1',
      eventTypes: ['report.created', 'customer.replied'],
    },
  })
})
