/*
 * Checks which picked elements are accepted, what is kept of them and how they are labelled. The
 * cases start from one valid selection and override some of its fields, so a refusal points at
 * what was changed.
 */
import { expect, test } from 'vitest'
import { isSelection, parseStudioSelections, selectionChipLabel } from './selection.ts'

const button = { screenId: 'screen-home', src: 'screens/Home.tsx:12', tag: 'button', label: 'Buy now' }

// Spreading `src: undefined` overwrites the valid place, so that case is refused although `src:
// null` passes.
test.each([
  [{}, true],
  [{ src: null, tag: 'screen', label: 'x'.repeat(40) }, true],
  [{ src: 'app/(shop)/[id] (2).page.jsx:9999999' }, true],
  [{ screenId: 'home' }, false],
  [{ src: 'screens/Home.tsx:0' }, false],
  [{ src: 'screens/Home.tsx' }, false],
  [{ src: 'screens/Home.css:1' }, false],
  [{ src: 'screens/.hidden/Home.tsx:1' }, false],
  [{ src: '../Home.tsx:1' }, false],
  [{ src: '/screens/Home.tsx:1' }, false],
  [{ src: undefined }, false],
  [{ tag: 'Button' }, false],
  [{ label: '' }, false],
  [{ label: 'x'.repeat(41) }, false],
  [{ label: 'a\tb' }, false],
])('a selection with %j: %j', (change, valid) => expect(isSelection({ ...button, ...change })).toBe(valid))

test('a long path of a hostile page is judged at once', () => {
  // CPU time depends less on other load than the clock does. It comes in microseconds, hence the
  // division to get milliseconds.
  const before = process.cpuUsage()
  expect(isSelection({ ...button, src: `${'a'.repeat(50_000)}/${' '.repeat(50_000)}!` })).toBe(false)
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(500)
})

test('takes up to twelve, with their own fields alone', () => {
  expect(parseStudioSelections(undefined)).toEqual([])
  expect(parseStudioSelections([{ ...button, more: 1 }])).toEqual([button])
  // Null is refused although undefined means no selections; thirteen entries are one too many.
  for (const wrong of [null, {}, [button, {}], Array(13).fill(button)])
    expect(() => parseStudioSelections(wrong)).toThrow('Invalid selection')
})

test('names a whole screen by its name', () => {
  expect(selectionChipLabel(button, 'Home')).toBe('Home · Buy now')
  expect(selectionChipLabel({ ...button, tag: 'screen' }, 'Home')).toBe('Home')
})
