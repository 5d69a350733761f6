import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { holdSecondClicks } from './double-click.ts'

let release: () => void
beforeEach(() => {
  release = holdSecondClicks()
})
afterEach(() => {
  release()
  document.body.replaceChildren()
})

it.each([
  ['Remove 1', 'Remove 1', '', 2],
  ['a row that moved up', 'Remove 2', '', 1],
  ['a step', 'Next lead', 'data-steps', 2],
])('a double-click meets %s', async (_, next, marked, presses) => {
  let heard = 0
  const place = document.createElement('div')
  document.body.append(place)
  const button = document.createElement('button')
  button.ariaLabel = next === 'Next lead' ? next : 'Remove 1'
  button.toggleAttribute(marked || 'data-x', true)
  place.append(button)
  place.addEventListener('click', () => {
    heard++
    button.ariaLabel = next
  })
  await userEvent.setup().dblClick(button)
  expect(heard).toBe(presses)
})
