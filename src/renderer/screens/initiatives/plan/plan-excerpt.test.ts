import { expect, it } from 'vitest'
import { planExcerpt } from './plan-excerpt.ts'

it.each([
  [
    'a title, then a paragraph of two lines',
    '# Plan\n\nMarinas first,\n  boaters second.',
    'Marinas first, boaters second.',
  ],
  ['a list before the paragraph', '# Plan\n\n- one\n- two\n \t\nThen this.', 'Then this.'],
  ['code with prose in it', '```md\nNot this.\n\nNor this.\n```\n\nBut this.', 'But this.'],
  ['code closed by its own kind of fence', '~~~\nNot\n```\n\nthis.\n~~~\nBut this.', 'But this.'],
  ['a fence that is never closed', 'First.\n\n```\ncode', 'First.'],
  ['an empty code block', '```\n```\n\nThis.', 'This.'],
  ['three asterisks', '***Loud*** text\n\nCalm text', 'Calm text'],
  ['numbers, tables, quotes and HTML', '1. a\n\n2) b\n\n| a |\n\n> b\n\n<!-- c -->\n\nd', 'd'],
  ['bold text', '**Goal:** fewer calls', '**Goal:** fewer calls'],
  ['headings and lists alone', '# Plan\n\n- a', null],
])('finds the first paragraph after %s', (_, markdown, lead) => {
  expect(planExcerpt(markdown).lead).toBe(lead)
})

it('names the first three sections, and no smaller heading', () => {
  const text = '# Plan\n## **Order** ##\n### Detail\n## `Risks`\n##No heading\n## Costs #\n## Later'
  expect(planExcerpt(text).sections).toEqual(['Order', 'Risks', 'Costs'])
})
