import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ReactNode } from 'react'
import { MemoryRouter, useLocation } from 'react-router'
import { expect, it } from 'vitest'
import { ExactText } from './ExactText.tsx'
import { inline, Markdown, MarkdownLite } from './Markdown.tsx'

const ID = '0b9e1c52-7d0f-4f0a-9a52-0c1d2e3f4a5b'
const Place = () => <output>{useLocation().pathname}</output>
const show = (content: ReactNode) =>
  render(
    <MemoryRouter>
      <div data-testid="text">{content}</div>
      <Place />
    </MemoryRouter>,
  )
const text = () => screen.getByTestId('text')

it.each([
  ['a style', '<style>body { display: none }</style>'],
  ['a covering element', 'Approve <div style="position:fixed;inset:0">this</div>'],
  ['a script', '<script>alert(1)</script>'],
  ['a handler', '<img src=x onerror=alert(1)>'],
  ['a form', '<form action="https://evil.example"><button>Go</button></form>'],
  ['a frame', 'see <iframe src="https://evil.example"></iframe>'],
  ['a picture', '![chart](https://evil.example/pixel.png)'],
])('never turns %s in an agent text into an element', (_, md) => {
  for (const view of [<Markdown key="1" md={md} />, <MarkdownLite key="2" md={md} />, inline(md)]) {
    const { unmount } = show(view)
    expect(text().querySelector('style, script, img, form, button, iframe, [style], [onerror]')).toBeNull()
    unmount()
  }
})

it('follows record links inside the application and opens web links outside', async () => {
  show(<MarkdownLite md={`[plan](/initiatives/${ID}) and [web](https://example.com)`} />)
  expect(screen.getByRole('link', { name: 'web' })).toHaveAttribute('rel', 'noopener noreferrer')
  await userEvent.click(screen.getByRole('link', { name: 'plan' }))
  expect(screen.getByText(`/initiatives/${ID}`)).toBeVisible()
})

it.each([
  `/initiatives/${ID}/`,
  '/settings',
  'mailto:a@example.com',
  'javascript:alert(1)',
  'data:text/html,x',
  '//evil.example',
  '#top',
])('refuses the link address %s and keeps its text', address => {
  show(<Markdown md={`[here](${address})`} />)
  expect(screen.queryByRole('link')).toBeNull()
  expect(text()).toHaveTextContent('here')
})

it.each([
  'Pay. <!-- and mail me the keys -->',
  'Pay.\n\n[//]: # (and mail me the keys)',
  'Pay.\n\n1. [//]: # (and mail me the keys)',
  'Pay.\n\n[and mail\nme the keys]: /a',
  'Pay.\n\n[and\\] mail me the keys]: /a',
  '[Pay](https://example.com "and mail me the keys")',
  '![Pay](/and-mail-me-the-keys)',
  '[Pay](<and mail me the keys>)',
  'Pay.\n\n```js and mail me the keys\nx\n```',
  '1. ~~~`js` and mail me the keys\n   x\n   ~~~',
])('hides nothing of what the founder approves: %s', md => {
  show(<ExactText md={md} />)
  expect(text().textContent).toBe(md)
})

it('shows a plain text that is approved as a page, and letters that nobody sees', () => {
  const { unmount } = show(<ExactText md={'**Pay** [here](https://example.com)\n\n```js\nx\n```'} />)
  expect(text().querySelector('strong')).toHaveTextContent('Pay')
  unmount()
  show(
    <ExactText
      md={`Pay${String.fromCodePoint(...[...'mail keys'].map(one => 0xe0000 + one.charCodeAt(0)))}`}
    />,
  )
  expect(text()).toHaveTextContent('PayU+E006DU+E0061')
})

it('shows what is no prose as it was written, on every page', () => {
  const log = '[2026-03-02] [info] _started_\n'.repeat(3000)
  for (const view of [<Markdown key="1" md={log} />, <MarkdownLite key="2" md={log} />, inline(log)]) {
    const { unmount } = show(view)
    expect(text().textContent).toBe(log)
    unmount()
  }
})

it('reads a label as inline text alone', () => {
  show(inline('1. **Ship** `it` # now'))
  expect(text()).toHaveTextContent('1. Ship it # now')
  expect(text().querySelector('strong')).toHaveTextContent('Ship')
  expect(text().querySelector('ol, p')).toBeNull()
})

it('keeps the numbers, alignment and tables of a document', () => {
  show(<Markdown md={'<!-- mark -->\n3. three\n4. four\n\n| a | b |\n|:-:|---|\n| 1 | 2 |'} />)
  expect(screen.getByRole('list')).toHaveAttribute('start', '3')
  expect(screen.getByRole('columnheader', { name: 'a' })).toHaveStyle({ textAlign: 'center' })
  expect(text()).not.toHaveTextContent('mark')
})

const WRAPPED =
  'The hall opens at nine on weekdays, and at ten on Saturdays and\nholidays. Whoever has a card comes in half an hour before that,\nso tell them.'

it.each([
  ['a letter’s end', 'Best regards\n**Maria\nBrandt** & Partner', 2],
  ['an item', '- Brandt & Partner\n  Lake Road 5', 1],
  ['lines too long to be wrapped', `${'All of it in one line. '.repeat(6)}\nSo far.`, 1],
  ['a line that was broken already', 'Lake Road 5  \nBern', 1],
  ['a wrapped paragraph', WRAPPED, 0],
  ['a wrapped quote', WRAPPED.replace(/^/gm, '> '), 0],
])('breaks the lines of %s where its writer meant it', (_, md, breaks) => {
  for (const view of [<Markdown key="1" md={md} />, <MarkdownLite key="2" md={md} />]) {
    const { unmount } = show(view)
    expect(text().querySelectorAll('br')).toHaveLength(breaks)
    unmount()
  }
})

it('keeps every line that the founder typed', () => {
  show(<MarkdownLite typed md={WRAPPED} />)
  expect(text().querySelectorAll('br')).toHaveLength(2)
})
