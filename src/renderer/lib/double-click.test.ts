import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { holdSecondPresses } from './double-click.ts'

let release: () => void
beforeEach(() => {
  release = holdSecondPresses()
})
afterEach(() => {
  release()
  document.body.replaceChildren()
})

const user = userEvent.setup()
const TWICE = {
  'a double-click': (button: HTMLElement) => user.dblClick(button),
  'a held key': async (button: HTMLElement) => {
    button.focus()
    await user.keyboard('{Enter>2/}')
  },
}

it.each([
  ['a double-click', 'the next row', 'ariaLabel', false, 1],
  ['a double-click', 'the opposite in its place', 'textContent', false, 1],
  ['a double-click', 'one step further', 'ariaLabel', true, 2],
  ['a held key', 'the next row', 'ariaLabel', false, 1],
  ['a held key', 'one step further', 'ariaLabel', true, 2],
] as const)('%s that meets %s', async (twice, next, says, isStep, presses) => {
  let heard = 0
  const show = (name: string) => {
    const button = document.createElement('button')
    button[says] = name
    button.toggleAttribute('data-steps', isStep)
    button.onclick = () => {
      heard++
      // What stands there now is another one under the same pointer.
      button[says] = next
    }
    document.body.replaceChildren(button)
    return button
  }
  await TWICE[twice](show('the first row'))
  expect(heard).toBe(presses)
})

it('a double-click on an entry of a list that closes with it doesn’t press what lies beneath', async () => {
  const press = vi.fn()
  const entry = document.createElement('div')
  entry.role = 'option'
  entry.onpointerup = () => entry.remove()
  const beneath = document.createElement('button')
  beneath.onclick = press
  document.body.append(entry, beneath)
  await user.pointer([
    { keys: '[MouseLeft]', target: entry },
    { keys: '[MouseLeft]', target: beneath },
  ])
  expect(press).not.toHaveBeenCalled()
})
