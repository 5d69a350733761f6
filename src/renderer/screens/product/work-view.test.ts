import { expect, it } from 'vitest'
import { workItem } from '../../testing/records.ts'
import { filteredWork, NO_FILTERS, visibleStatuses, withDescendants, workTree } from './work-view.ts'

const ids = (items: { id: string }[]) => items.map(({ id }) => id).join(' ')
const item = (id: string, document: Parameters<typeof workItem>[0] = {}) =>
  workItem({ id, title: id, ...document })

it.each([
  ['nothing', {}, 'open sub done'],
  ['archived work', { archived: true }, 'open old sub done'],
  ['a status', { status: 'done' }, 'done'],
  ['a capability', { capability: 'sales' }, 'open'],
  ['a horizon', { horizon: 'now' }, 'sub'],
  ['an owner in other letters', { search: ' MAREN ' }, 'sub'],
  ['blanks', { search: '  ' }, 'open sub done'],
] as const)('filters by %s, and never shows goals', (_, filters, expected) => {
  const records = [
    item('open', { capability: 'sales' }),
    item('old', { archived: true }),
    item('sub', { parentId: 'old', owner: 'Maren', horizon: 'now' }),
    item('done', { status: 'done' }),
    item('goal', { goal: { state: 'planned', nextStep: '' } }),
  ]
  expect(ids(filteredWork(records, { ...NO_FILTERS, ...filters }))).toBe(expected)
})

it('puts what presses first, and counts the numbers in titles', () => {
  const shown = [item('Berth 10'), item('Berth 2'), item('Zebra', { priority: 'urgent' })]
  expect(ids(workTree(shown).roots)).toBe('Zebra Berth 2 Berth 10')
})

it('counts everything beneath an item; what has lost its parent stands alone, what runs in a circle nowhere', () => {
  const tree = workTree([
    item('top'),
    item('a', { parentId: 'top', status: 'done' }),
    item('b', { parentId: 'top' }),
    item('b1', { parentId: 'b', status: 'cancelled' }),
    item('b2', { parentId: 'b' }),
    item('orphan', { parentId: 'hidden' }),
    item('x', { parentId: 'y' }),
    item('y', { parentId: 'x' }),
  ])
  expect(ids(tree.roots)).toBe('orphan top')
  expect([tree.progress('top'), tree.progress('b'), tree.progress('a')]).toEqual(['2/4', '1/2', null])
})

it('finds all beneath an item, also in a circle', () => {
  const records = [item('x', { parentId: 'y' }), item('y', { parentId: 'x' }), item('z')]
  expect([...withDescendants(records, 'x')].sort()).toEqual(['x', 'y'])
})

it('shows cancelled work only when asked for it', () => {
  expect(visibleStatuses('all')).toEqual(['backlog', 'ready', 'in_progress', 'blocked', 'in_review', 'done'])
  expect(visibleStatuses('cancelled')).toEqual(['cancelled'])
})
