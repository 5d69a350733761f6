/*
 * Checks the text diff from its token matching up to the hunks and the paired rows built on it.
 * Most cases compare small inputs with the full expected result, which also fixes the order of
 * deletions before additions. The larger inputs are sized to fall just within and well beyond the
 * limit on matching work.
 */
import { expect, it } from 'vitest'
import { type DiffLine, diffHunks, diffLines, diffTokens, diffWords, sideBySideRows } from './text-diff.ts'

const MARK = { same: ' ', add: '+', del: '-' }
const show = (lines: DiffLine[]) => lines.map(line => MARK[line.type] + line.text)
const count = (n: number, name: string) => Array.from({ length: n }, (_, i) => `${name}${i}`)

it('shows a changed token as removed, then added', () => {
  expect(show(diffTokens(['a', 'b'], ['a', 'c']))).toEqual([' a', '-b', '+c'])
  expect(show(diffTokens(['a', 'x', 'b', 'c'], ['a', 'b', 'y', 'c']))).toEqual([' a', '-x', ' b', '+y', ' c'])
  // The common start is matched first, so of two equal tokens the second counts as removed.
  expect(show(diffTokens(['a', 'a'], ['a']))).toEqual([' a', '-a'])
  // An empty text splits into one empty line, which shows as a removed line of its own.
  expect(show(diffLines('', 'a\nb'))).toEqual(['-', '+a', '+b'])
})

it('matches a middle of 700 by 700 tokens and gives up at 1,000 by 1,000', () => {
  // The differing ends keep the common start and end from being trimmed, so the whole 700 by 700
  // reaches the matching: 490,000 cells, under the limit of 500,000.
  const matched = diffTokens(['x', ...count(698, 'l'), 'x'], ['y', ...count(698, 'l'), 'y'])
  expect(matched.filter(line => line.type === 'same')).toHaveLength(698)
  // 1,000,000 cells are over the limit, so even the 998 equal tokens come out as removed and
  // added.
  const replaced = diffTokens(['x', ...count(998, 'l'), 'x'], ['y', ...count(998, 'l'), 'y'])
  expect(replaced.map(line => line.type)).toEqual([...Array(1000).fill('del'), ...Array(1000).fill('add')])
})

it('joins changed words into runs that give back both texts', () => {
  expect(diffWords('the cat sat', 'the dog sat')).toEqual([
    { type: 'same', text: 'the ' },
    { type: 'del', text: 'cat ' },
    { type: 'add', text: 'dog ' },
    { type: 'same', text: 'sat' },
  ])
  const [before, after] = ['  One  two\nthree.', ' One two\nfour. ']
  const runs = diffWords(before, after)
  // Leaving out the additions must give the old text, and leaving out the deletions the new one,
  // down to each space and line break.
  const without = (type: string) => runs.flatMap(run => (run.type === type ? [] : run.text)).join('')
  expect([without('add'), without('del')]).toEqual([before, after])
  expect(diffWords('', '')).toEqual([])
})

it('cuts a text into hunks', () => {
  const change = (gap: number) => {
    const between = count(gap, 'l').join('\n')
    return diffHunks(`a\n${between}\nb`, `A\n${between}\nB`)
  }
  // Three lines of context after the first change and three before the second cover all six
  // between them. With seven, one line is left over and splits the hunks.
  expect(change(6).hunks).toHaveLength(1)
  expect(change(7).hunks.map(hunk => hunk.skipped)).toEqual([0, 1])
  expect(diffHunks('a\nb', 'a\nb')).toEqual({ hunks: [], added: 0, removed: 0, trailing: 2 })
  // A missing text counts as no lines at all, so no removed empty line appears, unlike in
  // `diffLines`.
  expect(diffHunks(undefined, 'a\nb\nc')).toMatchObject({
    hunks: [{ skipped: 0, lines: [{ type: 'add' }, { type: 'add' }, { type: 'add' }] }],
    added: 3,
    trailing: 0,
  })
})

it('pairs deletions with additions side by side', () => {
  const rows = sideBySideRows(diffLines('a\nb\nz', 'c\nz'))
  expect(rows.map(row => [row.left?.text, row.right?.text])).toEqual([
    ['a', 'c'],
    ['b', undefined],
    ['z', 'z'],
  ])
})
