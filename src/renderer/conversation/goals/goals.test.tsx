import type { WorkItem } from '@quorvane/api-server'
import { emptyWorkDocument, type GoalState } from '@quorvane/operating-contracts'
import { screen, waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import { type Answers, refusal } from '../../testing/api-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { ConversationGoals } from './ConversationGoals.tsx'

const item = (id: string, state: GoalState | null, own: Partial<WorkItem['document']> = {}): WorkItem => ({
  id,
  locked: false,
  sourceDiscussionId: null,
  createdAt: `2026-03-0${id}T12:00:00.000Z`,
  updatedAt: '',
  document: {
    ...emptyWorkDocument('task', `Goal ${id}`),
    missionId: 'b1',
    revision: 3,
    ...(state && { goal: { state, nextStep: `Next ${id}` } }),
    ...own,
  },
})

async function open(records: () => WorkItem[], answers: Answers = {}) {
  const opened = renderScreen(<ConversationGoals missionId="b1" />, {
    listWorkItems: records,
    listBuildSessions: [],
    listMissionBoard: [],
    saveWorkItem: ({ document }) => ({ ...item('1', 'planned'), document }),
    ...answers,
  })
  const button = screen.getByRole('button', { name: 'Conversation goals' })
  await waitFor(() => expect(opened.called('listWorkItems')).toHaveLength(1))
  await opened.user.click(button)
  return { ...opened, button }
}
const press = (name: string) => screen.getByRole('button', { name })

it('counts the goals of its conversation, and names the one that is worked on', async () => {
  const { button } = await open(() => [
    item('4', 'in_progress'),
    item('3', 'done'),
    item('2', 'blocked'),
    item('1', 'planned', { archived: true }),
    item('5', null),
    item('6', 'done', { missionId: 'other' }),
  ])
  await screen.findByText('1/3 done')
  expect(button).toHaveTextContent('Goals 1/3')
  expect(button).toHaveAttribute('data-tooltip', 'Now: Goal 4')
  expect(screen.getAllByText(/^Goal \d/).map(title => title.textContent)).toEqual([
    'Goal 2',
    'Goal 3',
    'Goal 4',
  ])
  expect(screen.queryByText('Next 3')).toBeNull()
})

it('saves a whole goal, with fields that it doesn’t show', async () => {
  const { user, called } = await open(() => [item('1', 'planned', { checklist: ['a'], owner: 'Ada' })])
  await user.click(await screen.findByText('Goal 1'))
  await user.click(screen.getByRole('combobox', { name: 'Goal state' }))
  await user.click(screen.getByRole('option', { name: 'Observing' }))
  await user.click(press('Save goal'))
  await waitFor(() => expect(called('saveWorkItem')).toHaveLength(1))
  expect(called('saveWorkItem')[0]?.input).toMatchObject({
    recordId: '1',
    expectedRevision: 3,
    document: {
      status: 'in_review',
      checklist: ['a'],
      owner: 'Ada',
      goal: { state: 'observing', nextStep: 'Next 1' },
    },
  })
  expect(await screen.findByText('Goal 1')).toBeVisible()
})

it('starts a new goal without a revision, and wants a name for it', async () => {
  const { user, called } = await open(() => [])
  await screen.findByText('No goals yet.')
  await user.click(press('Add goal'))
  await user.click(press('Save goal'))
  expect(called('saveWorkItem')).toHaveLength(0)
  await user.type(screen.getByRole('textbox', { name: 'Goal' }), 'Calm harbour')
  await user.click(press('Save goal'))
  const input = called('saveWorkItem')[0]?.input
  expect(input).toMatchObject({
    document: { title: 'Calm harbour', missionId: 'b1', goal: { state: 'planned' } },
  })
  expect(input).not.toHaveProperty('recordId')
  expect(input).not.toHaveProperty('expectedRevision')
})

it('keeps what is typed while a goal is being saved, as an edit of the saved one', async () => {
  let answer = () => {}
  const { user, called } = await open(() => [], {
    saveWorkItem: async ({ document, expectedRevision = 0 }) => {
      await new Promise<void>(resolve => {
        answer = resolve
      })
      return { ...item('1', 'planned'), document: { ...document, revision: expectedRevision + 1 } }
    },
  })
  await screen.findByText('No goals yet.')
  await user.click(press('Add goal'))
  await user.type(screen.getByRole('textbox', { name: 'Goal' }), 'Calm')
  await user.click(press('Save goal'))
  await user.type(screen.getByRole('textbox', { name: 'Goal' }), ' harbour')
  answer()
  await user.click(await screen.findByRole('button', { name: 'Archive goal' }))
  expect(called('saveWorkItem')[1]?.input).toMatchObject({
    recordId: '1',
    expectedRevision: 1,
    document: { title: 'Calm harbour' },
  })
  answer()
  expect(await screen.findByText('No goals yet.')).toBeVisible()
})

it('offers what changed elsewhere, and keeps the edit over a closed popover and a refusal', async () => {
  let record = item('1', 'planned')
  const refuse = () => {
    throw refusal('CONFLICT', 'Read it again.')
  }
  const { user, button, queryClient } = await open(() => [record], { saveWorkItem: refuse })
  await user.click(await screen.findByText('Goal 1'))
  await user.type(screen.getByRole('textbox', { name: 'Goal' }), '!')
  await user.click(press('Save goal'))
  expect(await screen.findByRole('alert')).toHaveTextContent('Read it again.')
  await user.keyboard('{Escape}')
  expect(button).toHaveFocus()
  await user.click(button)
  expect(screen.getByRole('textbox', { name: 'Goal' })).toHaveValue('Goal 1!')

  record = item('1', 'planned', { revision: 4, title: 'Theirs' })
  await queryClient.invalidateQueries()
  await screen.findByText('This goal changed elsewhere. Your edits are preserved.')
  expect(press('Save goal')).toBeDisabled()
  expect(press('Archive goal')).toBeDisabled()
  await user.click(press('Load latest version'))
  expect(screen.getByRole('textbox', { name: 'Goal' })).toHaveValue('Theirs')
})

it('keeps what was written at each goal for whoever looks elsewhere, and drops it only when told to', async () => {
  const records = () => [item('1', 'planned')]
  const goal = () => screen.getByRole('textbox', { name: 'Goal' })
  const first = await open(records)
  await first.user.click(await screen.findByRole('button', { name: 'Add goal' }))
  await first.user.type(goal(), 'Calm harbour')
  first.unmount()

  const { user } = await open(records)
  expect(goal()).toHaveValue('Calm harbour')
  await user.click(press('New goal'))
  await user.click(await screen.findByText('Goal 1'))
  await user.type(goal(), '!')
  await user.click(press('Goals'))
  await user.click(press('Add goal'))
  expect(goal()).toHaveValue('Calm harbour')
  await user.click(press('Cancel'))
  await user.click(press('Add goal'))
  expect(goal()).toHaveValue('')
  await user.click(press('New goal'))
  await user.click(screen.getByText('Goal 1'))
  expect(goal()).toHaveValue('Goal 1!')
})

it('makes room for the list where a goal was only looked at, and stays with one that is emptied to be written anew', async () => {
  const records = () => [item('1', 'planned')]
  for (const look of [
    () => screen.findByText('Goal 1'),
    () => screen.findByRole('button', { name: 'Add goal' }),
  ]) {
    const first = await open(records)
    await first.user.click(await look())
    expect(screen.getByRole('textbox', { name: 'Goal' })).toBeVisible()
    first.unmount()
  }
  const second = await open(records)
  await second.user.click(await screen.findByRole('button', { name: 'Add goal' }))
  await second.user.type(screen.getByRole('textbox', { name: 'Goal' }), 'Calm')
  second.unmount()
  const { user } = await open(records)
  await user.clear(screen.getByRole('textbox', { name: 'Goal' }))
  await user.type(screen.getByRole('textbox', { name: 'Goal' }), 'Full')
  expect(screen.getByRole('textbox', { name: 'Goal' })).toHaveValue('Full')
})

it('keeps or drops what an agent framed', async () => {
  const framed = { state: 'planned' as const, nextStep: '', proposedBy: 'agent', kept: false }
  const { user, called } = await open(() => [item('1', null, { goal: framed })], {
    decideConversationGoal: () => null as never,
  })
  await screen.findByText('Agent proposed')
  await user.click(press('Keep'))
  expect(called('decideConversationGoal')[0]?.input).toMatchObject({ id: '1', decision: 'keep' })
  await waitFor(() => expect(called('listWorkItems')).toHaveLength(2))
})
