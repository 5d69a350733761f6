/*
 * Checks how the document field switches between its reading view and its text box, and what keeps
 * it from switching. A small parent holds the value, so typed text comes back to the field as it
 * would on a real screen. Whether the text box exists is the sign of which view is shown.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { renderScreen } from '../../testing/render-screen.tsx'
import { DocumentField } from './DocumentField.tsx'

/**
 * `start` is only the initial state: a rerender with another one changes nothing unless the key
 * changes too. The button gives the focus somewhere to go.
 */
const Outcome = ({ start, readOnly }: { start: string; readOnly?: boolean }) => {
  const [value, setValue] = useState(start)
  return (
    <>
      <DocumentField label="Outcome" value={value} onChange={setValue} readOnly={readOnly} />
      <button type="button">After</button>
    </>
  )
}
/**
 * Gives null instead of throwing, so tests can also check that the text box is absent.
 */
const area = () => screen.queryByRole('textbox', { name: 'Outcome' })

test('reads as a page, is written as plain text, and a text that was emptied stays open', async () => {
  const { user } = renderScreen(<Outcome start="**Ship** it" />)
  expect(screen.getByText('Ship').tagName).toBe('STRONG')
  await user.tab()
  await user.keyboard('{Enter}')
  expect(area()).toHaveFocus()
  expect(area()).toHaveValue('**Ship** it')
  await user.keyboard(' now')
  await user.tab()
  expect(area()).toBeNull()
  await user.click(screen.getByText('Ship'))
  await user.clear(area()!)
  await user.tab()
  // An emptied text leaves no page to read, so the box stays open after the focus has left.
  expect(area()).toBeVisible()
  await user.type(area()!, 'New words')
  // The first letter makes the value non-empty again, which must not close the box in the middle
  // of typing.
  expect(area()).toHaveFocus()
})

test('each line that was typed stays one', () => {
  const line = 'The page shows the three prices that we agreed on with the printer'
  renderScreen(<Outcome start={`${line}\n${line}`} />)
  // Markdown normally joins lines split by a single break; here that break must remain as one
  // `br`.
  expect(screen.getByText(/printer/).querySelectorAll('br')).toHaveLength(1)
})

test('a link in the text is followed and doesn’t open it for writing', () => {
  renderScreen(<Outcome start="[here](https://example.com)" />)
  fireEvent.click(screen.getByRole('link', { name: 'here' }))
  expect(area()).toBeNull()
})

test('locked, it can only be read', () => {
  const { rerender } = renderScreen(<Outcome start="Fixed" readOnly />)
  fireEvent.click(screen.getByText('Fixed'))
  expect(area()).toBeNull()
  // The new key mounts the field afresh with a blank text, which would open for writing if it
  // weren't locked.
  rerender(<Outcome key="blank" start=" " readOnly />)
  // The one button is "After", so the field offers none of its own.
  expect(screen.getAllByRole('button')).toHaveLength(1)
  expect(area()).toBeNull()
})

test('what is pressed beneath it stays in its place until it was clicked', async () => {
  const { user } = renderScreen(<Outcome start="" />)
  await user.type(area()!, 'One{Enter}Two')
  const after = screen.getByRole('button', { name: 'After' })
  // The press takes the focus away, but closing the box at once could shift the button from under
  // the pointer before the click is complete.
  await user.pointer({ keys: '[MouseLeft>]', target: after })
  expect(area()).toBeVisible()
  await user.pointer({ keys: '[/MouseLeft]', target: after })
  await waitFor(() => expect(area()).toBeNull())
})
