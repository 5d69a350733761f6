import type { WorkItem } from '@quorvane/api-server'
import { fireEvent, screen, waitFor, within } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { ApiInputs } from '../../lib/api.ts'
import { refusal } from '../../testing/api-stub.ts'
import { workItem } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { ProductIndex } from './ProductIndex.tsx'

/** A server that keeps what is saved, and refuses what starts from an older revision. */
function open(...items: WorkItem[]) {
  const stored = new Map(items.map(item => [item.id, item]))
  const view = renderScreen(
    <ProductIndex />,
    {
      listWorkItems: () => [...stored.values()],
      saveWorkItem: (given: unknown) => {
        const { recordId, expectedRevision, document } = given as ApiInputs['saveWorkItem']
        const item = stored.get(recordId!)!
        if (item.document.revision !== expectedRevision) throw refusal('CONFLICT', 'This changed.')
        const saved = { ...item, document: { ...document, revision: expectedRevision + 1 } }
        stored.set(saved.id, saved)
        return saved
      },
    },
    { route: '/product' },
  )
  return { ...view, stored }
}
const column = (name: string) => screen.findByRole('region', { name: new RegExp(`^${name} \\d`) })
const card = (name: string) => screen.findByRole('link', { name: new RegExp(name) })

test('a card sent on twice by key is saved in its last column, with all its fields', async () => {
  const { user, stored } = open(workItem({ title: 'Map', checklist: ['a'] }))
  ;(await card('Map')).focus()
  await user.keyboard('{Shift>}{ArrowRight}{ArrowRight}{/Shift}')
  await waitFor(() =>
    expect(stored.get('work-1')?.document).toMatchObject({ status: 'in_progress', checklist: ['a'] }),
  )
  expect(within(await column('In progress')).getByRole('link', { name: /Map/ })).toHaveFocus()
  expect(screen.queryByRole('alert')).toBeNull()
})

test('a refused card goes back to its column, and the board says why', async () => {
  const { stored } = open(workItem({ title: 'Map' }))
  const found = await card('Map')
  const item = stored.get('work-1')!
  stored.set('work-1', { ...item, document: { ...item.document, revision: 7 } })
  fireEvent.dragStart(found, { dataTransfer: { setData: () => {} } })
  const ready = await column('Ready')
  fireEvent.drop(ready)
  expect(within(ready).getByRole('link')).toBeVisible()
  expect(await screen.findByRole('alert')).toHaveTextContent('This changed.')
  expect(within(await column('Backlog')).getByRole('link')).toBeVisible()
})

test('a card that was let go elsewhere isn’t moved by what is dropped next', async () => {
  const { called } = open(workItem({ title: 'Map' }))
  const found = await card('Map')
  fireEvent.dragStart(found, { dataTransfer: { setData: () => {} } })
  fireEvent.dragEnd(found)
  fireEvent.drop(await column('Ready'))
  expect(within(await column('Backlog')).getByRole('link')).toBeVisible()
  expect(called('saveWorkItem')).toEqual([])
})

test('what is done without a summary is finished in its editor', async () => {
  const { called, address } = open(workItem({ title: 'Map', completionSummary: ' ' }))
  fireEvent.dragStart(await card('Map'), { dataTransfer: { setData: () => {} } })
  fireEvent.drop(await column('Done'))
  expect(address()).toBe('/product/work-1?status=done')
  expect(called('saveWorkItem')).toEqual([])
})

test('the list folds out what belongs to an item, and stays the view of this device', async () => {
  const items = [
    workItem({ id: 'top', title: 'Payments', dependencyIds: ['late'] }),
    workItem({ id: 'sub', title: 'Refunds', parentId: 'top', status: 'done' }),
    workItem({ id: 'late', title: 'Bank', status: 'cancelled' }),
  ]
  const { user, unmount } = open(...items)
  await user.click(await screen.findByRole('button', { name: 'List' }))
  expect(await card('Payments')).toHaveTextContent('Blocked by Bank')
  expect(screen.queryByText('Refunds')).toBeNull()
  ;(await card('Payments')).focus()
  await user.keyboard('{ArrowRight}')
  expect(await card('Refunds')).toHaveAttribute('href', '/product/sub')
  await user.keyboard('{ArrowLeft}')
  expect(screen.queryByText('Refunds')).toBeNull()
  unmount()
  open(...items)
  expect(await screen.findByRole('button', { name: 'List' })).toHaveAttribute('aria-pressed', 'true')
})

test('says whether there is nothing, or nothing that fits', async () => {
  const goal = workItem({ goal: { state: 'planned', nextStep: '' } })
  const { unmount } = open(goal)
  expect(await screen.findByText('No opportunities or tasks yet.')).toBeVisible()
  unmount()
  open(goal, workItem({ id: 'old', archived: true }))
  expect(await screen.findByText('No work matches these filters.')).toBeVisible()
})
