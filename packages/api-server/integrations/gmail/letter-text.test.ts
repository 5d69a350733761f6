import { expect, it } from 'vitest'
import { letterText } from './letter-text.ts'

it('keeps the lines and the quotes of a page', () => {
  const page = `<p>Yes,<br> <b>Tuesday</b></p> <div> </div><ul><li>at ten<li>&nbsp;or eleven</ul>
    <blockquote><p>When?<blockquote>Soon</blockquote> <p>Ada</blockquote><br><br>Cy`
  expect(letterText(page)).toBe(
    ['Yes,', 'Tuesday', 'at ten', 'or eleven', '> When?', '> > Soon', '> Ada', '', '', 'Cy'].join('\n'),
  )
})

it.each(['<p> ', '\n<div>', '&gt; <p>', '&nbsp;<p>', '<blockquote> ', '<b> ', 'a<br>', '<!--', '<a '])(
  'takes no longer for each further “%s”',
  piece => {
    const before = process.cpuUsage()
    letterText(piece.repeat(600_000 / piece.length))
    const { user, system } = process.cpuUsage(before)
    expect((user + system) / 1000).toBeLessThan(3000)
  },
)
