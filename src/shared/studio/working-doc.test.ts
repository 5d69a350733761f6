/*
 * Pins down how the Markdown document is read into three lists, and that adding an entry leaves
 * the existing entries as they were.
 */
import { expect, test } from 'vitest'
import { appendWorkingEntry, parseWorkingDoc } from './working-doc.ts'

/**
 * An entry needs "- " and some text, so "-not an entry" and "- " are skipped. Only a "## " heading
 * changes the section, so "air" below "### Still likes" is still a like.
 */
const DOC = [
  '# Design',
  '- no section yet',
  '## Likes',
  '- calm',
  '-not an entry',
  '- ',
  'Prose that follows.',
  '### Still likes',
  '- air ',
  '## Dislikes, all of them',
  '- clutter',
  '## Other',
  '- ignored',
  '## Tried and dropped',
  '- **Carousels** — too busy',
  '- Parallax',
].join('\n')

test('reads the entries of its three sections', () =>
  expect(parseWorkingDoc(DOC)).toEqual({
    likes: ['calm', 'air'],
    dislikes: ['clutter'],
    graveyard: [
      { what: 'Carousels', why: 'too busy' },
      { what: 'Parallax', why: '' },
    ],
  }))

test.each([
  ['likes', 'round', 'unused', DOC.replace('- air ', '- air \n- round')],
  ['graveyard', 'Neon', 'loud', `${DOC}\n- **Neon** — loud`],
] as const)('adds to %s after the last entry there', (section, text, why, expected) =>
  expect(appendWorkingEntry(DOC, section, text, why)).toBe(expected),
)

// Blank lines at the end are trimmed first, so one blank line precedes the new heading.
test('adds a missing section at the end', () =>
  expect(appendWorkingEntry('# Design\n\n', 'likes', 'calm', '')).toBe(
    '# Design\n\n## Likes — lean into these\n\n- calm\n',
  ))
