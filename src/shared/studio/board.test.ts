/*
 * Pins the board's geometry to exact numbers and checks what the parser refuses and how renaming
 * screens cleans up a board. The layout tests share three equal frames and feed them through the
 * full layout, so text heights, grid and routes are exercised together. The expected coordinates
 * follow from the style constants, and changing a padding, gap or font size means working them out
 * again. Parser cases compare messages, so rewording an error breaks them too.
 */
import { expect, test } from 'vitest'
import { layoutStudioBoard } from './board-layout.ts'
import { boardTextHeight } from './board-text.ts'
import { parseStudioBoard } from './parse-board.ts'
import { remapStudioBoard } from './remap-board.ts'

/**
 * The upper-case name differs from the id, which shows that a note's label comes from the name.
 */
const frame = (id: string, width = 390, height = 844) => ({ id, name: id.toUpperCase(), width, height })
const [a, b, c] = [frame('a'), frame('b'), frame('c')]

// A line is 1.6 times the size. The blank paragraph counts, so "one\n\ntwo" gives 3 × 16 = 48. In
// a width of 20, three letters of 6.6 fit, so "unbreakable" breaks into unb, rea, kab, le: 4 × 16
// = 64.
test.each([
  ['Hello world', 760, 16, 25.6],
  ['W', 760, 32, 51.2],
  ['', 760, 16, 0],
  ['one\n\ntwo', 760, 10, 48],
  ['unbreakable', 20, 10, 64],
])('estimates the height of %j', (text, width, size, height) => {
  expect(boardTextHeight(text, width, size)).toBeCloseTo(height, 9)
})

test('places frames without a board on one row', () => {
  const layout = layoutStudioBoard([a, b])
  // The second screen starts at 40 + 390 + 120 = 550, and both images lie 40 + 32 = 72 down.
  expect(layout.screens.map(({ x, y }) => [x, y])).toEqual([
    [40, 72],
    [550, 72],
  ])
  // Width is 550 + 390 + 40; height is 72 + 844, then the section gap of 96 and the padding of 40.
  expect([layout.width, layout.height]).toEqual([980, 1052])
})

test('draws a straight arrow between neighbours', () => {
  const layout = layoutStudioBoard([a, b], { connections: [{ from: 'a', to: 'b', label: 'Next' }] })
  // The line keeps 12 from each screen, at 72 + 844 / 2 = 494. The label is one line of 20.8 and
  // ends 8 above it: 494 - 28.8 = 465.2.
  expect(layout.connections).toEqual([
    { from: 'a', to: 'b', label: 'Next', path: 'M 442 494 H 538', x: 490, y: expect.closeTo(465.2, 9) },
  ])
})

test('leads an arrow back under its row, and one to another row through a gutter of its own', () => {
  // Columns alternate, so with rows 0, 0, 1 the screens `a` and `b` share a row and `c` stands
  // below `a`.
  const section = (rows: number[]) => ({
    id: 's',
    title: 'Flow',
    screens: ['a', 'b', 'c'].map((screen, index) => ({ screen, column: index % 2, row: rows[index]! })),
  })
  const layout = layoutStudioBoard([a, b, c], {
    sections: [section([0, 0, 1])],
    connections: [
      { from: 'b', to: 'a' },
      { from: 'a', to: 'c' },
      { from: 'c', to: 'b' },
      { from: 'a', to: 'missing' },
    ],
  })
  // The first arrow stays under its row and has no gutter. For the others the label's centre lies
  // 64 right of the gutter, which is taken off again.
  const gutters = layout.connections.slice(1).map(({ x }) => x - 64)
  expect(layout.connections).toHaveLength(3)
  // The arrow ends at the right edge of the first screen: 40 + 390 + 12.
  expect(layout.connections[0]!.path).toMatch(/^M 952 .* H 442$/)
  expect(gutters[1]! - gutters[0]!).toBe(144)
  // The outermost gutter sets the page width here, beyond the screens and their padding.
  expect(layout.width).toBe(gutters[1]! + 180)
})

test('a long arrow label widens every row and section gap; empty columns keep their place', () => {
  const at = (connections: { from: string; to: string; label: string }[]) =>
    layoutStudioBoard([a], {
      sections: [{ id: 's', title: '', screens: [{ screen: 'a', column: 2 }] }],
      connections,
    })
  // Three lines of 13 pixels.
  const wide = at([{ from: 'a', to: 'x', label: 'WWWWWWW WWWWWWW WWWWWWW' }])
  // The target `x` isn't placed, yet its label counts: the gap below the section grows from 96 to
  // 62.4 + 48 = 110.4.
  expect(wide.height - at([]).height).toBeCloseTo(3 * 13 * 1.6 + 48 - 96, 9)
  // Two empty columns come first: 40 + 2 × (390 + 120) = 1060.
  expect(wide.screens[0]!.x).toBe(1060)
})

