import type { ObservationCheck, ObservationDetail, ObservationRun } from '@quorvane/api-server'
import { newMeasure } from '@quorvane/operating-contracts'
import { act, screen, waitFor, within } from '@testing-library/react'
import { expect, it } from 'vitest'
import { comesForNews } from '../../components/news-place.ts'
import type { ApiInputs } from '../../lib/api.ts'
import type { Answers } from '../../testing/api-stub.ts'
import { refusal } from '../../testing/api-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { newConfig } from './editor/observation-draft.ts'
import { ObservationEditor } from './ObservationEditor.tsx'
import { ObservationRoom } from './ObservationRoom.tsx'
import { Observe } from './Observe.tsx'

const definition = {
  id: 'paid',
  label: 'Paid bookings',
  group: 'Boaters',
  description: '',
  version: '3',
  format: 'count',
  goodDirection: 'up' as const,
  aggregation: 'total',
}
const measure = {
  ...newMeasure('Measure 1'),
  id: '0f4b1c52-7a55-4c1e-9d3e-0a3f6f1f7a10',
  label: 'Paid',
  role: 'guardrail' as const,
  metricId: 'paid',
  criterion: { kind: 'threshold' as const, of: 'value' as const, comparator: 'at_least' as const, value: 50 },
}
const none = { kind: 'none' as const }
const fresh = newConfig(null)
const config = {
  ...fresh,
  name: 'Do they pay?',
  guidance: 'Look.',
  observation: { ...fresh.observation, revision: 4, status: 'active' as const, measures: [measure] },
}
const run = (id: string, more: Partial<ObservationRun> = {}): ObservationRun => ({
  id,
  status: 'Completed',
  createdAt: '2026-03-01T08:00:00.000Z',
  errorMessage: null,
  transcript: { messages: [{ role: 'agent', text: `Said in ${id}`, at: '' }], activity: '', evidenceIds: [] },
  ...more,
})
const check = (runId: string, headline: string): ObservationCheck => ({
  runId,
  kind: 'scheduled',
  checkedAt: '2026-03-01T08:10:00.000Z',
  revision: 4,
  definition: config,
  overall: 'needs_attention',
  headline,
  summary: 'Long words',
  attention: { reason: '' },
  findings: [{ measureId: measure.id, state: 'worsening', explanation: 'Fewer', evidenceIds: [] }],
  criteria: [{ measureId: measure.id, status: 'not_met' }],
  sourceErrors: [],
  appliedCadences: [],
})
const record: ObservationDetail = {
  id: 'o1',
  config,
  latestCheck: check('r2', 'Fewer pay'),
  latestRun: run('r2'),
  currentRun: null,
  readings: [
    {
      measureId: measure.id,
      state: 'worsening',
      definition,
      reading: { metricId: 'paid', value: 41, status: 'complete', series: [] },
    },
  ],
  nextCheckAt: null,
  sourceAvailable: true,
  mission: null,
  runs: [run('r1'), run('r2')],
  checks: { items: [check('r2', 'Fewer pay')], nextCursor: '1' },
  measureChecks: [check('r2', 'Fewer pay')],
}
const list = { observations: [record], initiatives: [], metricCatalog: [definition] }

it('lists observations by their state, and says why there is none', async () => {
  const { user, called } = renderScreen(<Observe />, {
    listObservations: input => (input.status === 'active' ? list : { ...list, observations: [] }),
  })
  const entry = await screen.findByRole('link', { name: 'Do they pay?' })
  expect(entry).toHaveAttribute('href', '/observe/o1')
  for (const words of ['Fewer pay', '41', 'Guardrail breached', 'At least 50'])
    expect(screen.getByText(words)).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Needs attention' }))
  expect(await screen.findByText('No observations need attention')).toBeVisible()
  expect(called('listObservations').map(call => call.input)).toEqual([
    { workspaceSlug: 'northwind', status: 'active' },
    { workspaceSlug: 'northwind', attention: true },
  ])
})

