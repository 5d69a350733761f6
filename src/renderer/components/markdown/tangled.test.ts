import { expect, it } from 'vitest'
import { isTangled } from './tangled.ts'

it.each([
  '[',
  ']',
  '[]',
  '](/',
  '*',
  '[a\n',
  '\\[',
  '<!-- ',
  '```a ',
  '|a]\n',
  '1. ',
  '- ',
  '> ',
  '[[1, 2],',
])('makes no page of an endless row of %j, over which the parser would sit', piece =>
  expect(isTangled(piece.repeat(300_000))).toBe(true),
)

it.each([
  ['a table', `| a | b |\n|---|---|\n${'| [a](https://e.com) | *b* |\n'.repeat(3000)}`],
  ['a list', '- [a](https://e.com) `b`\n'.repeat(3000)],
  ['code', `\`\`\`json\n${'[[1, 2], [3, 4]],\n'.repeat(3000)}\`\`\``],
  ['lines', `a\n${'-'.repeat(200)}\n${'* '.repeat(40)}\n\n${'> '.repeat(9)}`],
  ['nothing', '\n'.repeat(300_000) + ' '.repeat(300_000)],
])('still makes a page of %s', (_, md) => expect(isTangled(md)).toBe(false))