test('headings, captions and notes take their room', () => {
  const layout = layoutStudioBoard([a], {
    title: 'Shop',
    sections: [{ id: 'empty', title: 'Later', screens: [] }],
    notes: [{ text: 'Free', screen: 'a' }, { text: 'Loose' }],
  })
  // The title alone claims 760, which with 40 on either side is wider than the one screen.
  expect(layout.width).toBe(840)
  // A section without screens is kept, and the frame that no section names lands in the added one.
  expect(layout.sections.map(({ id }) => id)).toEqual(['empty', '__remaining'])
  expect(layout.notes.map(({ label, width, height }) => [label, width, height])).toEqual([
    ['A', 390, expect.closeTo(89.6, 9)],
    [undefined, 760, expect.closeTo(57.6, 9)],
  ])
})

/**
 * Wraps screens in an otherwise valid section, so that a refusal can only come from the screens.
 */
const place = (...screens: object[]) => ({ sections: [{ id: 's', title: 'S', screens }] })
test.each([
  ['a scalar', 1, 'Board fields must be objects'],
  ['a long title', { title: 'x'.repeat(181) }, 'Board text must contain 1–180 characters'],
  ['a blank title', { title: '  ' }, 'Board text must contain 1–180 characters'],
  [
    'a section without screens',
    { sections: [{ id: 's', title: 'S' }] },
    'Board collection must contain at most 128 entries',
  ],
  ['a foreign screen', place({ screen: 'z' }), 'Board references a screen outside this page: z'],
  [
    'a wrong section id',
    { sections: [{ id: 'S', title: 'S', screens: [] }] },
    'Board sections need unique stable IDs',
  ],
  [
    'a screen placed twice',
    place({ screen: 'a' }, { screen: 'a' }),
    'A screen belongs to at most one board section',
  ],
  [
    'a far column',
    place({ screen: 'a', column: 8 }),
    'Board grid coordinates must be bounded non-negative integers',
  ],
  [
    'a taken cell',
    place({ screen: 'a' }, { screen: 'b', column: 0, row: 0 }),
    'Two screens occupy the same board grid cell',
  ],
  ['a loop', { connections: [{ from: 'a', to: 'a' }] }, 'A board connection needs two distinct screens'],
])('refuses a board with %s', (_, board, message) => {
  // The page has just `a` and `b`, which makes `z` foreign. In the taken cell case `a` gives no
  // coordinates and gets column 0, row 0 from its position, where `b` is then placed explicitly.
  expect(() => parseStudioBoard(board, ['a', 'b'])).toThrow(message)
})

test('stores texts trimmed and drops unknown keys', () => {
  // The title is 180 characters with its trailing space and 179 once trimmed; the padded screen id
  // has to match `a` after trimming.
  const board = { title: `${'x'.repeat(179)} `, colour: 'red', ...place({ screen: ' a ', row: 1 }) }
  expect(parseStudioBoard(board, ['a'])).toEqual({
    title: 'x'.repeat(179),
    sections: [{ id: 's', title: 'S', screens: [{ screen: 'a', row: 1 }] }],
  })
})

test('renames screens and drops the doubles that arise', () => {
  const board = {
    sections: [
      { id: 's', title: 'S', screens: [{ screen: 'a', caption: 'First' }, { screen: 'b' }, { screen: 'c' }] },
    ],
    connections: [
      { from: 'a', to: 'b' },
      { from: 'a', to: 'c' },
      { from: 'b', to: 'c' },
      { from: 'b', to: 'c', label: 'Pay' },
    ],
    notes: [{ text: 'N', screen: 'b' }],
  }
  // Two screens become one, while `c` isn't in the map and keeps its id.
  const dark = new Map([
    ['a', 'dark'],
    ['b', 'dark'],
  ])
  // The first placement wins and keeps its caption. The arrow from `a` to `b` would become a loop
  // and goes, the two plain arrows to `c` merge into one, and the one labelled "Pay" stays because
  // its label differs.
  expect(remapStudioBoard(board, dark)).toEqual({
    sections: [{ id: 's', title: 'S', screens: [{ screen: 'dark', caption: 'First' }, { screen: 'c' }] }],
    connections: [
      { from: 'dark', to: 'c' },
      { from: 'dark', to: 'c', label: 'Pay' },
    ],
    notes: [{ text: 'N', screen: 'dark' }],
  })
})