const room = (answers: Answers = {}, query = '') =>
  renderScreen(
    <ObservationRoom />,
    { getObservation: record, ...answers },
    { route: `/observe/o1${query}`, path: '/observe/:id' },
  )

it('checks the measures that were chosen, and says what went wrong', async () => {
  const { user, called } = room({
    checkObservation: () => {
      throw refusal('CONFLICT', 'This agent is still at its last run.')
    },
  })
  await user.click(await screen.findByRole('checkbox', { name: 'Check Paid' }))
  await user.click(screen.getByRole('button', { name: 'Check now' }))
  expect(await screen.findByText('This agent is still at its last run.')).toBeVisible()
  expect(called('checkObservation')[0]?.input).toMatchObject({ id: 'o1', measureIds: [measure.id] })
})

it('ends with a note, and pauses one measure by the revision on screen', async () => {
  const answers = { saveObservation: { id: 'o1' }, setObservationStatus: undefined as never }
  const { user, called, unmount } = room(answers)
  await user.click(await screen.findByRole('button', { name: 'Pause measure Paid' }))
  await waitFor(() => expect(called('saveObservation')).toHaveLength(1))
  expect(called('saveObservation')[0]?.input).toMatchObject({
    expectedRevision: 4,
    config: { observation: { measures: [{ status: 'paused' }] } },
  })
  await user.click(screen.getByRole('button', { name: 'End' }))
  await user.type(screen.getByRole('textbox', { name: 'Closing note' }), 'Enough')
  await user.click(screen.getByRole('button', { name: 'Keep observing' }))

  // The note waits for whoever looks at the readings elsewhere.
  unmount()
  const again = room(answers)
  await user.click(await screen.findByRole('button', { name: 'End' }))
  await user.click(screen.getByRole('button', { name: 'End observation' }))
  await waitFor(() =>
    expect(again.called('setObservationStatus')[0]?.input).toMatchObject({
      status: 'ended',
      closingNote: 'Enough',
    }),
  )
})

it('turns the pages to a past check and shows it as it was', async () => {
  const runs = [...record.runs, run('r3', { about: 'r1' })]
  const { called } = room(
    {
      getObservation: input =>
        input.cursor ? { ...record, checks: { items: [check('r1', 'All pay')] } } : { ...record, runs },
    },
    '?check=r1',
  )
  expect(await screen.findByText(/^Saved scheduled check/)).toBeVisible()
  expect(screen.getAllByText('All pay')[0]).toBeVisible()
  expect(called('getObservation')).toHaveLength(2)
  const measures = within(screen.getByRole('region', { name: 'Measures' }))
  expect(measures.getByText('No reading cited')).toBeVisible()
  expect(measures.queryByRole('checkbox')).toBeNull()
  expect(screen.getByText('Said in r1')).toBeVisible()
  // What the founder asked about it, and the answer.
  expect(screen.getByText('Said in r3')).toBeVisible()
  expect(screen.queryByText('Said in r2')).toBeNull()
})

it('shows what is asked anew where Home leads to a question that failed', async () => {
  const about = { about: 'r2' }
  const runs = [...record.runs, run('r3', { ...about, status: 'Failed' }), run('r4', about)]
  room({ getObservation: { ...record, runs } }, '?check=r3')
  expect(await screen.findByText('Said in r4')).toBeVisible()
  expect(screen.queryByText('Said in r1')).toBeNull()
})

it('shows an answer to whoever comes for it, though another check is done since', async () => {
  const runs = [...record.runs, run('r3', { about: 'r2' }), run('r4')]
  room({ getObservation: { ...record, runs } })
  const answer = await screen.findByText('Said in r3')
  expect(answer).not.toBeVisible()
  act(() => comesForNews.set(true))
  await waitFor(() => expect(answer).toBeVisible())
})

