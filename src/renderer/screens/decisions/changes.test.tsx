import type { PayloadOf } from '@quorvane/operating-contracts'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { diffLines } from '../../components/diff/text-diff.ts'
import type { DecisionMark } from '../../data/decisions.data.ts'
import { PlanChangeApproval } from './PlanChangeApproval.tsx'
import { previewOf, shownEdits } from './plan-change.ts'
import { drawn, RuleChangeDiff } from './RuleChangeDiff.tsx'

type PlanChange = PayloadOf<'change_initiative_plan'>

const change = (...edits: PlanChange['edits']): PlanChange => ({
  summary: 'Touch first',
  initiativeTitle: 'Move a boat',
  edits,
  titles: { t1: 'Drag', t2: 'Undo' },
})
const to = (after: unknown, before: unknown = null) => ({ before, after })

it.each<[PlanChange['edits'][number], string]>([
  [
    { op: 'update', recordId: 't', title: 'Map', changes: { dependencyIds: to(['t1', 't9', 't2']) } },
    'Depends on: Drag, t9, Undo',
  ],
  [
    { op: 'update', recordId: 't', title: 'Map', changes: { dependencyIds: to(['constructor']) } },
    'Depends on: constructor',
  ],
  [
    { op: 'update', recordId: 't', title: 'Map', changes: { executor: to('founder'), owner: to('') } },
    'Carried out by: you · Owner: —',
  ],
  [
    { op: 'update', recordId: 't', title: 'Map', changes: { outcome: to('x'.repeat(61)), mood: to(2) } },
    'Outcome · mood: 2',
  ],
  [{ op: 'create', title: 'Map', changes: { title: to('Map'), dependencyIds: to([]) } }, 'Depends on: —'],
  [{ op: 'update', recordId: 't', title: 'Map', changes: { parentId: to('t1', 't9') } }, 'Parent: Drag'],
  [{ op: 'archive', recordId: 't', title: 'Map' }, ''],
])('sums up %j', (edit, line) => expect(shownEdits(change(edit)).map(previewOf)).toEqual([line]))

it('pairs replaced lines, and marks only their words', () => {
  const lines = drawn(diffLines('same\none two\nthree', 'same\none 2\nend\nmore'))
  const text = lines.map(
    ({ type, text, words }) =>
      `${type} ${words ? words.map(run => `[${run.type} ${run.text}]`).join('') : text}`,
  )
  expect(text).toEqual([
    'same same',
    'del [same one ][del two]',
    'del [del three]',
    'add [same one ][add 2]',
    'add [add end]',
    'add more',
  ])
})

it.each([
  ['a', 'a', 'The text is unchanged.'],
  ['', 'a\nb', '2 lines added'],
  ['a\nb', 'b', '1 line removed'],
  ['a\nb', 'c\nb\nd', '2 lines added, 1 removed'],
])('counts what became of %j', (before, after, line) => {
  render(<RuleChangeDiff before={before} after={after} />)
  expect(screen.getByText(line)).toBeInTheDocument()
})

it('wants a reason to revise, and gives the words back when the decision is refused', async () => {
  const user = userEvent.setup()
  const decisions = { onApprove: vi.fn(), onRevise: vi.fn(), onReject: vi.fn() }
  const card = (decided?: DecisionMark) => (
    <PlanChangeApproval actionId="a" change={change()} decided={decided} deciding={false} {...decisions} />
  )
  const { rerender } = render(card())
  const press = (name: string) => user.click(screen.getByRole('button', { name }))
  await press('Revise')
  expect(screen.getByRole('button', { name: 'Request revision' })).toBeDisabled()
  await user.type(screen.getByRole('textbox'), ' Smaller ')
  await press('Request revision')
  expect(decisions.onRevise).toHaveBeenCalledWith('a', 'Smaller')
  rerender(card('REVISE'))
  expect(screen.getByText('↻ Revision requested')).toBeVisible()
  expect(screen.queryByRole('textbox')).toBeNull()
  rerender(card())
  expect(screen.getByRole('textbox')).toHaveValue(' Smaller ')
})
