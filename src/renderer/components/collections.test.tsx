/*
 * Drives the list and the board as a user would, by keyboard, click and drag, and checks where the
 * focus lands and which callbacks run. The callbacks are mocks and the data never changes, so a
 * reported move leaves its card where it was. Each test is one sequence in which later steps start
 * from the focus that earlier ones left, so the order of the steps matters.
 */
import { fireEvent, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { renderScreen } from '../testing/render-screen.tsx'
import { Board } from './board/Board.tsx'
import { List } from './list/List.tsx'
import { ListRow } from './list/ListRow.tsx'

test('a list is one stop for Tab; arrows and letters move in it, and open where a detail stands beside it', async () => {
  const opened = vi.fn()
  const rows = (follow: boolean) => (
    <>
      <List follow={follow}>
        {['Ada', 'Ben', 'Cy'].map(title => (
          <ListRow key={title} title={title} current={title === 'Ben'} onOpen={() => opened(title)} />
        ))}
      </List>
      <button type="button">After</button>
    </>
  )
  // Without `follow`, moving through the rows must not open them.
  const { user, rerender } = renderScreen(rows(false))
  await user.tab()
  expect(screen.getByRole('button', { name: 'Ben' })).toHaveFocus()
  // The second press finds no row below "Cy" and must not wrap round to "Ada".
  await user.keyboard('{ArrowDown}{ArrowDown}')
  expect(screen.getByRole('button', { name: 'Cy' })).toHaveFocus()
  // `k` alone moves up, as the last step shows; with Control held it must leave the focus where it
  // is.
  await user.keyboard('{Control>}k{/Control}')
  expect(screen.getByRole('button', { name: 'Cy' })).toHaveFocus()
  expect(opened).not.toHaveBeenCalled()
  await user.tab()
  expect(screen.getByRole('button', { name: 'After' })).toHaveFocus()
  // Tab comes back to the row that was left, not to the current one, "Ben".
  await user.tab({ shift: true })
  expect(screen.getByRole('button', { name: 'Cy' })).toHaveFocus()

  // The focus is still on "Cy", so one `k` goes up to "Ben" and, with `follow`, opens it exactly
  // once.
  rerender(rows(true))
  await user.keyboard('k')
  expect(opened.mock.calls).toEqual([['Ben']])
})

test('a row with a link opens here on a plain press, and elsewhere with a modifier', () => {
  const opened = vi.fn()
  renderScreen(
    <List>
      <ListRow to="/cases/7" title="Refund" onOpen={opened} />
    </List>,
  )
  const row = screen.getByRole('link', { name: 'Refund' })
  // With a modifier the press belongs to the browser, so `onOpen` stays out of it.
  fireEvent.click(row, { metaKey: true })
  expect(opened).not.toHaveBeenCalled()
  fireEvent.click(row)
  expect(opened).toHaveBeenCalledOnce()
})

test('cards are reached and sent on by the arrows, dropped by the pointer, and never onto their own column', async () => {
  const moved = vi.fn()
  const columns = [
    { id: 'found', title: 'Found', items: ['Ada', 'Ben'] },
    { id: 'asked', title: 'Asked', items: [] },
    { id: 'won', title: 'Won', items: ['Cy'] },
  ]
  const { user } = renderScreen(
    <Board
      label="Leads"
      columns={columns}
      itemId={name => name}
      card={name => name}
      onMove={moved}
      movable={name => name !== 'Cy'}
    />,
  )
  const card = (name: string) => screen.getByRole('button', { name })
  await user.tab()
  // Down goes from "Ada" to "Ben"; right then passes over the empty column and lands on "Cy".
  await user.keyboard('{ArrowDown}{ArrowRight}')
  expect(card('Cy')).toHaveFocus()
  // "Cy" isn't movable, so Shift and the arrow send nothing. The plain arrow then goes to the
  // first card of "Found".
  await user.keyboard('{Shift>}{ArrowLeft}{/Shift}{ArrowLeft}')
  expect(card('Ada')).toHaveFocus()
  expect(moved).not.toHaveBeenCalled()
  // Sending a card stops at the next column even if it is empty, unlike moving the focus.
  await user.keyboard('{Shift>}{ArrowRight}{/Shift}')
  expect(moved.mock.calls).toEqual([['Ada', 'asked']])

  // The simulated drag event brings no data transfer of its own, so a stub stands in.
  const dataTransfer = { setData: vi.fn() }
  fireEvent.dragStart(card('Ben'), { dataTransfer })
  fireEvent.drop(screen.getByRole('region', { name: /Found/ }))
  // The drop on its own column has ended the drag, so this second drop has nothing to move.
  fireEvent.drop(screen.getByRole('region', { name: /Won/ }))
  expect(moved).toHaveBeenCalledOnce()
  fireEvent.dragStart(card('Ben'), { dataTransfer })
  fireEvent.drop(screen.getByRole('region', { name: /Won/ }))
  expect(moved).toHaveBeenLastCalledWith('Ben', 'won')
})
