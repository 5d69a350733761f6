import { expect, it } from 'vitest'
import { CAME_WITH_FILE, caseHeading, excerpt } from './case-heading.ts'

const long = `${'The export of all our bookings fails '.repeat(4)}today.`

it.each<[string, string, string, string | undefined]>([
  ['Refund request', 'Refund request', 'Something else.', 'x'],
  ['Login broken', '  Login   broken ', '', 'x'],
  ['Untitled case', '', '', 'x'],
  ['The export fails.', 'Support report', 'Hi there, the export fails. Please help.', 'x'],
  [
    'The invoice total is wrong',
    'Billing support report',
    'hello team - the invoice total is wrong',
    'billing',
  ],
  ['Billing support report', 'Billing support report', 'Hi, wrong total', 'login'],
  ['Untitled case', '', 'Hello!', 'x'],
  ['Highly odd', '', 'Highly odd', 'x'],
  ['The lamp is broken', '', `Hi, the lamp is broken\n\n${CAME_WITH_FILE}`, 'x'],
  [`${long.slice(0, 107).replace(/\s\S*$/, '')}…`, '', long, 'x'],
])('heads a case “%s”', (heading, title, preview, topic) => {
  expect(caseHeading(title, preview, topic)).toBe(heading)
})

it('ends the beginning of a text at a whole word', () => {
  expect(excerpt('Put prices on our site where people see them', 30)).toBe('Put prices on our site…')
  expect(excerpt('Put prices on our site', 30)).toBe('Put prices on our site')
})
