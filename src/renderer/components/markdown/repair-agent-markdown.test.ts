import { expect, it } from 'vitest'
import { repairAgentMarkdown, stripCommentLines } from './repair-agent-markdown.ts'

it.each<[name: string, written: string[], repaired: string[]]>([
  [
    'steps run together',
    ['Steps: 1. Open the file. 2. Edit it. 3. Save.'],
    ['Steps:', '1. Open the file.', '2. Edit it.', '3. Save.'],
  ],
  ['a number in prose', ['We shipped version 2. Next we test.'], ['We shipped version 2. Next we test.']],
  ['a number after no closing character', ['Note: 1. one 2. two'], ['Note:', '1. one 2. two']],
  [
    'bullets under a numbered item, then prose',
    ['1. Do this:', '- sub a', '- sub b', 'And then.'],
    ['1. Do this:', '   - sub a', '   - sub b', '', 'And then.'],
  ],
  [
    'nothing of a list that holds steps',
    ['- Set up', '  1. Install', '  2. Start', '- Deploy', '  1. Push'],
    ['- Set up', '  1. Install', '  2. Start', '- Deploy', '  1. Push'],
  ],
  ['bullets run together', ['Options: - one. - two. - three'], ['Options:', '- one.', '- two.', '- three']],
  ['bullets under a bullet', ['- Lead: - a. - b'], ['- Lead:', '  - a.', '  - b']],
  ['a single dash in prose', ['It works. - Mostly'], ['It works. - Mostly']],
  ['numbers with brackets', ['2) Second item. 3) Third'], ['2. Second item.', '3) Third']],
  ['bullets in a run of steps', ['1. Pick: - a. - b. 2. Go.'], ['1. Pick:', '   - a.', '   - b.', '2. Go.']],
  ['prose after a table', ['|a|b|', '|-|-|', '|1|2|', 'Done.'], ['|a|b|', '|-|-|', '|1|2|', '', 'Done.']],
  ['a table after a bullet', ['- x', 'a|b', '-|-'], ['- x', '', 'a|b', '-|-']],
  ['a table after prose', ['See:', 'a|b', '-|-'], ['See:', 'a|b', '-|-']],
  ['hyphens that are no table row', ['a | b', '---'], ['a | b', '', '---']],
  ['fenced text', ['```', 'A: 1. x. 2. y.', '```'], ['```', 'A: 1. x. 2. y.', '```']],
  ['a heading after a list', ['- x', '## Next'], ['- x', '## Next']],
  ['a continued item', ['- x', '  more', 'Prose'], ['- x', '  more', '', 'Prose']],
])('repairs %s', (_, written, repaired) => {
  expect(repairAgentMarkdown(written.join('\n'))).toBe(repaired.join('\n'))
})

it('drops only lines that are comments alone', () => {
  const lines = ['<!-- from: a -->', 'Text <!-- kept -->', '  <!-- a --> b <!-- c -->  ', 'End']
  expect(stripCommentLines(lines.join('\n'))).toBe('Text <!-- kept -->\nEnd')
})