it('steers a running check, and keeps what could not be sent', async () => {
  const working = run('r3', { status: 'Running' })
  const { user, called } = room({
    getObservation: { ...record, latestRun: working, currentRun: working, runs: [...record.runs, working] },
    sendObservationMessage: () => {
      throw refusal('CONFLICT', 'Not now.')
    },
  })
  const box = await screen.findByRole('textbox', { name: 'Observation message' })
  await user.type(box, 'Look at March')
  expect(screen.getByText(/⌘Enter|Ctrl/)).toHaveTextContent('⌘Enter to send')
  await user.click(screen.getByRole('button', { name: 'Steer' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('Not now.')
  expect(called('sendObservationMessage')[0]?.input).toMatchObject({ runId: 'r3', message: 'Look at March' })
  expect(box).toHaveValue('Look at March')
  await user.clear(box)
})

/** The catalog is here once the measure has its name. */
const named = () =>
  waitFor(() => expect(screen.getByRole('textbox', { name: 'Measure name 1' })).toHaveValue('Paid bookings'))

it('starts an observation once nothing is missing', async () => {
  const { user, called, address } = renderScreen(
    <ObservationEditor />,
    {
      listObservations: list,
      getAccountSettings: { timezone: 'Europe/Copenhagen' } as never,
      saveObservation: { id: 'o9' },
    },
    { route: '/observe/new?metricId=paid', path: '/observe/new' },
  )
  await named()
  const start = screen.getByRole('button', { name: 'Start observing' })
  // Whoever watches a metric can begin at once.
  expect(screen.getByRole('textbox', { name: 'Observation title' })).toHaveValue('Paid bookings')
  expect(start).toBeEnabled()
  await user.clear(screen.getByRole('textbox', { name: 'Observation title' }))
  expect(start).toBeDisabled()
  await user.type(screen.getByRole('textbox', { name: 'Observation title' }), 'Do they pay?')
  await user.click(screen.getByRole('button', { name: 'Clear date' }))
  expect(screen.getByText('Choose the observation start or launch date.')).toBeVisible()
  expect(start).toBeDisabled()
  expect(start).toHaveAttribute('data-tooltip', 'Choose the observation start or launch date.')
  const choose = screen.getByRole('button', { name: 'Choose start date' })
  expect(choose).toHaveTextContent('Choose start date')
  await user.click(choose)
  await user.click(screen.getByRole('button', { name: 'Apply' }))
  await user.click(start)
  await waitFor(() => expect(address()).toBe('/observe/o9'))
  await waitFor(() => expect(called('saveObservation')).toHaveLength(1))
  expect(called('saveObservation')[0]?.input).toMatchObject({
    config: {
      timezone: 'Europe/Copenhagen',
      observation: { status: 'active', measures: [{ metricId: 'paid', definitionVersion: '3' }] },
    },
  })
})

it('saves no measure while a typed filter was not added to it', async () => {
  const { user, called } = renderScreen(
    <ObservationEditor />,
    {
      listObservations: list,
      getAccountSettings: { timezone: 'UTC' } as never,
      saveObservation: { id: 'o9' },
    },
    { route: '/observe/new?metricId=paid', path: '/observe/new' },
  )
  await named()
  await user.type(screen.getByRole('textbox', { name: 'Observation title' }), 'Do members pay?')
  await user.type(screen.getByRole('textbox', { name: 'Observation question' }), 'Look.')
  await user.type(screen.getByRole('textbox', { name: 'Filter key 1' }), 'plan')
  await user.type(screen.getByRole('textbox', { name: 'Filter value 1' }), 'member')
  const save = screen.getByRole('button', { name: 'Save as planned' })
  await user.click(save)
  expect(called('saveObservation')).toHaveLength(0)
  await user.click(screen.getByRole('button', { name: 'Add filter' }))
  await user.click(save)
  await waitFor(() => expect(called('saveObservation')).toHaveLength(1))
  expect(called('saveObservation')[0]?.input).toMatchObject({
    config: { observation: { measures: [{ filters: { plan: 'member' } }] } },
  })
})

it('lets a measure report on no promise of an initiative that it left', async () => {
  const signals = [{ id: 'target', name: 'Sold' }]
  const initiatives = [
    { id: 'm1', title: 'Tea', signals },
    { id: 'm2', title: 'Coffee', signals },
  ]
  const { user } = renderScreen(
    <ObservationEditor />,
    { listObservations: { ...list, initiatives }, getAccountSettings: { timezone: 'UTC' } as never },
    { route: '/observe/new?metricId=paid&missionId=m1', path: '/observe/new' },
  )
  await named()
  const signal = () => screen.getByRole('combobox', { name: 'Contract signal 1' })
  const choose = async (field: HTMLElement, name: string) => {
    await user.click(field)
    await user.click(await screen.findByRole('option', { name }))
  }
  await choose(signal(), 'Sold')
  expect(signal()).toHaveTextContent('Sold')
  await choose(screen.getByRole('combobox', { name: 'Observation Initiative' }), 'Coffee')
  expect(signal()).toHaveTextContent('Not bound to a signal')
})

it('says that the initiative was closed meanwhile', async () => {
  let initiatives = [{ id: 'm1', title: 'Tea', signals: [] }]
  const { queryClient } = renderScreen(
    <ObservationEditor />,
    {
      listObservations: () => ({ ...list, initiatives }),
      getAccountSettings: { timezone: 'UTC' } as never,
    },
    { route: '/observe/new?missionId=m1', path: '/observe/new' },
  )
  await screen.findByRole('button', { name: 'Save as planned' })
  const initiative = () => screen.getByRole('combobox', { name: 'Observation Initiative' })
  await expect.poll(initiative).toHaveTextContent('Tea')
  initiatives = []
  await act(() => queryClient.invalidateQueries())
  expect(initiative()).toHaveTextContent('Closed Initiative')
})

it('is one observation, edited after the first answer got lost', async () => {
  let tries = 0
  const { user, called, address } = renderScreen(
    <ObservationEditor />,
    {
      listObservations: list,
      getAccountSettings: { timezone: 'UTC' } as never,
      saveObservation() {
        if (++tries === 1) throw new Error('Lost')
        return { id: 'o9' }
      },
    },
    { route: '/observe/new?metricId=paid', path: '/observe/new' },
  )
  await named()
  await user.type(screen.getByRole('textbox', { name: 'Observation title' }), 'Do they pay?')
  await user.type(screen.getByRole('textbox', { name: 'Observation question' }), 'Look.')
  await user.click(screen.getByRole('button', { name: 'Save as planned' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('could not reach its server')
  await user.type(screen.getByRole('textbox', { name: 'Observation question' }), ' Twice.')
  await user.click(screen.getByRole('button', { name: 'Save as planned' }))
  await waitFor(() => expect(address()).toBe('/observe/o9'))
  const [first, again] = called('saveObservation').map(
    ({ input }) => (input as ApiInputs['saveObservation']).requestId,
  )
  expect(first).toBeTruthy()
  expect(again).toBe(first)
})

it('leaves whoever went on before the answer where they are', async () => {
  let answer = () => {}
  const { user, address } = renderScreen(
    <ObservationEditor />,
    {
      listObservations: list,
      getAccountSettings: { timezone: 'UTC' } as never,
      saveObservation: () =>
        new Promise(resolve => {
          answer = () => resolve({ id: 'o9' })
        }) as never,
    },
    { route: '/observe/new?metricId=paid', path: '/observe/new' },
  )
  await named()
  await user.type(screen.getByRole('textbox', { name: 'Observation title' }), 'Do they pay?')
  await user.type(screen.getByRole('textbox', { name: 'Observation question' }), 'Look.')
  await user.click(screen.getByRole('button', { name: 'Save as planned' }))
  await user.click(screen.getByRole('link', { name: 'Cancel' }))
  await act(async () => answer())
  await act(() => new Promise(resolve => setTimeout(resolve, 0)))
  expect(address()).toBe('/observe')
})

it('keeps a target on the screen while it says nothing yet, and doubts one that a metric should not reach', async () => {
  const falls = { ...list, metricCatalog: [{ ...definition, goodDirection: 'down' as const }] }
  const { user } = renderScreen(
    <ObservationEditor />,
    { listObservations: falls, getAccountSettings: { timezone: 'UTC' } as never },
    { route: '/observe/new?metricId=paid', path: '/observe/new' },
  )
  await named()
  await user.click(screen.getByRole('combobox', { name: 'Measure criterion 1' }))
  await user.click(screen.getByRole('option', { name: 'Threshold' }))
  const value = screen.getByRole('spinbutton', { name: 'Criterion value 1' })
  await user.type(value, '2.50')
  expect(value).toHaveValue(2.5)
  await user.clear(value)
  expect(value).toBeVisible()
  expect(screen.getByText(/^Less is better/)).toBeVisible()
  await user.click(screen.getByRole('combobox', { name: 'Criterion comparator 1' }))
  await user.click(screen.getByRole('option', { name: 'At most' }))
  expect(screen.queryByText(/^Less is better/)).toBeNull()
})

it('joins a newer version with what the founder changed, each measure field by field', async () => {
  let current = record
  const changed = {
    ...config,
    name: 'Do they still pay?',
    observation: { ...config.observation, revision: 5, measures: [{ ...measure, purpose: 'Theirs' }] },
  }
  const { user, called } = renderScreen(
    <ObservationEditor />,
    {
      listObservations: list,
      getObservation: () => current,
      saveObservation({ expectedRevision }) {
        if (expectedRevision === 5) return { id: 'o1' }
        current = { ...record, config: changed }
        throw refusal('CONFLICT', 'This changed meanwhile.')
      },
    },
    { route: '/observe/o1/edit', path: '/observe/:id/edit' },
  )
  const label = await screen.findByRole('textbox', { name: 'Measure name 1' })
  await user.type(label, ' bookings')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await user.click(await screen.findByRole('button', { name: 'Keep mine' }))
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await waitFor(() => expect(called('saveObservation')).toHaveLength(2))
  expect(called('saveObservation')[1]?.input).toMatchObject({
    expectedRevision: 5,
    config: {
      name: 'Do they still pay?',
      observation: { measures: [{ label: 'Paid bookings', purpose: 'Theirs' }] },
    },
  })
})

it('drops what the founder cancels, the target on the screen with it', async () => {
  const edit = () =>
    renderScreen(
      <ObservationEditor />,
      { listObservations: list, getObservation: record },
      { route: '/observe/o1/edit', path: '/observe/:id/edit' },
    )
  const first = edit()
  const value = () => screen.findByRole('spinbutton', { name: 'Criterion value 1' })
  await first.user.clear(await value())
  await first.user.type(await value(), '70')
  await first.user.click(screen.getByRole('link', { name: 'Cancel' }))
  first.unmount()
  edit()
  expect(await value()).toHaveValue(50)
})

it('shows the target of the newer version that the founder takes', async () => {
  let current = record
  const { user } = renderScreen(
    <ObservationEditor />,
    {
      listObservations: list,
      getObservation: () => current,
      saveObservation() {
        const newer = { ...config.observation, revision: 5, measures: [{ ...measure, criterion: none }] }
        current = { ...record, config: { ...config, observation: newer } }
        throw refusal('CONFLICT', 'This changed meanwhile.')
      },
    },
    { route: '/observe/o1/edit', path: '/observe/:id/edit' },
  )
  await user.type(await screen.findByRole('spinbutton', { name: 'Criterion value 1' }), '0')
  await user.click(screen.getByRole('button', { name: 'Save changes' }))
  await user.click(await screen.findByRole('button', { name: 'Take latest' }))
  expect(screen.getByRole('combobox', { name: 'Measure criterion 1' })).toHaveTextContent('No target')
})
