import type { ContentFormat, ContentProgram, ProgramSnapshot } from '@quorvane/api-server'
import type { ContentProgramDocument } from '@quorvane/operating-contracts'
import { screen, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { ApiInputs } from '../../../lib/api.ts'
import { type Answers, refusal } from '../../../testing/api-stub.ts'
import { HAVN, socialAccounts } from '../../../testing/posts.ts'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { GrowthPrograms } from './GrowthPrograms.tsx'
import { ProgramRoom } from './ProgramRoom.tsx'

const FORMAT: ContentFormat = {
  id: 'format-1',
  document: {
    title: 'Walkthrough',
    structure: 'Problem first.',
    brandDirection: '',
    referenceMediaIds: [],
    tags: [],
    criteria: [{ id: 'main-message', description: 'Clear.', blocking: true }],
    archived: false,
  },
}
const ACCOUNT = { connectionId: 'connection-1', accountId: 'li', platform: 'linkedin' }
const program = (given: Partial<ContentProgramDocument> = {}): ContentProgram => ({
  id: 'program-1',
  versionId: 'version-1',
  runtimeTopicCursor: 7,
  document: {
    revision: 1,
    title: 'Weekly',
    audience: 'Harbour masters',
    offer: 'Book a demo.',
    objective: 'How berths fill',
    formatIds: ['format-1'],
    topics: ['One', 'Two', 'Three'],
    destinations: [ACCOUNT],
    cronExpression: '0 9 * * 1',
    measurementQuestion: 'Do they watch?',
    timezone: 'UTC',
    state: 'draft',
    ...given,
  },
})
const reading = (index: number, given: Partial<ProgramSnapshot> = {}): ProgramSnapshot => ({
  id: `reading-${index}`,
  programVersionId: 'version-1',
  platform: 'linkedin',
  accountId: 'li',
  accountLabel: `Havn ${index}`,
  capturedAt: '2026-03-11T08:00:00Z',
  status: 'available',
  population: 'organic',
  metrics: [{ definition: 'Views', value: 1200, unit: '' }],
  unavailableReason: null,
  ...given,
})

/** A server that keeps one program. */
function server(first: ContentProgram | null, answers: Answers = {}) {
  let kept = first
  const keep = (fields: Partial<ContentProgramDocument>) => {
    const { revision, ...rest } = (kept ?? program({ revision: 0 })).document
    kept = program({ ...rest, ...fields, revision: revision + 1 })
    return kept
  }
  return {
    listContentFormats: [FORMAT],
    listContentPrograms: () => (kept ? [kept] : []),
    getContentProgram: () => kept!,
    saveContentProgram: ({ document }: ApiInputs['saveContentProgram']) => keep(document),
    setContentProgramState: ({ state }: ApiInputs['setContentProgramState']) => keep({ state }),
    getContentProgramResults: { snapshots: [], comparisons: [], truncated: false },
    listContentDecisions: { decisions: [], truncated: false },
    listCreativeRuns: [],
    listCreativeLibrary: { connected: false, models: [], assets: [], generations: [] },
    listSocialAccounts: socialAccounts(HAVN),
    ...answers,
  } satisfies Answers
}
const room = (answers: Answers) =>
  renderScreen(<ProgramRoom />, answers, {
    route: '/growth/programs/program-1',
    path: '/growth/programs/:programId',
  })
const field = (name: string) => screen.findByRole('textbox', { name })
const button = (name: string) => screen.findByRole('button', { name })

test('activates what stands in the form, unsaved edits included', async () => {
  const { user, calls } = room(server(program()))
  expect(await screen.findByText('Two')).toBeVisible()
  await user.type(await field('Audience'), ' and sailors')
  await user.click(await button('Activate'))
  expect(await screen.findByText('Active')).toBeVisible()
  const writes = calls.filter(({ path }) => /^(save|set)Content/.test(path)).map(({ input }) => input)
  expect(writes).toMatchObject([
    { id: 'program-1', expectedRevision: 1, document: { audience: 'Harbour masters and sailors' } },
    { programId: 'program-1', expectedRevision: 2, state: 'active' },
  ])
  expect(writes[0]).not.toHaveProperty('document.timezone')
  expect(screen.queryByRole('form', { name: 'Edit program' })).toBeNull()
})

test.each([
  ['the filmed one gets other words', 'One', 'The first', ['The first', 'Two', 'Three'], 1],
  ['the next one gets other words', 'Two', 'Once', ['One', 'Once', 'Three'], 1],
  ['the filmed one goes', 'One', '', ['Two', 'Three'], 0],
])('keeps apart what was filmed when %s', async (_, before, after, topics, runtimeTopicCursor) => {
  const { user, called } = room(server(program()))
  const name = before === 'One' ? 'Filmed already, one per line' : 'Topics, one per line'
  const text = (await field(name)) as HTMLTextAreaElement
  expect(await field('Topics, one per line')).toHaveValue('Two\nThree')
  await user.click(text)
  text.setSelectionRange(0, before.length)
  await user.keyboard(after || '{Backspace}')
  await user.click(await button('Save changes'))
  expect(called('saveContentProgram').map(({ input }) => input)).toMatchObject([
    { document: { topics }, runtimeTopicCursor },
  ])
})

test('films nothing twice when the series went on while its topics were edited', async () => {
  const at = (revision: number, runtimeTopicCursor: number) => ({
    ...program({ revision, state: 'paused' }),
    runtimeTopicCursor,
  })
  let kept = at(3, 1)
  const { user, called, queryClient } = room({ ...server(null), getContentProgram: () => kept })
  await user.type(await field('Topics, one per line'), '{Enter}Four')
  kept = at(5, 2)
  await queryClient.invalidateQueries()
  await user.click(await button('Keep mine'))
  expect(await field('Filmed already, one per line')).toHaveValue('One\nTwo')
  expect(await field('Topics, one per line')).toHaveValue('Three\nFour')
  await user.click(await button('Save changes'))
  expect(called('saveContentProgram').map(({ input }) => input)).toMatchObject([
    { expectedRevision: 5, document: { topics: ['One', 'Two', 'Three', 'Four'] }, runtimeTopicCursor: 2 },
  ])
})

test('activates nothing when the edits are refused, and keeps them', async () => {
  const { user, called } = room(
    server(program(), {
      saveContentProgram: () => {
        throw refusal('CONFLICT', 'This changed since you opened it.')
      },
    }),
  )
  await user.type(await field('Audience'), '!')
  await user.click(await button('Activate'))
  expect(await screen.findByText(/so the program was not activated/)).toBeVisible()
  expect(await field('Audience')).toHaveValue('Harbour masters!')
  expect(called('setContentProgramState')).toEqual([])
})

test.each([
  ['draft', ['Activate'], true],
  ['active', ['Pause', 'End'], false],
  ['paused', ['Activate', 'End'], true],
  ['ended', [], false],
] as const)('offers for a program that is %s: %j', async (state, offered, isEdited) => {
  room(server(program({ state })))
  await screen.findByText('Production schedule')
  const buttons = ['Activate', 'Pause', 'End'].filter(name => screen.queryByRole('button', { name }))
  expect(buttons).toEqual(offered)
  expect(screen.queryByRole('form', { name: 'Edit program' }) !== null).toBe(isEdited)
})

test('a format waits for the footage that is being added to it', async () => {
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const { user } = renderScreen(<GrowthPrograms />, server(null))
  expect(await button('Save format')).toBeEnabled()
  const film = new File(['x'], 'boat.mp4', { type: 'video/mp4' })
  await user.upload(screen.getByLabelText('Add images or a video'), film)
  expect(await button('Save format')).toBeDisabled()
})

test('a second press makes no second program', async () => {
  const { user, called } = renderScreen(<GrowthPrograms />, server(null))
  const form = within(await screen.findByRole('form', { name: 'New content program' }))
  for (const name of [
    'Program name',
    'Audience',
    'Offer or call to action',
    'Objective',
    'Measurement question',
  ])
    await user.type(form.getByRole('textbox', { name }), 'Harbour')
  await user.type(form.getByRole('textbox', { name: 'Topics, one per line' }), '{Enter}{Enter} Second ')
  await user.dblClick(form.getByRole('button', { name: 'Save draft program' }))
  expect(await screen.findByText('Draft saved.')).toBeVisible()
  expect(await field('Program name')).toHaveValue('')
  await user.click(await button('Save draft program'))
  expect(called('saveContentProgram').map(({ input }) => input)).toMatchObject([
    { document: { topics: ['First topic', 'Second'], destinations: [], formatIds: ['format-1'] } },
  ])
})

test('offers for a lesson only available organic readings of this version, thirty at most', async () => {
  const { user, called } = room(
    server(program(), {
      getContentProgramResults: {
        truncated: false,
        comparisons: [],
        snapshots: [
          reading(100, { population: 'boosted' }),
          reading(101, { status: 'unavailable', metrics: [] }),
          reading(102, { programVersionId: 'version-0' }),
          ...Array.from({ length: 31 }, (_, index) => reading(index)),
        ],
      },
      proposeFounderContentDecision: { id: 'lesson-1' },
    }),
  )
  expect(await screen.findByText('Showing the latest 10 of 34 saved readings.')).toBeVisible()
  const boxes = await screen.findAllByRole('checkbox')
  expect(boxes).toHaveLength(31)
  for (const box of boxes.slice(0, 30)) await user.click(box)
  expect(screen.getByText('A lesson can cite at most 30 readings.')).toBeVisible()
  expect(boxes[30]).toBeDisabled()
  await user.click(boxes[0]!)
  expect(boxes[30]).toBeEnabled()
  await user.type(await field('Reasoning'), 'They stayed.')
  await user.type(await field('Title'), ' in spring')
  await user.click(await button('Save proposed lesson'))
  await expect.poll(() => field('Reasoning').then(area => (area as HTMLTextAreaElement).value)).toBe('')
  expect(await field('Title')).toHaveValue('Next content decision in spring')
  expect(called('proposeFounderContentDecision')[0]?.input).toMatchObject({
    decision: { programVersionId: 'version-1', limitations: [], rationale: 'They stayed.' },
  })
})
