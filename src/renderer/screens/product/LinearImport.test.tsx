import type { LinearConnection, LinearPreview } from '@quorvane/api-server'
import { screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { ApiInputs } from '../../lib/api.ts'
import { type Answers, refusal } from '../../testing/api-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { ProductIndex } from './ProductIndex.tsx'

const teams = [
  { id: 'har', name: 'Harbour' },
  { id: 'off', name: 'Office' },
]
const connection: LinearConnection = {
  provider: 'linear',
  state: 'ready',
  connectionId: 'linear-1',
  metadata: {
    resourceIds: ['har', 'off'],
    teams,
    organization: 'Tidewater',
    lastCheck: { at: '2026-03-02T12:00:00Z', error: null },
  },
}
const issue = (id: string, omittedDescriptionCharacters = 0) => ({
  id,
  identifier: id.toUpperCase(),
  title: 'Map',
  stateType: 'started',
  omittedDescriptionCharacters,
})
const FIRST: LinearPreview = {
  issues: [issue('har-1', 7), issue('har-2')],
  connectionRevision: 'r1',
  nextCursor: 'c1',
}

async function open(answers: Answers = {}) {
  const view = renderScreen(
    <ProductIndex />,
    {
      listWorkItems: [],
      listConnectedIntegrations: [connection],
      previewLinearImport: (given: unknown) =>
        (given as { cursor?: string }).cursor ? { issues: [], connectionRevision: 'r1' } : FIRST,
      ...answers,
    },
    { route: '/product' },
  )
  await view.user.click(screen.getByRole('button', { name: 'Import from Linear' }))
  return view
}
const press = (name: string) => screen.getByRole('button', { name })

test('pressing again for the same issues is the same import, another choice is a new one', async () => {
  let rejected = ['har-2']
  const { user, called } = await open({
    importLinearWork: () => ({ imported: ['har-1'], alreadyImported: [], rejected }),
  })
  await user.click(await screen.findByRole('button', { name: 'Preview issues' }))
  expect(await screen.findByText(/^started · 7 description characters omitted/)).toBeVisible()
  expect(press('Import selected')).toBeDisabled()
  const box = (name: string) => screen.getByRole('checkbox', { name })
  await user.click(box('Select all on this page'))
  await user.click(press('Import selected'))
  await screen.findByText('1 imported · 0 already imported · 1 unavailable or unsupported')
  rejected = []
  await user.click(press('Import selected'))
  await screen.findByText(/ 0 unavailable/)
  expect(box('Import HAR-1')).not.toBeChecked()
  await user.click(box('Import HAR-1'))
  await user.click(press('Import selected'))
  await screen.findByText(/ 0 unavailable/)
  const sent = called('importLinearWork').map(call => call.input as ApiInputs['importLinearWork'])
  expect(sent[0]).toMatchObject({
    teamIds: ['har', 'off'],
    issueIds: ['har-1', 'har-2'],
    expectedConnectionRevision: 'r1',
  })
  expect(sent[1]!.operationId).toBe(sent[0]!.operationId)
  expect(sent[2]!.operationId).not.toBe(sent[0]!.operationId)
})

test('asks only the chosen teams, and shows the pages after the first', async () => {
  const { user, called } = await open()
  await user.click(await screen.findByRole('button', { name: 'Preview issues' }))
  await user.click(await screen.findByRole('button', { name: 'Next page' }))
  await screen.findByText('No issues on this page.')
  expect(screen.queryByRole('button', { name: 'Next page' })).toBeNull()
  await user.click(screen.getByRole('checkbox', { name: 'Team Office' }))
  expect(screen.queryByText('No issues on this page.')).toBeNull()
  await user.click(press('Preview issues'))
  await screen.findByText(/HAR-2/)
  expect(called('previewLinearImport').at(-1)?.input).toMatchObject({ teamIds: ['har'] })
  await user.click(screen.getByRole('checkbox', { name: 'Team Harbour' }))
  expect(press('Preview issues')).toBeDisabled()
})

test('a refusal keeps the choice', async () => {
  const { user } = await open({
    importLinearWork: () => {
      throw refusal('CONFLICT', 'The Linear connection changed. Preview the issues again.')
    },
  })
  await user.click(await screen.findByRole('button', { name: 'Preview issues' }))
  await user.click(await screen.findByRole('checkbox', { name: 'Import HAR-1' }))
  await user.click(press('Import selected'))
  expect(await screen.findByRole('alert')).toHaveTextContent('Preview the issues again')
  expect(screen.getByRole('checkbox', { name: 'Import HAR-1' })).toBeChecked()
})

test.each([[[]], [[{ ...connection, state: 'failed' as const }]]])(
  'leads to the settings while Linear isn’t ready',
  async list => {
    await open({ listConnectedIntegrations: list })
    expect(await screen.findByRole('link', { name: 'Connect and verify Linear teams' })).toHaveAttribute(
      'href',
      '/settings/integrations?open=linear',
    )
    expect(screen.queryByRole('button', { name: 'Preview issues' })).toBeNull()
  },
)
