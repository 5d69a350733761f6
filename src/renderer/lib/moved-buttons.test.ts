import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { holdMovedPresses } from './moved-buttons.ts'

let release: () => void
beforeEach(() => {
  vi.useFakeTimers()
  release = holdMovedPresses()
})
afterEach(() => {
  release()
  vi.useRealTimers()
  document.body.replaceChildren()
})

const HEIGHT = 40
let pressed: string[]

/** Cards beneath each other, each with one button. */
function show(...names: string[]) {
  pressed = []
  const cards = names.map((name, index) => {
    const known = document.getElementById(name)
    const card = known ?? document.createElement('article')
    card.id = name
    card.dataset.decides = ''
    if (!known) card.innerHTML = '<button>Approve</button>'
    const button = card.querySelector('button')!
    button.onclick = () => pressed.push(name)
    button.getBoundingClientRect = () => new DOMRect(0, index * HEIGHT, 80, HEIGHT - 10)
    return card
  })
  document.body.replaceChildren(...cards)
}
function press(index: number, detail = 1) {
  const place = { clientX: 10, clientY: index * HEIGHT + 10 }
  const button = document.querySelectorAll('button')[index]!
  button.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail, ...place }))
}

it.each([
  ['something new that pushed it down', ['new', 'plan', 'ad'], 0, []],
  ['the next row that moved up', ['ad'], 0, []],
  ['another version of it', ['plan 2', 'ad'], 0, []],
  ['what stayed where it was', ['plan', 'ad', 'new'], 0, ['plan']],
  ['what arrived where nothing stood', ['plan', 'ad', 'new'], 2, ['new']],
])('a press just after the queue has moved meets %s', (_, names, at, heard) => {
  show('plan', 'ad')
  vi.advanceTimersByTime(1000)
  show(...names)
  press(at)
  expect(pressed).toEqual(heard)
  vi.advanceTimersByTime(1000)
  pressed = []
  press(at)
  expect(pressed).toEqual([names[at]])
})

it('lets the founder go on at once after a press of their own, after scrolling, and by keyboard', () => {
  const moved = (meanwhile: () => void, detail = 1) => {
    show('plan', 'ad')
    vi.advanceTimersByTime(1000)
    meanwhile()
    show('ad')
    press(0, detail)
    return pressed
  }
  expect(moved(() => press(0))).toEqual(['ad'])
  expect(moved(() => window.dispatchEvent(new Event('scroll')))).toEqual(['ad'])
  expect(moved(() => {}, 0)).toEqual(['ad'])
})
